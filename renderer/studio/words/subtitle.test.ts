/*
 * Checks the subtitle layout without a real canvas. The fake context derives widths from the font
 * the layout has last set, so shrinking, wrapping and placing all run on real numbers.
 */
import { expect, test } from 'vitest'
import type { Context } from '../picture/canvas'
import { layOutSubtitle } from './subtitle'

/** All its letters are as wide as they are high. */
function context(width: number, height: number): Context {
  const page = {
    canvas: { width, height },
    font: '',
    // The size is read from the font string at each call: three characters at 54px are 162 wide,
    // and at 27px they are 81.
    measureText: ({ length }: string) => ({ width: length * Number(/([\d.]+)px/.exec(page.font)?.[1]) }),
  }
  return page as unknown as Context
}

test.each([
  ['a wide video', 1920, 1080, '灯塔的看守人，'.repeat(43)],
  ['an upright video', 1080, 1920, '灯塔的看守人，'.repeat(43)],
  ['an upright video', 1080, 1920, `https://example.com/${'a'.repeat(60)}`],
])('no word of a long line is lost in %s (%i × %i)', (_, width, height, text) => {
  const page = context(width, height)
  const { rows, size, bottom } = layOutSubtitle(page, text, [])
  expect(rows.join('')).toBe(text)
  // The layout leaves the font of the chosen size on the page, so the rows are measured as they
  // would be drawn.
  expect(Math.max(...rows.map(row => page.measureText(row).width))).toBeLessThanOrEqual(0.86 * width)
  expect(rows.length * 1.32 * size).toBeLessThan(0.35 * height)
  expect(bottom).toBeLessThan(height)
})

test('a line for which there is no free place stands where it always does', () => {
  const [page, everything] = [context(1920, 1080), { x: 0, y: 0, width: 1920, height: 1080 }]
  // The box fills the frame, so the only place above it lies outside, and the layout falls back to
  // its lowest place.
  expect(layOutSubtitle(page, 'a', [everything])).toEqual(layOutSubtitle(page, 'a', []))
})
