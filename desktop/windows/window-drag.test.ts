/*
 * Checks the arithmetic of dragging on plain rectangles, without a window.
 */
import { expect, test } from 'vitest'
import { dragged, pulledAway } from './window-drag'

const bounds = { x: 100, y: 100, width: 500, height: 400 }
const smallest = { width: 300, height: 200 }

// In the fourth case the width would be 500 - 900, so it stays at 300, and x becomes 100 + 500 -
// 300 = 300: the right edge keeps its place.
test.each([
  ['move', { x: 20, y: -30 }, [120, 70, 500, 400]],
  ['e', { x: 20, y: 99 }, [100, 100, 520, 400]],
  ['nw', { x: 20, y: 30 }, [120, 130, 480, 370]],
  ['nw', { x: 900, y: 900 }, [300, 300, 300, 200]],
  ['se', { x: -900, y: -900 }, [100, 100, 300, 200]],
  ['s', { x: 50, y: 50 }, [100, 100, 500, 450]],
] as const)('%s by %o', (grip, by, [x, y, width, height]) => {
  expect(dragged(bounds, grip, by, smallest)).toEqual({ x, y, width, height })
})

test('a maximised window comes off under the pointer', () => {
  const screen = { x: 0, y: 0, width: 1600, height: 1000 }
  // The pointer is at 1200 / 1600 = 0.75 of the bar, so x is 1200 - 800 * 0.75 = 600.
  expect(pulledAway(screen, { width: 800, height: 600 }, { x: 1200, y: 10 })).toEqual({
    x: 600,
    y: 0,
    width: 800,
    height: 600,
  })
})
