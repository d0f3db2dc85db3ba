/*
 * Makes real JPEGs and PNGs with a planted word in their EXIF, runs them through `withoutFacts`,
 * and checks that the word is gone while pixels, orientation and colour profile are the same.
 * Drawings and broken files are compared byte for byte.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { withoutFacts } from './picture-facts'

/**
 * Noise makes a second lossy encoding show up in the raw pixels, where one flat colour could come
 * out unchanged.
 */
const noise = {
  width: 60,
  height: 40,
  channels: 3 as const,
  noise: { type: 'gaussian' as const, mean: 128, sigma: 40 },
}
const drawn = () => sharp({ create: { ...noise, background: 'red' } })
const facts = { IFD0: { Artist: 'Secret', ImageDescription: 'Secret' } }

test.each([
  ['JPEG', () => drawn().jpeg()],
  ['JPEG in several scans', () => drawn().jpeg({ progressive: true })],
  ['turned JPEG', () => drawn().jpeg().withMetadata({ orientation: 6 })],
  ['PNG', () => drawn().png()],
])('a %s tells nothing but what it shows, which stays as it is', async (_, make) => {
  const told = await make().withExifMerge(facts).withIccProfile('p3').toBuffer()
  const pixels = (bytes: Uint8Array) => sharp(bytes).raw().toBuffer()
  // Phones put a film or a larger picture after the end.
  for (const end of ['', 'Secret']) {
    const plain = withoutFacts(Buffer.concat([told, Buffer.from(end)]))
    const [before, after] = await Promise.all([told, plain].map(bytes => sharp(bytes).metadata()))
    // The `true` proves that the word was really planted; without it the `false` would prove
    // nothing.
    expect([told, plain].map(bytes => Buffer.from(bytes).includes('Secret'))).toEqual([true, false])
    // A missing orientation counts as 1, so a dropped tag passes for upright pictures, but the
    // turned JPEG must still answer 6.
    expect([after?.orientation ?? 1, !!after?.icc]).toEqual([before?.orientation ?? 1, true])
    expect(await pixels(plain)).toEqual(await pixels(told))
  }
})

test('drawings lose their remarks, and what is broken stays as it is', () => {
  const [start, end] = ['<svg xmlns="http://www.w3.org/2000/svg" xmlns:i="i"', '<path d="M0 0"/></svg>']
  const drawing = `${start} i:docname="C:\\Secret"><title>Secret</title><metadata><a/>Secret</metadata>${end}`
  expect(Buffer.from(withoutFacts(Buffer.from(drawing))).toString()).toBe(`${start}>${end}`)
  // The JPEG block claims 65535 bytes and the PNG chunk 4294967295, both far past the end, so
  // their readers give up and the input comes back.
  for (const broken of ['', '\xff\xd8\xff\xe1\xff\xff', '\x89PNG\r\n\x1a\n\xff\xff\xff\xffIHDR....', 'GIF89a']) {
    // In latin1 each character becomes one byte; UTF-8 would turn `\xff` into two and spoil the
    // signatures.
    const bytes = Buffer.from(broken, 'latin1')
    expect(withoutFacts(bytes)).toEqual(bytes)
  }
})
