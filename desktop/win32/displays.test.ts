import { expect, test } from 'vitest'
import type { Rect } from '../api'
import { inUnits } from './displays'

const monitor = (id: string, scale: number, [x = 0, y = 0, width = 0, height = 0]: number[]) => {
  const bounds: Rect = { x, y, width, height }
  return { id, scale, bounds, workArea: { ...bounds, height: height - 40 * scale } }
}

test('displays of different scales touch as their screens do, also those that are reached over another one', () => {
  const placed = inUnits([
    monitor('main', 1.5, [0, 0, 1920, 1200]),
    monitor('far', 1, [5760, 400, 1000, 800]),
    monitor('right', 2, [1920, 300, 3840, 2160]),
    monitor('above', 1, [-500, -900, 1600, 900]),
  ])
  const places = placed.map(({ id, bounds: { x, y, width, height } }) => [id, x, y, width, height])
  expect(places).toEqual([
    ['main', 0, 0, 1280, 800],
    ['far', 3200, 250, 1000, 800],
    ['right', 1280, 200, 1920, 1080],
    ['above', -500, -900, 1600, 900],
  ])
  expect(placed[2]?.workArea).toEqual({ x: 1280, y: 200, width: 1920, height: 1040 })
})
