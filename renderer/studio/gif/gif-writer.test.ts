/*
 * Decodes what the GIF writer makes with ffmpeg and compares it with the quantizer's own output,
 * then measures how far the quantizer strays from a colourful picture.
 */
import { expect, test, vi } from 'vitest'
import { framesOf, makeMedia } from '../../../tests/media/ffmpeg'
import { GifWriter } from './gif-writer'
import { quantizeFrame } from './quantize'

vi.setConfig({ testTimeout: 90_000 }) // ffmpeg is slow to start on a busy machine

test('ffmpeg reads exactly the pixels that were meant, wherever in its table of codes a frame ends', async () => {
  // A fixed seed gives the same noise on each run.
  let seed = 1
  const noise = (pixels: number) =>
    Uint8ClampedArray.from({ length: 4 * pixels }, () => (seed = (seed * 48_271) % 0x7fffffff) & 255)
  // Codes widen from 9 to 10 bits near 256 pixels: without repeated pairs these add 255 entries
  // from 258 on, which makes the next code 513. The largest size fills the table and forces a
  // clear.
  for (const [width, height] of [
    [1, 1],
    [255, 1],
    [256, 1],
    [257, 1],
    [300, 200],
  ] as const) {
    const gif = new GifWriter(width, height)
    const frames = [noise(width * height), noise(width * height).fill(255)]
    for (const frame of [...frames, ...frames.slice(1)]) gif.addFrame(frame, 7) // the last one only stays longer
    const meant = frames.flatMap(frame => {
      const { palette, indices } = quantizeFrame(frame, width, height)
      return [...indices].flatMap(index => [...palette.subarray(3 * index, 3 * index + 3), 255])
    })
    expect((await framesOf(gif.finish())).rgba.equals(Buffer.from(meant)), `${width}×${height}`).toBe(true)
  }
})

test('a picture of many colours stays close to itself', async () => {
  const rgba = new Uint8ClampedArray(
    await makeMedia('raw', '-f lavfi -i mandelbrot=s=160x90 -frames:v 1 -pix_fmt rgba -f rawvideo'),
  )
  const { palette, indices } = quantizeFrame(rgba, 160, 90)
  const errors = [...indices].flatMap((index, pixel) =>
    [0, 1, 2].map(part => (palette[3 * index + part] ?? 0) - (rgba[4 * pixel + part] ?? 0)),
  )
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value) / values.length
  // This bounds the typical error of a channel; the signed mean below would reveal a shift in
  // brightness.
  expect(mean(errors.map(Math.abs))).toBeLessThan(4)
  expect(Math.abs(mean(errors))).toBeLessThan(1)
})
