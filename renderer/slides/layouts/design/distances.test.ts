/*
 * Checks how far lines stand apart, first as `distanceAbove` takes it from a design's old lines,
 * then as `distancesIn` works it out from sizes where there are none.
 */
import { expect, test } from 'vitest'
import type { BulletItem } from '../../../../shared/slides/deck'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { distanceAbove, distancesIn } from './distances'

const line = (level: 0 | 1, above: number) => ({ level, above })

// Old lines are matched by position only when number and levels agree and they are not points.
// Otherwise the first old pair with the same two levels counts, here 6.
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
  // Going from level 1 back to 0 finds 12. The last line follows another of level 0, which the old
  // text never had, so nothing is found.
  expect(found.slice(1)).toEqual([14, 2, 2, 2, 12, undefined])
})

test('points are as far apart in all columns of a slide, also where only one has others under them', () => {
  const [first, below] = [20, 16].map(size => ({ size, before: 0.3 * size, after: 2 }))
  const look = { levels: [first, below] } as unknown as PlaceLook
  const betweenPoints = (bullets: BulletItem[], hasPoints = true) => {
    const lines = bullets.flatMap(one => {
      const { sub } = typeof one === 'string' ? { sub: [] } : one
      return [{ text: 'Owls', level: 0 as const }, ...sub.map(text => ({ text, level: 1 as const }))]
    })
    // These must be the very objects in `look.levels`, as `distancesIn` compares looks by
    // identity.
    const looks = lines.map(({ level }) => look.levels[level])
    const found = distancesIn(lines, looks, look, { scale: 1, closer: 0, apart: 0.5 }, { bullets }, { hasPoints })
    return found.filter((_, i) => i > 0 && lines[i]?.level === 0)
  }
  const [wide, ...others] = betweenPoints(['Owls', 'Mice', { text: 'Barns', sub: ['Two'] }])
  // Under a point: 4.8 + 2 + 0.3 × 0.5 × 16 = 9.2. Between points: 9.2 + 0.6 × 20 = 21.2, in both
  // columns.
  expect([...others, ...betweenPoints(['Owls', 'Mice', 'Barns'])]).toEqual([wide, wide, wide])
  // Without `hasPoints` it is just 6 + 2 + 0.5 × 20 = 18.
  expect(betweenPoints(['Owls', 'Mice'], false)[0]).toBeLessThan(wide ?? 0)
})
