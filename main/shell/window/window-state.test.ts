/*
 * Checks where the main window opens, what is remembered of its bounds, and how the installer's
 * position is converted. The state test writes real files to a fresh temporary folder, while
 * displays are plain objects or come from the fake platform.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Display } from '../../../desktop'
import { FakePlatform } from '../../../desktop/fake'
import { handoffFrom, readWindowState, type WindowState, windowBounds, writeWindowState } from './window-state'

const display = (x: number, width: number, height: number): Display => {
  const area = { x, y: 0, width, height }
  return { id: String(x), bounds: area, workArea: area, scale: 1 }
}

// Without a saved size, 1280 × 0.88 gives 1126 and 680 × 0.9 gives 612, while the large screen
// hits the caps of 1240 and 820. A y of -21 is just past the tolerated -20, so the position is
// dropped but the width stays.
test.each<[string, WindowState, Display[], object]>([
  ['large screen', {}, [display(0, 1920, 1040)], { width: 1240, height: 820 }],
  ['small screen', {}, [display(0, 1280, 680)], { width: 1126, height: 612 }],
  [
    'second display',
    { x: 2000, y: 10, width: 900, height: 700 },
    [display(0, 1920, 1040), display(1920, 1280, 1000)],
    { x: 2000, y: 10, width: 900, height: 700 },
  ],
  [
    'display taken away',
    { x: 2000, y: 10, width: 900, height: 700 },
    [display(0, 1920, 1040)],
    { width: 900, height: 700 },
  ],
  ['title bar above the screen', { x: 0, y: -21, width: 900 }, [display(0, 1280, 680)], { width: 900, height: 612 }],
])('%s', (_name, state, displays, bounds) => {
  expect(windowBounds(state, displays, displays[0] ?? display(0, 0, 0))).toEqual(bounds)
})

test('what the browser rounds on an enlarged display does not add up from start to start', () => {
  const dir = mkdtempSync(join(tmpdir(), 'window-'))
  const opened = { x: 101, y: 51, width: 901, height: 543, maximized: false }
  writeWindowState(dir, opened)
  // All four sides differ by at most 3, so the earlier bounds stay and only the maximised flag
  // changes. The later y of 60 is 9 away and is stored.
  writeWindowState(dir, { x: 100, y: 50, width: 903, height: 545, maximized: true })
  expect(readWindowState(dir)).toEqual({ ...opened, maximized: true })
  writeWindowState(dir, { ...opened, y: 60 })
  expect(readWindowState(dir).y).toBe(60)
})

test('the installer hands over its place on the screen', () => {
  const { screen } = new FakePlatform()
  screen.all = screen.all.map(one => ({ ...one, scale: 2 }))
  // At scale 2, 800,600 becomes 400,300; less the window's 100,50 that leaves 300,250, and 3 / 2
  // is 1.5.
  expect(handoffFrom(['--from-setup=800,600,3'], { x: 100, y: 50 }, screen)).toBe('300,250,1.5')
  expect(handoffFrom(['--from-setup=800,6x,3'], {}, screen)).toBeNull()
})
