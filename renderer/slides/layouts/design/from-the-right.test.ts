/*
 * Lays out the same three figures twice on a design of three equal text places in one row, once
 * under an English title and once under an Arabic one, and compares what stands there from left to
 * right. Both decks share one filled design, so only the title differs between the two
 * expectations.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../shared/office/template.fixture'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { readDesigns } from '../../template/designs/read-designs'
import { design, paint } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

test('the first of three figures is the right one in an Arabic deck, also on a template in English', async () => {
  const figures = [40, 340, 640].map(x => placeholder('body', [x, 100, 260, 80]))
  const places = figures.map((_, order) => ({ kind: 'text' as const, order, letters: 99 }))
  const parts = {
    ...design('m', { obj: [] }),
    layouts: [{ part: 'three', rels: {}, xml: sheet('sldLayout', figures) }],
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [],
    media: {},
    designs: [{ name: 'Three', part: 'three', places }],
  }
  const filled = await readDesigns(parts, { names: ['Three'], frames: {}, page: usualPage }, paint)
  const orderIn = (title: string) => {
    const said = ['38', '34', '920'].map(text => ({ text }))
    const slides = [{ layout: 'design' as const, design: 'Three', title, places: said }]
    const deck = { title, theme: 'clarity' as const, slides }
    const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
    const [slide] = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
    const texts = slide?.els.flatMap(element => (element.t === 'text' ? element : [])) ?? []
    // Sorting by x makes the result independent of the order in which the elements are made.
    return texts
      .toSorted((one, other) => one.x - other.x)
      .map(({ paras: [first] }) => [first?.runs[0]?.text, first?.inherited?.align])
  }
  expect(orderIn('Coffee')).toEqual([
    ['38', 'l'],
    ['34', 'l'],
    ['920', 'l'],
  ])
  // The first figure, 38, now stands in the place with the largest x, and the alignment that the
  // text inherits changes sides with it.
  expect(orderIn('قهوة')).toEqual([
    ['920', 'r'],
    ['34', 'r'],
    ['38', 'r'],
  ])
})
