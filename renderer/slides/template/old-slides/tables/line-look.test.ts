/*
 * Lays out small decks in a house style read from example slides, and checks where a slide's
 * subtitle goes. One test has a coloured bar under the titles, which pushes content down; the
 * other has a line of capitals above them, which moves nothing. Both build frames from the
 * examples first, then lay out the same slide with and without a subtitle and compare the
 * elements.
 */
import { expect, test } from 'vitest'
import { type At, fill, placeholder, shape, textBody, xfrm } from '../../../../../shared/office/template.fixture'
import type { DeckSpec, SlideOf, SlideSpec } from '../../../../../shared/slides/deck'
import { type SlideElement, usualPage } from '../../../../../shared/slides/elements'
import { runsText } from '../../../../../shared/slides/paragraphs'
import type { DeckDesigns } from '../../../../../shared/slides/template-designs'
import { pickDeckTheme } from '../../../../../shared/slides/themes'
import { inThemeOf } from '../../../deck/template-theme'
import { layoutDeck } from '../../../layouts'
import { readDesigns } from '../../designs/read-designs'
import { design, framesOf, near, paint } from '../../template.fixture'

/**
 * A heading box of 30 above a tall content box of 340, so that the room made for a line can be
 * seen in both.
 */
const twoPlaces = [
  placeholder('title'),
  placeholder('body', [40, 100, 880, 30]),
  placeholder('body', [40, 140, 880, 340]),
]

test("a slide's subtitle stands in the bar that the house's slides have under their titles, and its content below that", async () => {
  const bar: At = [40, 90, 880, 36]
  // Four slides differ in their words but share the bar, its colour and the letter size, so the
  // look they have in common can be told from what they say.
  const slides = ['Owls', 'Bats', 'Cats', 'Moles'].map(text => ({
    shapes: [
      placeholder('title', undefined, text),
      shape(`${xfrm(bar)}<a:prstGeom prst="rect"/>${fill('FFC400')}`, textBody(`${text} hunt at night`, 16)),
    ],
    layout: 'm/titleOnly',
  }))
  // Boxes in these tests are in points, the line's place is in EMU: 12700 to a point, so 40
  // becomes 508000.
  const [x, y, w, h] = bar.map(points => points * 12700) as At
  const parts = Object.assign(design('m', { titleOnly: [placeholder('title')] }), { line: { x, y, w, h } })
  const frames = await framesOf(parts, slides)
  const draw = (slide: SlideSpec, designs?: DeckDesigns) => {
    // A title slide comes first, so the slide under test is the second: `slides[1]` here, and
    // "slide 2" in the warning.
    const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides: [{ layout: 'title', title: 'Owls' }, slide] }
    const template = inThemeOf(deck, frames)
    const options = { page: usualPage, drawings: new Map(), html: new Map(), template, designs }
    const { slides, warnings } = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
    return { els: slides[1]?.els ?? [], warnings }
  }
  const drawn = (subtitle?: string) => {
    const { els, warnings } = draw({ layout: 'table', title: 'Now', subtitle, rows: [['Owl', 'by day']] })
    // A slide that leaves the bar empty is warned about and asked for a subtitle; one that fills
    // it gives no warning.
    expect(warnings).toEqual(subtitle ? [] : [expect.stringMatching(/^slide 2: .* give subtitle$/)])
    return { els, top: els.flatMap(one => (one.t === 'table' ? one.y : []))[0] ?? 0 }
  }
  const [bare, lined] = [drawn(), drawn('Most of them sleep by day')]
  // Without words for it, the bar itself is not drawn either.
  expect(JSON.stringify(bare.els)).not.toContain('FFC400')
  expect(lined.els).toContainEqual(
    expect.objectContaining({ t: 'rect', fill: '#FFC400', ...near({ x: 40, y: 90, w: 880 }) }),
  )
  expect(lined.els).toContainEqual(expect.objectContaining({ t: 'text', name: 'Message', size: 16 }))
  // Only the look is taken from the examples, never their sentences.
  expect(JSON.stringify(lined.els)).not.toContain('hunt at night')
  // The bar reaches from 90 to 90 + 36 = 126. Without it the table may start higher than that;
  // with it, the table has to start clear of its lower edge.
  expect(bare.top).toBeLessThan(126)
  expect(lined.top).toBeGreaterThan(130)

  // What sums the slide up anyway stands there as well, but no source of figures.
  const rows = [['Owl', 'by day']]
  // Gives the plain words of the line alone, so an empty list means that it was not filled. Bold
  // marks are gone by then, as `runsText` joins the runs.
  const saying = (words: Pick<SlideOf<'table'>, 'kicker' | 'caption'>) =>
    draw({ layout: 'table', title: 'Now', rows, ...words }).els.flatMap(one =>
      one.t === 'text' && one.name === 'Message' ? one.paras.map(({ runs }) => runsText(runs)) : [],
    )
  expect(saying({ kicker: 'Mice **sleep**' })).toEqual(['Mice sleep'])
  expect(saying({ caption: 'Mice sleep' })).toEqual(['Mice sleep'])
  expect(saying({ caption: 'Source: Owls Ltd' })).toEqual([])

  // In a design that knows nothing of the line, all that stands below the title makes room for it.
  const wanted = { names: ['Two'], frames, page: usualPage }
  // Unlike `parts` above, this sheet gets no `line`; the bar comes from `frames` alone.
  const sheet = design('m', { titleOnly: [placeholder('title')], two: twoPlaces })
  const places = (['title', 'text', 'content'] as const).map((kind, order) => ({ kind, order, letters: 50 }))
  const named = { ...sheet, others: [], slides: [], size: { cx: 12192000, cy: 6858000 }, media: {} }
  const filled = await readDesigns({ ...named, designs: [{ name: 'Two', part: 'm/two', places }] }, wanted, paint)
  const onDesign = (subtitle?: string) =>
    draw(
      { layout: 'design', design: 'Two', title: 'Now', subtitle, places: [{ text: 'Owls' }, { text: 'Mice' }] },
      { filled },
    ).els
  // Pairs of top and height for the texts that have `fills`, in drawing order: title, heading,
  // content.
  const boxes = (els: SlideElement[]) => els.flatMap(one => (one.t === 'text' && one.fills ? [[one.y, one.h]] : []))
  expect(onDesign('By day')).toContainEqual(expect.objectContaining({ t: 'rect', fill: '#FFC400' }))
  const [[title, head, body], [sameTitle, lowHead, lowBody]] = [boxes(onDesign()), boxes(onDesign('By day'))]
  expect(sameTitle).toEqual(title)
  const down = (lowHead?.[0] ?? 0) - (head?.[0] ?? 0)
  expect(down).toBeGreaterThan(30)
  // The heading moves but keeps its height, while the content pays for the move with its own:
  // after a shift of 36, a content box of 340 would be 304 high.
  expect([lowHead?.[1], lowBody?.[1]]).toEqual([head?.[1], expect.closeTo((body?.[1] ?? 0) - down)])
})

