/*
 * Checks how section slides take up the numbering and the lists of parts that a template has. Each
 * case builds a template from fixture shapes, lays a small deck over it with layoutDeck, and reads
 * words, colours or the chosen page back from the placed slides.
 */
import { expect, test, vi } from 'vitest'
import { block, fill, placeholder, words } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { type LaidSlide, usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '..'
import { TextMeasurer } from '../pieces/measurer'

/**
 * The rectangle and its fill go in right before the shape properties close, so the placeholder
 * needs that closing tag.
 */
const filled = (color: string, place: string) =>
  place.replace('</p:spPr>', `<a:prstGeom prst="rect"/>${fill(color)}</p:spPr>`)
const title = placeholder('title', [240, 200, 600, 80])
/**
 * Sizes are in hundredths of a point here, so 9000 means 90 points.
 */
const large = (place: string) =>
  place.replace('<a:p>', '<a:lstStyle><a:lvl1pPr><a:defRPr sz="9000"/></a:lvl1pPr></a:lstStyle><a:p>')

async function lay(layouts: Record<string, string[]>, old: string[], slides: DeckSpec['slides']) {
  // Set on the prototype, because layoutDeck makes its own measurer. With a fixed 40 for any text,
  // the results don't hang on fonts.
  vi.spyOn(TextMeasurer.prototype, 'width').mockReturnValue(40)
  const page = { shapes: [placeholder('title', undefined, 'Voles'), placeholder('body', undefined, 'Many')] }
  // The one old slide that uses the section layout. Shapes passed as `old` stand on this slide and
  // not in the layout, which lets a case type its number by hand.
  const opener = { layout: 'm/secHead', shapes: [placeholder('title', undefined, 'Mice'), ...old] }
  const frames = await framesOf(design('m', { ...plain, ...layouts }), [page, opener, page, page])
  const deck: DeckSpec = { title: 'Owls', theme: 'clarity', slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  return layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
}

/**
 * Without names it gives the words of all text elements; with names, only of those.
 */
const textsIn = (slide: LaidSlide | undefined, ...names: string[]) =>
  slide?.els.flatMap(one =>
    one.t === 'text' && (names.length === 0 || names.includes(one.name ?? ''))
      ? one.paras.map(({ runs }) => runsText(runs))
      : [],
  )

// In each row: the case, the shapes of the section layout, those typed on the old slide, the
// numbers expected, and the fills expected.
test.each([
  ['on its slides', [title], [words('1', [60, 180, 140, 140], 120)], ['1', '2'], []],
  [
    'in its layout, on fields of their own',
    [filled('CCDD22', placeholder('body', [240, 160, 120, 40], 'PART 1')), filled('AA0001', title)],
    [],
    ['PART 1', 'PART 2'],
    ['#AA0001', '#CCDD22'],
  ],
  ['in large Roman numerals', [large(placeholder('body', [240, 60, 400, 130], 'I')), title], [], ['I', 'II'], []],
])('sections are counted as the company does %s', async (_, layout, typed, numbers, fills) => {
  const slides = await lay({ secHead: layout }, typed, [
    { layout: 'section', title: 'Barns' },
    { layout: 'section', title: 'Woods', number: '02' },
  ])
  // The second section brings its own "02", yet the house's form wins: 2, PART 2 or II.
  expect(slides.flatMap(slide => textsIn(slide, 'Number'))).toEqual(numbers)
  const drawn = slides[0]?.els.flatMap(one => (one.t === 'rect' && one.fill) || []) ?? []
  // White rectangles are left out, so only the coloured fields are compared.
  expect(drawn.filter(color => color !== '#FFFFFF')).toEqual(fills)
})

test('where a house draws the parts of its talks beside the title of each, the new ones stand there, however many', async () => {
  // Five rows for a talk of three items: the two left over must not show, and as the texts are
  // read without names, a stray "Part" or digit would fail the comparison.
  const rows = [1, 2, 3, 4, 5].map(i => [
    words(`${i}`, [340, 80 * i - 20, 40, 50]),
    placeholder('body', [400, 80 * i - 20, 440, 50], 'Part'),
  ])
  const beside = [block([0, 0, 300, 540]), placeholder('title', [40, 100, 220, 100]), ...rows.flat()]
  const items = ['Barns', 'Woods: where they sleep', 'Towers']
  const [contents, woods, alone] = await lay(
    { secHead: beside },
    [],
    [
      { layout: 'agenda', title: 'Today', items },
      { layout: 'section', title: 'Woods', number: '2' },
      { layout: 'section', title: 'Towers' },
    ],
  )
  // The template counts 1, 2, 3, but the new numbers are expected with a leading zero.
  const all = items.flatMap((item, i) => [`0${i + 1}`, item])
  expect([contents, woods, alone].map(slide => textsIn(slide))).toEqual([
    ['Today', ...all],
    ['Woods', ...all],
    ['Towers', ...all],
  ])
  // Only the part that is opening is bold. It has to be found although the slide says just "Woods"
  // and the item goes on after a colon.
  const stressed = woods?.els.flatMap(one => (one.t === 'text' && one.name === 'Item' && one.bold ? one.paras : []))
  expect(stressed?.map(({ runs }) => runsText(runs))).toEqual([items[1]])

  // The numbers of pages in a list of contents are none of a section.
  const list = [
    placeholder('title'),
    placeholder('body', [200, 150, 500, 300]),
    placeholder('body', [700, 150, 60, 300], '3'),
  ]
  // Both layouts are on offer, and the "3" beside the list could pass for a section number; the
  // slide must still land on the section layout.
  const [first] = await lay({ toc: list, secHead: [title] }, [], [{ layout: 'section', title: 'Barns' }])
  expect(first?.part).toBe('m/secHead')
})
