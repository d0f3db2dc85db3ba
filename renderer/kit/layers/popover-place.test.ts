/*
 * Pins the arithmetic of placing a panel, without a DOM, in a window of 1000 by 600 with an offset
 * of 6. The helper takes the anchor as left, top, right and bottom, and the panel as width and
 * height.
 */
import { expect, test } from 'vitest'
import { type Placement, popoverPlace } from './popover-place'

const place = (
  placement: Placement,
  anchor: [left: number, top: number, right: number, bottom: number],
  [width, height]: [number, number],
) => {
  const [left, top, right, bottom] = anchor
  const window = { width: 1000, height: 600 }
  return popoverPlace({ placement, anchor: { left, top, right, bottom }, width, height, window, offset: 6 })
}

test('a panel stands on the side that was asked for, or where there is more room', () => {
  expect(place('bottom-start', [100, 100, 200, 130], [300, 200])).toEqual({
    left: 100,
    top: 136,
    side: 'bottom',
    maxHeight: undefined,
    origin: { x: 50, y: 0 },
  })
  // Too tall for below, fits above: its lower edge is 6 px above the anchor.
  expect(place('bottom-end', [100, 400, 500, 430], [300, 300])).toMatchObject({ left: 200, top: 94, side: 'top' })
  // Above there are 100 - 6 - 8 = 86 px, below 600 - 8 - 136 = 456, so a height of 300 goes below.
  expect(place('top-start', [100, 100, 200, 130], [300, 300])).toMatchObject({ top: 136, side: 'bottom' })
  // Fits nowhere: the larger side, scrolling.
  expect(place('bottom-start', [100, 400, 200, 430], [300, 900])).toMatchObject({ top: 8, side: 'top', maxHeight: 386 })
})

test('a panel beside its anchor changes sides at the edge and grows from the anchor', () => {
  expect(place('right-start', [100, 100, 200, 130], [300, 200])).toMatchObject({ left: 206, side: 'right' })
  // To the right it would end at 900 + 6 + 300 = 1206, past 992. It goes left to 800 - 300 - 6 =
  // 494 and grows from its right edge.
  expect(place('right-start', [800, 100, 900, 130], [300, 200])).toMatchObject({
    left: 494,
    side: 'left',
    origin: { x: 300, y: 15 },
  })
})

test('no panel comes closer than 8 px to an edge of the window', () => {
  // The limits are 1000 - 300 - 8 = 692 on the right and, in the last case, 600 - 200 - 8 = 392 at
  // the bottom.
  expect(place('bottom-start', [900, 100, 990, 130], [300, 200]).left).toBe(692)
  expect(place('bottom-end', [2, 100, 90, 130], [300, 200]).left).toBe(8)
  expect(place('right-start', [100, 500, 200, 530], [300, 200]).top).toBe(392)
})