test('a subtitle names the subject over the title where the house has that, and takes no room from the content', async () => {
  // Ends at 10 + 16 = 26, above the title's top at 30, so the line has room of its own.
  const over: At = [40, 10, 300, 16]
  // Upper case matters: `looseLook` takes `caps` from the letters where the words' box doesn't
  // state it, and `caps: true` is expected below.
  const slides = ['Food', 'Sleep', 'Nests', 'Eggs'].map(text => ({
    shapes: [placeholder('title', undefined, `${text} of owls`), shape(xfrm(over), textBody(text.toUpperCase(), 12))],
    layout: 'm/titleOnly',
  }))
  const [x, y, w, h] = over.map(points => points * 12700) as At
  const sheet = design('m', { titleOnly: [placeholder('title', [40, 30, 880, 50])] })
  const frames = await framesOf(Object.assign(sheet, { lineOver: { x, y, w, h } }), slides)
  const elementsWith = (subtitle?: string) => {
    // The kicker is there on purpose: under a title it would fill the line, but over one only the
    // subtitle may.
    const table: SlideSpec = {
      layout: 'table',
      title: 'Now',
      subtitle,
      kicker: 'Mice sleep',
      rows: [['Owl', 'by day']],
    }
    const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides: [{ layout: 'title', title: 'Owls' }, table] }
    const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
    return layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides[1]?.els ?? []
  }
  const [bare, named] = [elementsWith(), elementsWith('Prey')]
  const lineIn = (els: SlideElement[]) => els.find(({ name }) => name === 'Message')
  expect([lineIn(bare), lineIn(named)]).toEqual([
    undefined,
    expect.objectContaining({ ...near({ x: 40, y: 10 }), size: 12, caps: true }),
  ])
  // With the line taken out, everything else has to be equal in place, size and order, which shows
  // that nothing moved for it.
  expect(named.filter(one => one !== lineIn(named))).toEqual(bare)
})
