import { expect, test } from 'vitest'
import { usualPage } from '../../../shared/slides/elements'
import { Ground } from './ground'

test('content ends above a wave whose edge is so gentle that it shows no step', () => {
  // A pixel for four points, a part of which lies on the wave. That begins 480 points down at the left, and sinks.
  const rgba = new Uint8ClampedArray(4 * 240 * 135)
  for (let i = 0; i < 240 * 135; i++) {
    const [x, y] = [i % 240, Math.floor(i / 240)]
    const share = Math.min(1, Math.max(0, y + 1 - (120 + x / 20)))
    rgba.set([255 - 102 * share, 255 - 25 * share, 255 - 25 * share, 255], 4 * i)
  }
  const clear = new Ground(usualPage, rgba).clearPart({ x: 60, y: 120, w: 400, h: 376 })
  expect(clear.y + clear.h).toBeLessThan(484)
  expect(clear).toMatchObject({ x: 60, y: 120, w: 400 })
})

test('words whose place reaches over all sides of a bar stand on the bar', () => {
  const rgba = Uint8ClampedArray.from({ length: 4 * 240 * 135 }, (_, i) => {
    const [x, y] = [Math.floor(i / 4) % 240, Math.floor(i / 960)]
    return x >= 14 && x < 226 && y >= 12 && y < 30 ? 255 : 60
  })
  const clear = new Ground(usualPage, rgba).clearPart({ x: 48, y: 40, w: 864, h: 88 })
  expect([clear.x >= 56, clear.y >= 48, clear.y + clear.h <= 120, clear.h > 50]).toEqual([true, true, true, true])
})

test('a line of words ends before a ribbon that hangs into it near its far end', () => {
  const rgba = Uint8ClampedArray.from({ length: 4 * 240 * 135 }, (_, i) => {
    const [x, y] = [Math.floor(i / 4) % 240, Math.floor(i / 960)]
    return x >= 200 && x < 216 && y < 22 ? 60 : 230
  })
  const clear = new Ground(usualPage, rgba).clearPart({ x: 40, y: 24, w: 860, h: 88 })
  expect(clear).toMatchObject({ x: 40, y: 24, h: 88 })
  expect([clear.w > 720, clear.x + clear.w < 796]).toEqual([true, true])
})

test('a line leaves the pale cloud on which it begins, but not a gradient', () => {
  const line = { x: 40, y: 40, w: 400, h: 30 }
  const leaves = (toneAt: (x: number) => number) => {
    const rgba = Uint8ClampedArray.from({ length: 4 * 240 * 135 }, (_, i) => toneAt(4 * (Math.floor(i / 4) % 240)))
    return new Ground(usualPage, rgba).leavesTone(line)
  }
  expect([leaves(x => (x < 300 ? 255 : 240)), leaves(() => 255), leaves(x => 255 - x / 8)]).toEqual([
    true,
    false,
    false,
  ])
})
