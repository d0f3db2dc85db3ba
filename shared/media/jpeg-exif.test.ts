/*
 * Checks `isTurned` on tiny JPEG files written in hex: both byte orders, an upright picture, a
 * list of entries that breaks off, and files without Exif.
 */
import { expect, test } from 'vitest'
import { isTurned } from './jpeg-exif'

test('a JPEG file that is to be turned is told from upright, damaged and other ones', () => {
  const jfif = 'ffe000084a4649460000'
  // The length 2a fits two entries: 2 + 6 + 8 + 2 + 2 × 12 = 42. Shorter lists can keep it, as
  // `isTurned` never skips this part.
  const exif = (entries: string) => `ffd8${jfif}ffe1002a457869660000${entries}ffda`
  const files = {
    '49492a0008000000 0200 0f01020004000000 41000000 120103000100000006000000': true,
    '4d4d002a00000008 0002 010f000200000004 41000000 011200030000000100030000': true,
    '49492a0008000000 0100 120103000100000001000000': false,
    '49492a0008000000 0900 0f01020004000000 41000000': false,
  }
  for (const [entries, turned] of Object.entries(files)) {
    const hex = exif(entries).replaceAll(' ', '')
    expect(isTurned(Buffer.from(hex, 'hex')), entries).toBe(turned)
  }
  expect(isTurned(Buffer.from(`ffd8${jfif}ffda`, 'hex'))).toBe(false)
  expect(isTurned(Buffer.from('89504e470d0a1a0a', 'hex'))).toBe(false)
})
