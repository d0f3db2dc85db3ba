import { expect, test } from 'vitest'
import type { SlideElement, TextElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { startingTogether } from './side-by-side'

test('texts beside each other begin at one height, but for those in boxes of their own that are no lists', () => {
  const places = [100, 400, 700].map((x): PlaceLook => {
    const box = { x, y: 205, w: 200, h: 90, anchor: 'middle' as const }
    const level = { size: 10, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }
    return { kind: 'text', name: '', mark: {}, box, outer: { x, y: 200, w: 200, h: 100 }, levels: [level], sample: '' }
  })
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
  expect(startsOn([])).toEqual(Array(3).fill(['top', 225, 25]))
  const cards = places.map(({ outer }): SlideElement => ({ t: 'rect', ...outer, fill: '#EEEEEE' }))
  expect(startsOn(cards)).toEqual(Array(3).fill(['middle', 205, undefined]))
  expect(startsOn(cards, [3, 4, 3])).toEqual(Array(3).fill(['top', 230, 30]))
})
