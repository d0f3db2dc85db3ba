/*
 * Lays out a one-slide deck on a design with two headed columns and counts the elements named
 * "Heading", which appear when the columns become boxes. The design is built as template XML, read
 * by `readDesigns` and passed to `layoutDeck`, so the whole path from template to slide is
 * covered. Variants of the template then show what keeps the columns in their places.
 */
import { expect, test } from 'vitest'
import { block, fill, placeholder, shape, sheet, xfrm } from '../../../../shared/office/template.fixture'
import type { ColumnContent } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { readDesigns } from '../../template/designs/read-designs'
import { design, paint } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

/**
 * The order is heading, list, heading, list, which `places` in the deck must follow. Without the
 * `g` flag only the first match is replaced, so each heading gets one list style, whether or not
 * it had an empty one.
 */
const columnsUnder = (head: string) =>
  [40, 500].flatMap(x => [
    placeholder('body', [x, 100, 420, 30]).replace(
      /<a:lstStyle\/>|(?=<a:p>|<a:p\/>)/,
      `<a:lstStyle>${head}</a:lstStyle>`,
    ),
    placeholder('body', [x, 132, 420, 350]),
  ])

// Words have no size in this DOM, so all of them are few.
test('columns with few words stand as boxes with their headings, and those without headings stay in their places', async () => {
  const parts = (drawn: string[] = [], head = '') => ({
    ...design('m', { obj: [] }),
    layouts: [{ part: 'two', rels: {}, xml: sheet('sldLayout', [...drawn, ...columnsUnder(head)]) }],
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [],
    media: {},
    designs: [
      { name: 'Two', part: 'two', places: [0, 1, 2, 3].map(order => ({ kind: 'text' as const, order, letters: 99 })) },
    ],
  })
  const read = (drawn?: string[], head?: string) =>
    readDesigns(parts(drawn, head), { names: ['Two'], frames: {}, page: usualPage }, paint)
  // At y 131 the line runs between the heading, which ends at 130, and the list, which begins at
  // 132, so it lies within the room of the columns.
  const rule = shape(`${xfrm([40, 131, 420, 0])}<a:prstGeom prst="line"/><a:ln>${fill('112233')}</a:ln>`)
  const [plain, barred, ruled] = [await read(), await read([block([40, 100, 420, 30])]), await read([rule])]
  const [head, points] = [{ text: 'Risk' }, { bullets: ['Staff leave', 'Prices rise'] }]
  const namesWith = (first: { text: string }, under: ColumnContent = points, filled = plain) => {
    const places = [first, under, head, under]
    const deck = {
      title: 'Talk',
      theme: 'clarity' as const,
      slides: [{ layout: 'design' as const, design: 'Two', places }],
    }
    const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
    const { slides, warnings } = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
    return [slides[0]?.els.filter(({ name }) => name === 'Heading').length, warnings.length]
  }
  // Plain text under a heading works as bullets do. An empty first heading leaves its list without
  // one, so no boxes are made and one warning comes.
  expect([namesWith(head), namesWith(head, { text: 'Staff leave' }), namesWith({ text: '' })]).toEqual([
    [2, 0],
    [2, 0],
    [0, 1],
  ])
  // The template has its own bars for the headings, or lines under them, or a colour.
  const colored = await read([], `<a:lvl1pPr><a:defRPr>${fill('B06030')}</a:defRPr></a:lvl1pPr>`)
  expect([barred, ruled, colored].map(own => namesWith(head, points, own)[0])).toEqual([0, 0, 0])
})
