/*
 * Checks outputSize with a first clip and a partial output in each row, and the expected width and
 * height as text.
 */
import { expect, test } from 'vitest'
import type { EditOutput } from '../../../shared/studio/edit-spec'
import { outputSize } from './output-size'

// "16:0" is no ratio, so that row keeps the clip's own and is only brought down to the pixel
// limit.
test.each<[string, Partial<EditOutput>, string]>([
  ['video 1080 1920', { aspect: '16:9' }, '1920 1080'],
  ['video 1920 1080', { aspect: ' 4 x 5' }, '1536 1920'],
  ['video 4096 2160', { aspect: '16:0' }, '3966 2092'],
  ['video 1920 1080', { format: 'gif' }, '640 360'],
  ['video 1920 1080', { format: 'gif', width: 1280 }, '1280 720'],
  ['video 1920 1080', { height: 720, aspect: '1:1' }, '720 720'],
  ['video 0 0', { width: 33, height: 301, aspect: '1:1' }, '64 302'],
  ['image 3000 4000', {}, '1440 1920'],
])('%s with %j comes out as %s', (first, output, size) => {
  const [kind, width, height] = first.split(' ') as ['video', string, string]
  // The joined text relies on outputSize naming width before height.
  expect(
    Object.values(outputSize({ format: 'mp4', ...output }, { kind, width: +width, height: +height })).join(' '),
  ).toBe(size)
})
