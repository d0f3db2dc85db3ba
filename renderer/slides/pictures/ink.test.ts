/*
 * Feeds `inkIn` pixel arrays made by hand, with no canvas, and checks the colour, share and stroke
 * it finds.
 */
import { expect, test } from 'vitest'
import { inkIn } from './ink'

const size = { w: 40, h: 40 }

/** Pixels of one colour where `isInk` is true, and of another elsewhere. */
const drawn = (isInk: (x: number, y: number) => boolean, ink: number[], ground: number[]) =>
  Array.from({ length: size.w * size.h }, (_, at) =>
    isInk(at % size.w, Math.floor(at / size.w)) ? ink : ground,
  ).flat()

test('a small picture is known to be drawn in thin lines or filled, whatever its ground, and what it covers', () => {
  const isInBox = (x: number, y: number, inset = 0) => Math.min(x, y) >= 10 + inset && Math.max(x, y) < 30 - inset
  const isRing = (x: number, y: number) => isInBox(x, y) && !isInBox(x, y, 2)
  const [gold, clear, white] = [
    [184, 134, 59, 255],
    [0, 0, 0, 0],
    [255, 255, 255, 255],
  ]
  // The box runs from 10 to 29 both ways: 20 of 40 pixels.
  const share = { w: 0.5, h: 0.5 }
  for (const [ink, ground, color] of [
    [gold, clear, '#B8863B'],
    [white, clear, '#FFFFFF'],
    [gold, white, '#B8863B'],
  ] as const) {
    const [line, full] = [isRing, isInBox].map(isInk =>
      inkIn(
        drawn((x, y) => isInk(x, y), ink, ground),
        size,
      ),
    )
    expect([line, full]).toMatchObject([
      { color, share },
      { color, share },
    ])
    // The ring has 144 pixels and 144 rim edges: 144 / (π/4 × 72) / 20 is about 0.13. Filled, 400
    // pixels with 80 edges give about 0.64.
    expect(line?.stroke).toBeLessThan(0.14)
    expect(full?.stroke).toBeGreaterThan(0.4)
  }
  // No pixel differs from the corner one, so there is no ink to describe.
  expect(
    inkIn(
      drawn(() => false, gold, white),
      size,
    ),
  ).toBeUndefined()
})
