/*
 * Runs whole drags through the selection functions and checks nudging and the toolbar's place, on
 * a page of 1000 by 600.
 */
import { expect, test } from 'vitest'
import { toolbarPlace } from './places'
import { beginDrag, dragged, dropped, type Handle, nudged, onPage } from './selection'

const page = { w: 1000, h: 600 }
const box = { x: 100, y: 100, w: 200, h: 100 }

// Each row holds the press and release points, then the expected x, y, w and h. The move ends at
// 0, 600 after onPage, so y is 100 + 400 = 500.
test.each<[string, number[], number[], Handle?]>([
  ['drawn backwards', [500, 400, 450, 300], [450, 300, 50, 100]],
  ['drawn to the last pixel', [500, 400, 999, 599], [500, 400, 500, 200]],
  ['a click', [500, 400, 503, 398], [0, 0, 1000, 600]],
  ['moved against the edge', [300, 200, -50, 900], [0, 500, 200, 100]],
  ['turned over by a handle', [100, 150, 350, 10], [300, 100, 50, 100], 'w'],
  ['pulled at a corner', [300, 100, 320, 40], [100, 40, 220, 160], 'ne'],
])('a selection that is %s', (_, [x = 0, y = 0, toX = 0, toY = 0], expected, handle) => {
  const drag = beginDrag(box, { x, y }, handle)
  expect(Object.values(dropped(drag, dragged(drag, onPage({ x: toX, y: toY }, page), page), page))).toEqual(expected)
})

test('keys keep the selection on the display, and the toolbar finds room beside or in it', () => {
  expect(nudged({ ...box, x: 795 }, { x: 10, y: 0 }, false, page)).toMatchObject({ x: 800, w: 200 })
  expect(nudged({ ...box, h: 5 }, { x: 0, y: -10 }, true, page)).toMatchObject({ y: 100, h: 1 })
  const places = [box, { ...box, y: 480 }, { x: 0, y: 0, w: 20, h: 600 }].map(selection =>
    Object.values(toolbarPlace(selection, { w: 180, h: 40 }, page)),
  )
  // The last selection fills the height: 610 below and -50 above don't fit, so the bar goes inside
  // at 600 - 10 - 40 = 550.
  expect(places.join(' ')).toBe('120,210 120,430 6,550')
})
