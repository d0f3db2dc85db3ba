/*
 * Pins the colour pairs of bubbles and the parsing of CSS colours that need no canvas.
 */
import { expect, test } from 'vitest'
import { parseCssColor } from './color-under-point'
import { bubbleColorPair } from './colors'

// `red` isn't six digits, so its luminance counts as 0.5: above 0.42, hence dark text, but below
// 0.55, so no darkening.
test.each([
  ['#fbdccb', false, '#fbdccb', '#1f1e1b'],
  ['#fbdccb', true, 'oklch(from #fbdccb 0.39 min(c * 1.5, 0.07) h)', '#eceae3'],
  ['#2f6fe4', false, '#2f6fe4', '#ffffff'],
  ['#2f6fe4', true, '#2f6fe4', '#ffffff'],
  ['red', false, 'red', '#1f1e1b'],
])('a bubble in %s can be read (dark: %s)', (color, dark, bg, fg) => {
  expect(bubbleColorPair(color, dark)).toEqual({ bg, fg })
})

test.each([
  ['rgb(1, 2, 3)', [1, 2, 3, 1]],
  ['rgba(1, 2, 3, 0.25)', [1, 2, 3, 0.25]],
  ['rgb(1 2 3 / 50%)', [1, 2, 3, 0.5]],
  ['transparent', [0, 0, 0, 0]],
])('reads %s', (text, color) => {
  expect(parseCssColor(text)).toEqual(color)
})
