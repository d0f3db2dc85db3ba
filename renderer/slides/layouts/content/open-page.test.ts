/*
 * Lays out whole decks and checks the elements that come out, mostly on a page taken from a
 * company's template. Where sizes or line breaks matter, the text measurer is replaced by simple
 * arithmetic on the number of letters, so results don't depend on fonts. Each such test restores
 * the measurer before it compares, since a failed expectation would otherwise leave the
 * replacement to later tests.
 */
import { expect, test, vi } from 'vitest'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'
import { TextMeasurer } from '../pieces/measurer'

const deck: DeckSpec = {
  title: 'Owls',
  theme: 'clarity',
  slides: [
    { layout: 'cards', title: 'Why', cards: [{ title: 'Night', text: 'They hunt' }, { title: 'Day' }], kicker: 'Hush' },
    { layout: 'metrics', title: 'Now', metrics: [{ value: '9', label: 'owls' }] },
    { layout: 'pipeline', title: 'How', steps: [{ label: 'Look' }, { label: 'Swoop' }] },
    {
      layout: 'pipeline',
      title: 'Who',
      steps: ['Look', 'Turn', 'Swoop', 'Grab', 'Eat'].map(label => ({ label })),
    },
  ],
}

test("on a company's page, only steps that would be small beside each other have boxes", async () => {
  const template = inThemeOf(deck, await framesOf(design('m', plain)))
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const { slides, notes } = layoutDeck(deck, template.content.theme ?? pickDeckTheme(deck), new Map(), options)
  // Rectangles up to 4 wide and those marked `tpl` don't count as boxes.
  const boxes = slides.map(({ els }) => els.filter(one => one.t === 'rect' && !one.tpl && one.w > 4).length)
  // Cards, metrics and two steps stand on the bare page; five steps get a box each. The empty list
  // means that the layout had nothing to note.
  expect([boxes, notes]).toEqual([[0, 0, 0, 5], []])
})

test('a long figure has a wider column than the short ones beside it, and all are clearly larger than the title', async () => {
  const width = vi.spyOn(TextMeasurer.prototype, 'width')
  // Every letter is 0.6 of the size wide: at 40, '9' takes 24 and '$12,450,000' takes 264. Only
  // the longest paragraph counts.
  width.mockImplementation((paras, { size }) => 0.6 * size * Math.max(...paras.map(one => runsText(one.runs).length)))
  const metrics = ['9', '$12,450,000', '99.6%'].map(value => ({ value, label: 'owls' }))
  const own: DeckSpec = { ...deck, slides: [{ layout: 'metrics', title: 'Now', metrics }] }
  const template = inThemeOf(own, await framesOf(design('m', plain)))
  const theme = template.content.theme ?? pickDeckTheme(own)
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const els = layoutDeck(own, theme, new Map(), options).slides[0]?.els.flatMap(one => (one.t === 'text' ? one : []))
  width.mockRestore()
  const values = els?.filter(({ name }) => name === 'Value') ?? []
  // Missing values count as 0, so the comparison of widths fails instead of passing on nothing.
  const [{ w: short = 0 } = {}, { w: long = 0, x: start = 0 } = {}, { x: next = 0 } = {}] = values
  expect([long > 1.5 * short, start + long <= next]).toEqual([true, true])
  expect(values[0]?.size).toBeGreaterThan(1.2 * (els?.find(({ name }) => name === 'Title')?.size ?? 99))
})

test('where one heading is a little too long for its column, all are smaller, rather than one broken', async () => {
  const text = vi.spyOn(TextMeasurer.prototype, 'text')
  // Height is the number of lines that the longest paragraph needs at 0.6 of the size per letter,
  // so a heading breaks as soon as it is wider than its column.
  text.mockImplementation((paras, w, style) => {
    const letters = Math.max(0, ...paras.map(({ runs }) => runsText(runs).length))
    return { paras, w, ...style, h: style.line * Math.ceil((0.6 * style.size * letters) / w) }
  })
  const sizesOf = async (...titles: string[]) => {
    const cards = titles.map(title => ({ title, text: 'May' }))
    const own: DeckSpec = { ...deck, slides: [{ layout: 'cards', title: 'Next', cards }] }
    const template = inThemeOf(own, await framesOf(design('m', plain)))
    const theme = template.content.theme ?? pickDeckTheme(own)
    const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
    const [slide] = layoutDeck(own, theme, new Map(), options).slides
    return slide?.els.flatMap(one =>
      one.t === 'text' && one.name === 'Card Title' ? [[one.size, one.h / one.line]] : [],
    )
  }
  // The 18 letters of 'First owl returned' take 280.8 at 26, 270 at 25 and 264.6 at 24.5, the
  // first size at which they fit the column in steps of 0.5.
  const sizes = [await sizesOf('Owls', 'Nests', 'Mice'), await sizesOf('Owls', 'First owl returned', 'Mice')]
  text.mockRestore()
  // Each pair is a heading's size and its number of lines. Headings start two above their text,
  // here 26 over 24, and may shrink as far as the text's own size before a break is accepted.
  expect(sizes).toEqual([Array(3).fill([26, 1]), Array(3).fill([24.5, 1])])
})

test('the notes under large figures begin at one height, also where one label has two lines', () => {
  const text = vi.spyOn(TextMeasurer.prototype, 'text')
  text.mockImplementation((paras, w, style) => {
    const letters = Math.max(0, ...paras.map(({ runs }) => runsText(runs).length))
    return { paras, w, ...style, h: style.line * Math.ceil((0.6 * style.size * letters) / w) }
  })
  // Only the second label is long enough to need more lines than its neighbours, which would push
  // its note down if each card were stacked by itself.
  const labels = ['owls', 'owls that came back to their old nests in May', 'nests']
  const metrics = labels.map(label => ({ value: '9', label, note: 'in 2025' }))
  const own: DeckSpec = { ...deck, slides: [{ layout: 'metrics', title: 'Now', metrics }] }
  const options = { page: usualPage, drawings: new Map(), html: new Map() }
  const [slide] = layoutDeck(own, pickDeckTheme(own), new Map(), options).slides
  text.mockRestore()
  const notes = slide?.els.flatMap(one => (one.t === 'text' && one.name === 'Note' ? one.y : []))
  // One distinct height means that the notes are level; the count makes sure that all three were
  // drawn.
  expect([notes?.length, new Set(notes).size]).toEqual([3, 1])
})
