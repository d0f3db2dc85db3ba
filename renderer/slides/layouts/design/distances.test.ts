import { expect, test } from 'vitest'
import { distanceAbove } from './distances'

const line = (level: 0 | 1, above: number) => ({ level, above })

test.each([
  ['as many lines stand as the old ones did', [0, 6, 10], [0, 0, 0], false, [6, 10]],
  ['more stand as the first two did', [0, 6, 10], [0, 0, 0, 0], false, [6, 6, 6]],
  ['points are even', [0, 6, 10], [0, 0, 0], true, [6, 6]],
])('%s', (_, old, levels, arePoints, found) => {
  const distances = old.map(above => line(0, above))
  expect(levels.slice(1).map((_, i) => distanceAbove(i + 1, levels, { distances }, arePoints))).toEqual(found)
})

test('what closes a text stands apart from the points above it, also where these are more', () => {
  const distances = [line(0, 0), line(1, 14), line(1, 2), line(0, 12)]
  const levels = [0, 1, 1, 1, 1, 0, 0]
  const found = levels.map((_, i) => distanceAbove(i, levels, { distances }, true))
  expect(found.slice(1)).toEqual([14, 2, 2, 2, 12, undefined])
})
