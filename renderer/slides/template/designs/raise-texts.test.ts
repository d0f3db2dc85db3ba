/*
 * Checks, through readDesigns, how the last text of a part takes the height of a middle line that
 * no part fills. Two designs over the same slide differ only in `isFixed`, so the second shows
 * when nothing may move.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet, words } from '../../../../shared/office/template.fixture'
import { usualPage } from '../../../../shared/slides/elements'
import { readTemplateFrames } from '../frames'
import { design, paint, plain, rels } from '../template.fixture'
import { readDesigns } from './read-designs'

test('where none of the parts has its middle line, the texts stand in its place, but above the line of a history', async () => {
  const dates = [0, 1].flatMap(i => [
    words('May', [40 + 300 * i, 120, 280, 40]),
    words('Barn', [40 + 300 * i, 180, 280, 40]),
    words('A walk', [40 + 300 * i, 240, 280, 60]),
  ])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'When'), ...dates])
  const parts = [
    [1, 3],
    [4, 6],
  ]
  // Leaf 0 is the title, 1 to 3 are the first column and 4 to 6 the second; 2 and 5 are the empty
  // middle lines.
  const places = [0, ...parts.flat()].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const own = { part: 'm/obj', slide: 's1', parts, places, gone: [2, 5], unused: [2, 5] }
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [
      { ...own, name: 'dates' },
      { ...own, name: 'history', isFixed: true },
    ],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = await readDesigns(template, { names: ['dates', 'history'], frames, page: usualPage }, paint)
  const tops = [...read.values()].map(({ places }) => places.slice(1).map(({ outer }) => Math.round(outer.y)))
  // The walk stands 240 - 180 = 60 below the line, more than half of its height of 40, so it goes
  // up to 180.
  expect(tops).toEqual([
    [120, 180, 120, 180],
    [120, 240, 120, 240],
  ])
})
