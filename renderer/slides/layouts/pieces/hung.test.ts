/*
 * Reads hangers from the shapes of a house's board, then puts a chart on a board that hangs by
 * them. The house's board spans 50 to 850 and starts at 160, so strings at 70 and 830 are both 20
 * in from its sides.
 */
import { expect, test } from 'vitest'
import type { SlideElement } from '../../../../shared/slides/elements'
import { deckThemes } from '../../../../shared/slides/themes'
import type { DrawnShape } from '../../template/forms/drawn-shapes'
import { hangersOf } from '../../template/forms/hangers'
import { withBackings } from './backings'

const drawn = (shape: string, [x, y, w, h]: number[], more: Partial<DrawnShape>) =>
  ({ shape, x, y, w, h, tip: 0, isArrow: false, ...more }) as DrawnShape
const board = drawn('roundRect', [50, 160, 800, 300], { fill: '#FFFFFF' })
const string = (x: number, h = 40) => drawn('line', [x, 130, 0, h], { stroke: '#996633', strokeW: 1 })
const hole = (x: number) => drawn('ellipse', [x - 4, 166, 8, 8], { fill: '#442211' })

test("a chart's board hangs on two strings as the house's own does, unless words are in the way", () => {
  const hangers = hangersOf(board, [string(70), string(830), board, hole(70), hole(830)])
  expect(hangersOf(board, [string(70), board])).toBeUndefined()
  // Strings of 29 end at 159, just short of the board's top at 160, so they don't hold it. A
  // single string doesn't count either.
  expect(hangersOf(board, [string(70, 29), string(830, 29), board])).toBeUndefined()
  const further = { left: 10, top: 10, right: 10, bottom: 10 }
  const theme = { ...deckThemes.clarity, backings: { chart: [{ fill: '#FFFFFF', further, hangers }] } }
  const chart = { t: 'chart', x: 100, y: 180, w: 400, h: 300 } as SlideElement
  // The insets carry over to the narrower chart: 100 + 20 = 120 and 500 - 20 = 480. The strings
  // still start at 130, but now end 2 below the new top. The holes' middles stay 10 below it, at
  // 190, so they start at 186. The order is that of drawing: strings, board, holes, chart.
  expect(withBackings([chart], theme)).toMatchObject([
    { t: 'line', x1: 120, y1: 130, x2: 120, y2: 182, color: '#996633' },
    { t: 'line', x1: 480 },
    { t: 'rect', x: 100, y: 180, w: 400 },
    { t: 'ellipse', x: 116, y: 186, w: 8, fill: '#442211' },
    { t: 'ellipse', x: 476 },
    { t: 'chart' },
  ])
  // The subtitle covers the left string from 140 to 164, so both strings go, and their holes with
  // them.
  const subtitle = { t: 'text', x: 60, y: 140, w: 300, h: 24 } as SlideElement
  expect(withBackings([subtitle, chart], theme).map(({ t }) => t)).toEqual(['text', 'rect', 'chart'])
})
