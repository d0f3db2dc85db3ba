/*
 * Checks when texts that stand in the middle of their boxes are moved to one common top, and when
 * they are left alone. Both tests pass `startingTogether` a map from looks to texts, with a
 * measurer that adds up line heights, so each expected top follows from half the height left over
 * in a box.
 */
import { expect, test } from 'vitest'
import type { SlideElement, TextElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { startingTogether } from './side-by-side'

const lookAt = (x: number, y: number, h: number): PlaceLook => {
  const box = { x, y, w: 200, h, anchor: 'middle' as const }
  const level = { size: 10, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }
  return { kind: 'text', name: '', mark: {}, box, outer: box, levels: [level], sample: '' }
}

test('texts beside each other begin at one height, but for those in boxes of their own that are no lists', () => {
  // The outer box begins 5 above the inner one, so `down`, which counts from the outer box,
  // differs from the shift of `y`.
  const places = [100, 400, 700].map(x => ({ ...lookAt(x, 205, 90), outer: { x, y: 200, w: 200, h: 100 } }))
  const textOf = ({ box: { x, y, w, h } }: PlaceLook, lines: number): TextElement => ({
    ...{ t: 'text', x, y, w, h, size: 10, line: 10, color: '#000000', valign: 'middle' },
    paras: Array.from({ length: lines }, () => ({ runs: [{ text: 'Word' }] })),
    inherits: { scale: 1, closer: 0 },
  })
  const startsOn = (under: SlideElement[], lines = [1, 3, 5]) => {
    const texts = new Map(places.map((look, i) => [look, textOf(look, lines[i] ?? 1)]))
    const m = { text: (paras: unknown[]) => ({ h: 10 * paras.length }) }
    const placed = startingTogether(texts, { m, design: { behind: under } } as unknown as LayoutContext)
    return [...placed.values()].map(({ valign, y, inherits }) => [valign, y, inherits?.down])
  }
  // In a height of 90, texts of 10, 30 and 50 would start 40, 30 and 20 down. The least wins for
  // all: 205 + 20 = 225, which is 25 below the outer top.
  expect(startsOn([])).toEqual(Array(3).fill(['top', 225, 25]))
  const cards = places.map(({ outer }): SlideElement => ({ t: 'rect', ...outer, fill: '#EEEEEE' }))
  // One paragraph is no list, and a single one in a boxed row is enough to leave the whole row in
  // the middle.
  expect(startsOn(cards)).toEqual(Array(3).fill(['middle', 205, undefined]))
  // Now all are lists. Four lines leave 25 above them and three leave 30, so all start at 205 + 25
  // = 230.
  expect(startsOn(cards, [3, 4, 3])).toEqual(Array(3).fill(['top', 230, 30]))
})

test('under a head, a line over a smaller one stays in the middle, where the old ones were', () => {
  const [head, own] = [lookAt(100, 150, 50), { ...lookAt(100, 205, 90), sample: 'Ann Lee\nowls' }]
  const text = { t: 'text' as const, x: 100, y: 205, w: 200, h: 90, size: 10, line: 10, color: '#000000' }
  // The sizes differ so that the old second line must be measured at 10, like the new one. Both
  // then are 30 high and nothing moves; at 20 the old words would be 40 high, and their start 5
  // higher.
  const paras = [20, 10].map(size => ({ runs: [{ text: 'Word', size }], inherited: { size } }))
  const texts = new Map<PlaceLook, TextElement>([
    [head, { ...text, paras: [] }],
    [own, { ...text, valign: 'middle', paras: paras as unknown as TextElement['paras'] }],
  ])
  const heightOf = ({ runs: [run], inherited: { size } }: (typeof paras)[number]) =>
    size * (run?.text.split('\n').length ?? 0)
  const m = { text: (all: typeof paras) => ({ h: all.reduce((sum, one) => sum + heightOf(one), 0) }) }
  expect(startingTogether(texts, { m, design: {} } as unknown as LayoutContext).get(own)?.valign).toBe('middle')
})
