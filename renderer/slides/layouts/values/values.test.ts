/*
 * Checks the readers that turn CSS colours, gradients, shadows, corners and fonts, and SVG path
 * data, into values for slides. Most tests are tables of input and expected result, where null
 * means that the reader gives no value. Gradients and paths are first written out as one short
 * string, so that a whole result can be compared at once.
 */
import { expect, test } from 'vitest'
import { sansFont } from '../../../../shared/slides/fonts'
import { pathData } from '../../../../shared/slides/paths'
import { isAnySans, resolveCssFont } from './css-font'
import { parseBoxShadow, parseCssColor, parseLinearGradient, roundCorners } from './css-paint'
import { parsePathData } from './path-data'

test.each([
  ['rgb(300, 10, 20)', { hex: '#FF0A14', a: 1 }],
  ['rgb(1 2 3 / 50%)', { hex: '#010203', a: 0.5 }],
  ['#aabbcc', { hex: '#AABBCC', a: 1 }],
  ['rgba(0, 0, 0, 0)', null],
])('the colour %s', (text, color) => {
  expect(parseCssColor(text)).toEqual(color)
})

// A stop without a place lies midway between its neighbours, as #111111 at 0.25 between 0 and 0.5.
// One placed before its predecessor moves up to it, so 0px after 30% becomes 0.3.
test.each([
  ['linear-gradient(to right, rgb(255, 0, 0), rgba(0, 0, 0, 0))', '90: #FF0000 0 1, #FF0000 1 0'],
  [
    'linear-gradient(-0.25turn, #000000, #111111, #222222 50%, #333333)',
    '270: #000000 0 1, #111111 0.25 1, #222222 0.5 1, #333333 1 1',
  ],
  ['linear-gradient(to top left, transparent, #000000 80%), url("a(1).png")', '315: #FFFFFF 0 0, #000000 0.8 1'],
  ['linear-gradient(90deg in oklab, #000000 50px, #ffffff 50px)', '90: #000000 0.25 1, #FFFFFF 0.25 1'],
  ['linear-gradient(#000000 30%, #ffffff 0px)', '180: #000000 0.3 1, #FFFFFF 0.3 1'],
  ['linear-gradient(red, #000000)', null],
  ['radial-gradient(#000000, #ffffff)', null],
])('the gradient %s', (text, expected) => {
  // At 90 degrees the line is as long as the box is wide, so 50px lies at 50 / 200 = 0.25.
  const gradient = parseLinearGradient(text, { w: 200, h: 100 })
  const stops = gradient?.stops.map(({ color, pos, alpha = 1 }) => `${color} ${pos} ${alpha}`)
  expect(gradient && `${gradient.angle}: ${stops?.join(', ')}`).toBe(expected)
})

// The spread of 2px doesn't show in the result, and a shadow of spread alone gives null.
test('only a first shadow that falls outside its box counts', () => {
  const shadow = 'rgba(0, 0, 0, 0.2) 0px 4px 12px 2px'
  expect(
    [`${shadow}, #ffffff 9px 9px`, `${shadow} inset`, '#000000 0px 0px 0px 2px', 'none'].map(parseBoxShadow),
  ).toEqual([{ x: 0, y: 4, blur: 12, color: '#000000', alpha: 0.2 }, null, null, null])
})

// The radius ends at half of the shorter side: 30px on 40 × 20 gives 10. roundAt counts corners
// clockwise from the top left and is absent when all four are round.
test.each([
  ['50%', '50%', 100, 100, { radius: 50, circle: true }],
  ['50%', '50%', 100, 120, { radius: 50, circle: false }],
  ['30px', '30px', 40, 20, { radius: 10, circle: false }],
  ['30px', '0px', 100, 100, { radius: 30, roundAt: [0], circle: false }],
  ['0px', '30px', 40, 40, { radius: 20, roundAt: [1, 2, 3], circle: false }],
])('one corner of %s and three of %s on %d × %d', (first, others, w, h, expected) => {
  const style = {
    borderTopLeftRadius: first,
    borderTopRightRadius: others,
    borderBottomRightRadius: others,
    borderBottomLeftRadius: others,
  }
  expect(roundCorners(style, { w, h })).toEqual(expected)
})

test.each([
  ['"SimSun", Arial, serif', 'Arial', 'SimSun'],
  ['楷体', 'Segoe UI', 'KaiTi'],
  ['monospace', 'Consolas', 'Microsoft YaHei'],
  ['system-ui', 'Segoe UI', 'Microsoft YaHei'],
])('PowerPoint sets the families %s in %s and %s', (families, latin, ea) => {
  expect(resolveCssFont(families, sansFont, new Map())).toMatchObject({ latin, ea })
})

test.each([
  ["'Segoe UI', Arial, sans-serif", true],
  ['system-ui, sans-serif', true],
  ['Arial', false],
  ['Lato, sans-serif', false],
])('that any face will do is what %s says: %s', (families, expected) => expect(isAnySans(families)).toBe(expected))

test('a face that this computer lacks gives way to a similar one before any other', () => {
  const listOf = (families: string) => resolveCssFont(families, sansFont, new Map()).css
  expect(listOf('Georgia')).toMatch(/^'Georgia', 'Gelasio', .*'Segoe UI'/)
  expect(listOf('Lora, serif')).toMatch(/^'Lora', 'Times New Roman', /)
})

// Closing returns the pen to 10, 10, so "l1-1e1" ends at 11, 0. In "0120 0" the first two digits
// are flags, which leaves 20 and 0 as the end point.
test.each([
  ['m10 10 5 0 v5 H0 z l1-1e1', 'M 10 10 L 15 10 L 15 15 L 0 15 Z L 11 0'],
  ['M0 0 Q10 10 20 0 T40 0 S50 9 60 0', 'M 0 0 Q 10 10 20 0 Q 30 -10 40 0 C 40 0 50 9 60 0'],
  ['M0 0 c1 1 2 1 3 0 s2-1 3 0', 'M 0 0 C 1 1 2 1 3 0 C 4 -1 5 -1 6 0'],
  ['M0 0 A10 10 0 0 0 10 10', 'M 0 0 C 0 5.52 4.48 10 10 10'],
  ['M0 0 a1 1 0 0120 0', 'M 0 0 C 0 -5.52 4.48 -10 10 -10 C 15.52 -10 20 -5.52 20 0'],
  ['M0 0 A0 5 0 0 0 9 9', 'M 0 0 L 9 9'],
  ['M0 0 L10', null],
  ['M0 0 Z 5 5', null],
  ['5 5 L0 0', null],
])('the path %s', (data, expected) => {
  const segments = parsePathData(data)
  expect(segments && pathData(segments)).toBe(expected)
})
