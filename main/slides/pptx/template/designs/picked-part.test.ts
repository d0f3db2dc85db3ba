/*
 * Builds small slides in memory, reads them into leaves and checks which one of several parts
 * counts as picked by its paint. A helper lays out a timeline of dates and dots, runs pickedPart
 * on it and passes the result to describePicked, so one case can check both the find and its
 * wording. Expected rows are indexes into the leaves, so they hold only while the shapes keep
 * their order on the slide.
 */
import { expect, test } from 'vitest'
import { fill, shape, sheet, words, xfrm } from '../../../../../shared/office/template.fixture'
import { leavesOf, treeOf } from './leaves'
import { describePicked, pickedPart } from './picked-part'

const dot = (x: number, y: number, color: string) =>
  shape(`${xfrm([x, y, 12, 12])}<a:prstGeom prst="ellipse"/>${fill(color)}`)

/** A date over each text, and a dot on the line between them, or several on each other. `ys`: how far down the dates are. */
function pickedOn(colors: string[], ys = colors.map(() => 100), bold = -1, layers = 1) {
  const shapes = colors.flatMap((color, i) => [
    words('In May', [40 + 200 * i, ys[i] ?? 0, 180, 30]).replace('sz=', i === bold ? 'b="1" sz=' : 'sz='),
    ...Array.from({ length: layers }, () => dot(40 + 200 * i, 200, color)),
  ])
  // The line comes first and takes index 0, so with one layer the dates are leaves 1, 3, 5 and the
  // dots 2, 4, 6.
  const leaves = leavesOf(treeOf(sheet('sld', [shape(xfrm([40, 205, 900, 1])), ...shapes])))
  // A part holds only its date, so the dots have to be found by where they lie.
  const parts = colors.map((_, i) => leaves.slice(1 + (1 + layers) * i, 2 + (1 + layers) * i))
  const found = pickedPart(parts, leaves, [], 9 * 12700)
  return { ...found, told: describePicked({ name: '', part: '', places: [], parts: parts.map(() => []), ...found }) }
}

test('the one of several parts that has colours of its own is told as such', () => {
  const [usual, red] = ['AABBCC', 'CC1122']
  const rows = [[2, 4, 6, 8]]
  expect(pickedOn([usual, usual, red, usual])).toEqual({
    picked: { part: 2, rows },
    told: [expect.stringMatching(/^one can stand out: .*\*\*/)],
  })
  // Above and below the line in turn.
  expect(pickedOn([usual, red, usual, usual], [100, 260, 100, 260]).picked).toEqual({ part: 1, rows })
  expect(pickedOn([usual, red, usual], undefined, undefined, 2).picked?.rows).toEqual([
    [2, 5, 8],
    [3, 6, 9],
  ])
  expect(pickedOn([usual, usual, usual, red]).told).toEqual([expect.stringMatching(/^its last part stands out, or/)])
  // Two parts have no majority, and three colours or two of each leave no single odd one.
  for (const colors of [
    [usual, red],
    [usual, usual, usual],
    [usual, red, '00AA00'],
    [usual, red, red, usual],
  ])
    expect(pickedOn(colors)).toEqual({ told: [] })
  // Its words differ as their grounds do.
  expect(pickedOn([usual, red, '00AA00'], undefined, 2)).toEqual({ told: [] })
  expect(pickedOn([usual, usual, usual], undefined, 1).picked).toEqual({ part: 1, rows: [[1, 3, 5]] })
  // On a map, words are dark where their country is pale.
  const lands = ['AA0000', '00AA00', 'DDDDDD'].flatMap((color, i) => [
    shape(`${xfrm([40 + 200 * i, 100 + 90 * i, 90 + 30 * i, 80])}${fill(color)}`),
    words('Owls', [60 + 200 * i, 120 + 90 * i, 40, 20]).replace('sz=', i === 2 ? 'b="1" sz=' : 'sz='),
  ])
  const leaves = leavesOf(treeOf(sheet('sld', lands)))
  const parts = [1, 3, 5].map(order => leaves.slice(order, order + 1))
  // Three different fills name no part while the bold word names part 2, and such a conflict picks
  // none.
  expect(pickedPart(parts, leaves, [], 9 * 12700)).toEqual({})
})
