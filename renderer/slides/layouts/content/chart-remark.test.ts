/*
 * Checks where the remark beside a chart stands, how it looks and how large its words are. Three
 * tests lay out whole decks in made-up templates, with changes to the chart look of the theme in
 * two of them; the last one calls the fitting of lines directly with a measurer that only does
 * sums.
 */
import { expect, test, vi } from 'vitest'
import { placeholder } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { type TextPara, usualPage } from '../../../../shared/slides/elements'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, near, plain } from '../../template/template.fixture'
import type { LayoutContext } from '../context'
import { layoutDeck } from '../layout-deck'
import type { TextStyle } from '../pieces/text'
import { inFewLines } from './chart-remark'

test('beside a title in a column of its own, a chart has all the room, and what it says stands below that title', async () => {
  // The title's column ends at 270 and has a text place of its own below it, at 240. The large
  // place at 380 is the one for the chart.
  const column = [placeholder('title', [40, 40, 230, 80]), placeholder('body', [40, 240, 230, 200])]
  const chart = { type: 'bar' as const, labels: ['May', 'June'], series: [{ name: 'Owls', values: [3, 5] }] }
  const deck: DeckSpec = {
    title: 'Owls',
    theme: 'clarity',
    slides: [{ layout: 'chart', title: 'More owls', chart, takeaway: 'They are back' }],
  }
  const frames = await framesOf(design('m', { obj: [...column, placeholder('body', [380, 90, 540, 380])] }))
  const template = inThemeOf(deck, frames)
  const { theme } = template.content
  if (!theme) throw new Error('no theme')
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const { slides } = layoutDeck(deck, theme, new Map(), options)
  const drawn = slides[0]?.els.filter(({ t, name }) => t === 'chart' || name === 'Takeaway')
  // The order counts here: the chart is drawn before its remark.
  expect(drawn).toMatchObject([near({ x: 380, w: 540 }), near({ x: 40, y: 240, w: 230 })])
})

test('the small pale words that a house has under a large figure are none for a remark without one', async () => {
  const chart = {
    type: 'line' as const,
    labels: ['May', 'June'],
    series: ['Owls', 'Bats'].map(name => ({ name, values: [3, 5] })),
  }
  // There is no number in it, so nothing could serve as the large figure.
  const takeaway = 'They are back in all of the woods, as we hoped'
  const deck: DeckSpec = {
    title: 'Owls',
    theme: 'clarity',
    slides: [{ layout: 'chart', title: 'More', chart, takeaway }],
  }
  const template = inThemeOf(deck, await framesOf(design('m', plain)))
  const { theme } = template.content
  if (!theme) throw new Error('no theme')
  const look = { font: 'body', color: '#707070', size: 12, bold: false } as const
  // The grey words of size 12 belong below a figure of 48. Taken alone, they would be too faint to
  // carry the message, so the usual text colour is expected.
  const own = { ...theme, chart: { remark: { figure: { ...look, size: 48 }, words: look, width: 0.3 } } }
  const frames = { ...template, content: { ...template.content, theme: own } }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: frames }
  const { slides } = layoutDeck(deck, own, new Map(), options)
  expect(slides[0]?.els.find(({ name }) => name === 'Takeaway')).toMatchObject({ color: theme.text })
})

test("a house's tall box beside a chart is as high as that only with words that fill it, which begin at its top", async () => {
  // Here, a text is as high as it is long.
  const measured = vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    // A height that grows with the number of characters makes the expected height of a box a plain
    // sum.
    return new DOMRect(0, 0, 100, this.textContent?.length)
  })
  const chart = { type: 'bar' as const, labels: ['May', 'June'], series: [{ name: 'Owls', values: [3, 5] }] }
  const deck: DeckSpec = {
    title: 'Owls',
    theme: 'clarity',
    slides: [1, 20].map(times => ({
      layout: 'chart',
      title: 'More',
      chart,
      takeaway: '**9 owls** are back. '.repeat(times),
    })),
  }
  const template = inThemeOf(deck, await framesOf(design('m', plain)))
  const { theme } = template.content
  if (!theme) throw new Error('no theme')
  const words = { font: 'body', color: '#000000', size: 16, bold: false } as const
  // The inset of 16 above and below the words is where the 32 in the expected height comes from.
  const box = { plate: { w: 200, h: 300 }, fill: '#FFEEDD', inset: { x: 16, y: 16 }, isFromTop: true }
  const own = { ...theme, chart: { remark: { box, words, isTall: true, width: 0.3 } } }
  const frames = { ...template, content: { ...template.content, theme: own } }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: frames }
  const { slides } = layoutDeck(deck, own, new Map(), options)
  // A pair for each slide: the height of the chart, then that of the box, or 0 for what was not
  // drawn.
  const heights = slides.map(({ els }) => {
    const drawn = els.find(({ t }) => t === 'chart')
    const board = els.find(one => one.t === 'rect' && one.fill === box.fill)
    return [drawn, board].map(one => (one && 'h' in one ? one.h : 0))
  })
  const [[, snug] = [], [whole, tall] = []] = heights
  // The 16 characters of the short remark, without its asterisks, make a box of 48. The long one
  // fills its box, which then ends up as high as the chart.
  expect([snug, tall]).toEqual(['9 owls are back.'.length + 32, whole])
  const [board, said] = [box.fill, 'Takeaway'].map(look =>
    slides[1]?.els.find(one => one.name === look || (one.t === 'rect' && one.fill === look)),
  )
  // The words begin right at the upper inset, not in the middle of the box.
  expect(said).toMatchObject({ y: (board && 'y' in board ? board.y : 0) + 16 })
  // No line ends in the midst of a figure that counts.
  expect(JSON.stringify(said)).toContain('9\u00a0owls')
  // The spy sits on the prototype of all elements and would go on giving these heights to later
  // tests.
  measured.mockRestore()
})

// At 28, 33 × 28 / 222 is 4.2, so five lines; at 26.5 it is 3.9, so four. With 34.5, four lines
// need a size below 25.8, but no more than 6% may be given up, which ends at 26.3.
test.each([
  ['a little smaller where that saves a line', 33, 26.5],
  ['as large as usual where it would have to be clearly smaller', 34.5, 28],
])('beside a chart, a remark is %s', (_, long, size) => {
  const text = (paras: TextPara[], w: number, style: TextStyle) => {
    return { ...style, paras, w, h: style.line * Math.ceil((long * style.size) / w) }
  }
  // Words have no width here, so none is too long for its line and only the count of lines
  // decides.
  const context = { m: { text, width: () => 0 } } as unknown as LayoutContext
  const paras = [{ runs: [{ text: 'They are back' }] }]
  expect(inFewLines(context, paras, { w: 222, h: 400 }, { from: 28, to: 12 }).size).toBe(size)
})
