/*
 * Builds a slide of steps, with a disc above the words of each and one disc in red, and follows it
 * through two stages. inFewerParts gets the deck and the template, and answers with both changed
 * to suit what is said; readDesigns then draws the design that the slide now names. What comes
 * back is the fill of the discs from left to right, next to the texts that are left in the deck.
 */
import { expect, test } from 'vitest'
import { fill, placeholder, shape, sheet, words, xfrm } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { inFewerParts } from '../../deck/fewer-parts'
import { design, paint, plain, rels } from '../template.fixture'
import { readDesigns } from './read-designs'

const [usual, red] = ['#AABBCC', '#CC1122']

/** The colours of the discs over four steps, of which the house has picked out one, and what is said in them. */
async function stepsWith(said: string[], part = 2, isLinked = false) {
  const steps = said.flatMap((_, i) => [
    shape(
      `${xfrm([60 + 220 * i, 120, 80, 80])}<a:prstGeom prst="ellipse"/>${fill((i === part ? red : usual).slice(1))}`,
    ),
    words('Owls', [40 + 220 * i, 220, 200, 60]),
  ])
  // The title is drawn at order 0, then a disc and its words for each step: discs have 1, 3, 5, 7
  // and words 2, 4, 6, 8. So the disc of a part is at the order of its words less one, which is
  // what `picked.rows` lists.
  const parts = said.map((_, i) => [2 + 2 * i])
  const places = [0, ...parts.flat()].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [
      {
        part: 's1',
        layout: 'm/obj',
        rels,
        xml: sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Four'), ...steps]),
      },
    ],
    designs: [
      {
        name: 'slide 1',
        part: 'm/obj',
        slide: 's1',
        parts,
        places,
        isLinked,
        picked: { part, rows: [parts.map(([at = 0]) => at - 1)] },
      },
    ],
  }
  const slides = [{ layout: 'design', design: 'slide 1', title: 'Steps', places: said.map(text => ({ text })) }]
  const job = inFewerParts({ deck: { title: '', theme: 'clarity', slides } as unknown as DeckSpec, template })
  const [slide] = job.deck.slides
  if (slide?.layout !== 'design') return undefined
  const name = slide.design ?? ''
  // It has to be the job's own template and the slide's new name: the design passed in above still
  // has its red disc where it was.
  const read = (await readDesigns(job.template, { names: [name], frames: {}, page: usualPage }, paint)).get(name)
  const discs = read?.behind?.flatMap(one => (one.t === 'ellipse' ? (one.fill ?? '') : []))
  return { discs, said: slide.places?.map(place => ('text' in place ? place.text : '')) }
}

test('the step that a slide stresses is the one that stands out, and none where it stresses none or all', async () => {
  // The second step takes over the red from the third, and its asterisks are gone from the text.
  expect(await stepsWith(['Nest', '**Hunt**\nby night', 'Fly', 'Rest'])).toEqual({
    discs: [usual, red, usual, usual],
    said: ['Nest', 'Hunt\nby night', 'Fly', 'Rest'],
  })
  // One stressed word within a step doesn't stress the step.
  expect((await stepsWith(['Nest', 'Hunt', 'Fly **far**', 'Rest']))?.discs).toEqual(Array(4).fill(usual))
  expect((await stepsWith(['**Nest**', '**Hunt**', '**Fly**', '**Rest**']))?.discs).toEqual(Array(4).fill(usual))
  // The goal is always picked out.
  expect((await stepsWith(['Nest', 'Hunt', 'Fly', 'Rest'], 3))?.discs).toEqual([usual, usual, usual, red])
  // The empty fourth step goes along with its disc, which was the red one, and its look still
  // reaches the second.
  expect((await stepsWith(['Nest', '**Hunt**', 'Fly', ''], 3))?.discs).toEqual([usual, red, usual])
  // People have an order, and the last one who is left is no goal.
  expect((await stepsWith(['Nest', 'Hunt', 'Fly', ''], 2, true))?.discs).toEqual([usual, usual, usual])
})
