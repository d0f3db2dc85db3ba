/*
 * Checks that small print at the foot of a last page is raised and enlarged for new words when the
 * heading is a farewell, and stays as drawn under another heading. Both slides go through
 * `readDesigns`.
 */
import { expect, test } from 'vitest'
import { sheet, words } from '../../../../shared/office/template.fixture'
import { usualPage } from '../../../../shared/slides/elements'
import { design, paint, plain, rels } from '../template.fixture'
import { readDesigns } from './read-designs'

test.each([
  { heading: 'Thank you!', at: [240, 200, 480], size: 18 },
  { heading: 'Owls at night', at: [40, 500, 880], size: 9 },
])('under "$heading", small print is as large as new words need', async ({ heading, at, size }) => {
  // Under thanks of 40 points the line begins at 120 + 72 + 0.2 * 40 = 200 and is 0.45 * 40 = 18
  // points large.
  const shapes = [words(heading, [240, 120, 480, 72], 40), words('Drawn by Olga Owl', [40, 500, 880, 20], 9)]
  const places = [
    { kind: 'title' as const, order: 0, letters: 30, prompt: heading },
    { kind: 'text' as const, order: 1, letters: 130, isSmall: true, points: 9 },
  ]
  const parts = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml: sheet('sld', shapes) }],
    designs: [{ name: 'last', part: 'm/obj', slide: 's1', places }],
  }
  const read = await readDesigns(parts, { names: ['last'], frames: {}, page: usualPage }, paint)
  const { outer, levels } = read.get('last')?.places[1] ?? {}
  expect([outer?.x, outer?.y, outer?.w].map(side => Math.round(side ?? 0))).toEqual(at)
  expect(levels?.[0]?.size).toBeCloseTo(size)
})
