/*
 * Checks how steps, dates, cards and figures fill and line up on a company's page. Each test sends
 * one slide through `layoutDeck` with a template and with measuring replaced by simple arithmetic,
 * so results do not hang on installed fonts. The elements that come back, without the title, are
 * then found by name and compared by position or size.
 */
import { expect, test, vi } from 'vitest'
import type { SlideSpec } from '../../../../shared/slides/deck'
import { type TextPara, usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'
import { bottomOf, boxOf } from '../pieces/geometry'
import { TextMeasurer } from '../pieces/measurer'
import type { TextStyle } from '../pieces/text'

const body = { x: 40, y: 120, w: 880, h: 360, size: 20 }

/**
 * Both spies must be in place before the layout runs, since it chooses its sizes by measuring, and
 * both are restored after it so that they do not reach other tests.
 */
function drawnOnPage(slide: SlideSpec) {
  const text = vi.spyOn(TextMeasurer.prototype, 'text')
  // A letter is half its size wide, or 0.6 if bold: ten letters of size 20 take 100, or 120 in
  // bold.
  const widthOf = (para: TextPara, { size, bold }: Partial<TextStyle>) =>
    (bold ? 0.6 : 0.5) * (size ?? 0) * runsText(para.runs).length
  const width = vi.spyOn(TextMeasurer.prototype, 'width')
  width.mockImplementation((paras, style) => Math.max(0, ...paras.map(para => widthOf(para, style))))
  // Lines are the width of a paragraph divided by the room, rounded up: 250 in a room of 100 takes
  // three. Breaks between words are not looked at.
  text.mockImplementation((paras, w, style) => {
    const lines = paras.map(para => Math.ceil(widthOf(para, style) / w))
    return { paras, w, ...style, h: style.line * lines.reduce((all, one) => all + one, 0) }
  })
  const theme = pickDeckTheme({})
  const title = { ...body, y: 30, h: 60, size: 30 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, under: [] }
  const options = {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template: { fonts: { head: {}, body: {} }, content },
  }
  const [drawn] = layoutDeck({ title: 'Owls', theme: 'clarity', slides: [slide] }, theme, new Map(), options).slides
  text.mockRestore()
  width.mockRestore()
  return drawn?.els.filter(({ name }) => name !== 'Title') ?? []
}

const steps = ['May', 'June', 'July', 'August'].map(label => ({ label, text: 'The owls look for another nest' }))

test.each([
  ['steps', { layout: 'pipeline' as const, title: 'How', steps }],
  ['dates', { layout: 'timeline' as const, title: 'When', steps }],
])("on a company's page, four %s take most of the room", (_, slide) => {
  // The lowest edge of all that is drawn must lie below y 354, as 0.65 of the body's 360 is 234
  // and the body begins at 120.
  const foot = Math.max(...drawnOnPage(slide).map(one => bottomOf(boxOf(one))))
  expect((foot - body.y) / body.h).toBeGreaterThan(0.65)
})

/**
 * Titles differ in length and texts repeat three, two and one times, so that neighbours wrap to
 * different heights. One object carries the fields of all three layouts tested with it.
 */
const uneven = ['Owl', 'The owls that look for a nest', 'Owls'].map((title, i) => {
  const text = 'They look for another nest. '.repeat(3 - i)
  return { title, label: title, text, value: '7', note: text }
})

test.each([
  [{ layout: 'pipeline' as const, title: 'How', steps: uneven }, ['Label', 'Step']],
  [{ layout: 'cards' as const, title: 'Who', cards: uneven }, ['Card Title', 'Card Text']],
  [{ layout: 'metrics' as const, title: 'Now', metrics: uneven }, ['Value', 'Label', 'Note']],
])('texts of boxes beside each other begin on one line: %o', (slide, names) => {
  const els = drawnOnPage(slide)
  // One y per name means that the texts line up. A name that is not found gives an empty set, and
  // fails as well.
  const linesOf = (name: string) => new Set(els.flatMap(one => (one.t === 'text' && one.name === name ? one.y : [])))
  expect(names.map(name => linesOf(name).size)).toEqual(names.map(() => 1))
})

test('a date that takes one line more in a wider typeface does not run onto the line below it', () => {
  const els = drawnOnPage({ layout: 'timeline', title: 'When', steps })
  const dates = els.flatMap(one => (one.t === 'text' && one.name === 'Label' ? [one] : []))
  const axis = els.find(one => one.t === 'line')
  // Set to the bottom of its box, a date that needs another line grows upwards, away from the
  // axis.
  expect(dates.map(({ valign }) => valign)).toEqual(steps.map(() => 'bottom'))
  // Without a line among the elements the limit is 0, so the test fails rather than passes by
  // chance.
  expect(Math.max(...dates.map(bottomOf))).toBeLessThan(axis?.t === 'line' ? axis.y1 : 0)
})

test('what large figures count is written in words that are read as easily as others', () => {
  const metrics = ['48', '11', '0', '1.9 m'].map(value => ({ value, label: 'owls', note: 'in all woods' }))
  const els = drawnOnPage({ layout: 'metrics', title: 'Now', metrics })
  const sizes = ['Label', 'Note'].map(
    name => els.flatMap(one => (one.t === 'text' && one.name === name ? one.size : []))[0],
  )
  // Makes sure that both texts were found before their sizes are compared.
  expect(sizes).toEqual([expect.any(Number), expect.any(Number)])
  expect([(sizes[0] ?? 0) >= 18, (sizes[1] ?? 0) >= 14]).toEqual([true, true])
})

// In bold at size 20 the long label takes 180 by the measure above, while "May" takes 36. If each
// label were fitted alone, only the long one would shrink.
test('all steps have headings of one size, also where the bold letters of one need more room than there is', () => {
  const named = steps.map((step, i) => ({ ...step, label: i === 1 ? 'Reconsideration' : step.label }))
  const els = drawnOnPage({ layout: 'pipeline', title: 'How', steps: named })
  const sizes = els.flatMap(one => (one.t === 'text' && one.name === 'Label' ? one.size : []))
  expect(sizes).toEqual(steps.map(() => sizes[0]))
})
