/*
 * Counts the pages of tiny scans built byte by byte.
 */
import { expect, test } from 'vitest'
import { pagesInTiff } from './tiff'

test('the pages of a scan are counted, and a circle ends', () => {
  // 18 bytes each, so pages start at 8, 26 and 44; kind 1 marks a copy, which isn't counted.
  const page = (next: number, kind = 0) => [1, 0, 254, 0, 4, 0, 1, 0, 0, 0, kind, 0, 0, 0, next, 0, 0, 0]
  const scan = (last: number) =>
    new Uint8Array([0x49, 0x49, 42, 0, 8, 0, 0, 0, ...page(26), ...page(44, 1), ...page(last)])
  expect([scan(0), scan(8), scan(200), new Uint8Array([0xff, 0xd8])].map(pagesInTiff)).toEqual([2, 2, 2, 1])
})
