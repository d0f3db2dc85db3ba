/*
 * Checks that layoutDeck keeps titles and points steady from slide to slide: their size, their
 * height on the page and the gaps between points. A test builds designs in memory, passes them in
 * under the names that its slides refer to, and reads the finished elements. The first text
 * element of a slide is taken as its title. One content frame with a title of size 28 serves all
 * the tests, and the designs depart from it in place, size, colour or background.
 */
import { expect, test } from 'vitest'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import { usualPage } from '../../../shared/slides/elements'
import type { DesignFrame, PlaceLook } from '../../../shared/slides/template-designs'
import type { FrameBox, TemplateFrame } from '../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { layoutDeck } from './layout-deck'

const box: FrameBox = { x: 60, y: 30, w: 840, h: 60, size: 28, color: '#102030', anchor: 'top' }
const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title: box, under: [] }

/** A design with a title and a place for points. */
function design(title: Partial<FrameBox>): DesignFrame {
  const place = (kind: PlaceLook['kind'], at: FrameBox): PlaceLook => {
    // The place for points names no size and gets 18, while a title brings its own from `box`.
    const { size = 18, color } = at
    // There is no space before or after a paragraph and no mark, so a test that needs marks has to
    // add them.
    const level = { size, color, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }
    return { kind, name: kind, mark: { type: kind }, box: at, outer: at, levels: [level], sample: '' }
  }
  const points = { x: 60, y: 120, w: 840, h: 360 }
  // What a test passes overrides the usual box: design({ y: 36 }) is the usual title, 6 lower.
  return { frame: content, places: [place('title', { ...box, ...title }), place('content', points)] }
}

test('titles in nearly the same place have one size and one height, whatever layout or design they are in, and others keep theirs', () => {
  const slide = (design: string): SlideSpec => ({ layout: 'design', design, title: design, places: [{ text: 'x' }] })
  const points: SlideSpec = { layout: 'bullets', title: 'Points', bullets: ['One'] }
  const slides = [
    slide('opening'),
    points,
    points,
    slide('larger'),
    slide('elsewhere'),
    slide('light'),
    slide('huge'),
    slide('yellow'),
  ]
  const yellow = design({ size: 40 })
  // "larger" is 8 lower than the usual title and of size 40, which is near enough to be brought
  // down to 28. The others are set apart by their place, white letters, a size of 80 or a yellow
  // page behind them, and keep their size.
  const filled = new Map<string, DesignFrame>([
    ['opening', design({ y: 300, size: 60 })],
    ['larger', design({ y: 38, size: 40 })],
    ['elsewhere', design({ y: 200, size: 40 })],
    ['light', design({ size: 40, color: '#FFFFFF' })],
    ['huge', design({ size: 80 })],
    ['yellow', { ...yellow, frame: { ...content, under: [{ t: 'rect', ...usualPage, fill: '#FFCC22', tpl: true }] } }],
  ])
  const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template: { fonts: { head: {}, body: {} }, content },
    designs: { filled },
  })
  // A slide without text would drop out here and shift the rest, which the list of eight sizes
  // below would show.
  const titles = laid.slides.flatMap(({ els }) => els.find(one => one.t === 'text') ?? [])
  expect(titles.map(({ size }) => size)).toEqual([60, 28, 28, 28, 40, 40, 80, 40])
  // Lines of different heights can't be compared by their tops, so the middle of the first line is
  // used.
  const middles = titles.map(({ y, line }) => y + line / 2)
  // A title that shrank to 28 but stayed at y 38 would sit too low beside the usual one at 30.
  expect(middles[3]).toBeCloseTo(middles[1] ?? 0)
  expect(titles[4]?.y).toBe(200)
})

test('titles of covers and last pages, and one that is all that its page says, keep their size over usual titles in the same place', () => {
  const slide = (design: string): SlideSpec => ({ layout: 'design', design, title: design, places: [{ text: 'x' }] })
  const points: SlideSpec = { layout: 'bullets', title: 'Points', bullets: ['One'] }
  const sentence = design({ size: 36, h: 160 })
  // These titles start at the same point as the usual ones. What spares them is their slide: the
  // first of the deck, one whose second place is of kind text instead of content, and one whose
  // frame has isForTitle.
  const filled = new Map<string, DesignFrame>([
    ['cover', design({ size: 44 })],
    [
      'sentence',
      { ...sentence, places: sentence.places.map((place, i) => (i > 0 ? { ...place, kind: 'text' } : place)) },
    ],
    ['last', { ...design({ size: 40 }), frame: { ...content, isForTitle: true } }],
  ])
  const deck: DeckSpec = {
    title: 'Talk',
    theme: 'clarity',
    slides: [slide('cover'), slide('sentence'), points, points, slide('last')],
  }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template: { fonts: { head: {}, body: {} }, content },
    designs: { filled },
  })
  const titles = laid.slides.flatMap(({ els }) => els.find(one => one.t === 'text') ?? [])
  expect(titles.map(({ size }) => size)).toEqual([44, 36, 28, 28, 40])
})

test('titles over an outline and a main finding are no larger than those of the other slides', () => {
  const slide: SlideSpec = { layout: 'design', design: 'small', title: 'Owls', places: [{ text: 'x' }] }
  // Three slides with titles of 24 set what is usual here, against 28 in the content frame, and
  // the agenda and the statement have to follow them.
  const slides: SlideSpec[] = [
    { layout: 'title', title: 'Talk' },
    { layout: 'agenda', items: ['Owls', 'Bats'] },
    { layout: 'statement', title: 'Found', statement: 'Owls see us.' },
    slide,
    slide,
    slide,
  ]
  const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template: { fonts: { head: {}, body: {} }, content },
    designs: { filled: new Map([['small', design({ size: 24 })]]) },
  })
  // The title slide is left out, since the rule is about the slides after it.
  const [, ...titles] = laid.slides.map(({ els }) => els.find(one => one.t === 'text'))
  expect(titles.map(title => title?.size)).toEqual([24, 24, 24, 24, 24])
})

test('titles of our own layouts stand as high as those on old slides that are filled', () => {
  const copy = { id: 'old', slide: 'old', xml: '' }
  // The title of the old slide is at y 36, so the bullets and the quote can't just keep the 30 of
  // the content frame.
  const old: DesignFrame = { ...design({ y: 36 }), filled: () => ({ under: [], pictures: [], copy }) }
  const slides: SlideSpec[] = [
    { layout: 'title', title: 'Talk' },
    { layout: 'design', design: 'old', title: 'Old', places: [{ text: 'x' }] },
    { layout: 'bullets', title: 'Points', bullets: ['One'] },
    { layout: 'quote', title: 'Ann says', quote: 'They see me.' },
  ]
  const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template: { fonts: { head: {}, body: {} }, content },
    designs: { filled: new Map([['old', old]]) },
  })
  const [, ...titles] = laid.slides.map(({ els }) => els.find(one => one.t === 'text'))
  // The Set below compares exactly, so middles that differ by a fraction of a point are rounded
  // first.
  const middles = titles.map(title => (title ? Math.round(title.y + title.line / 2) : 0))
  expect(new Set(middles).size).toBe(1)
})

test('points stand as far apart on one slide as on the next, also where there are fewer of them', () => {
  const slide = (bullets: string[]): SlideSpec => ({
    layout: 'design',
    design: 'points',
    title: 'A',
    places: [{ bullets }],
  })
  // Six points leave less room between them than three, so slides spaced one by one would get
  // different gaps.
  const slides = [slide(['One', 'Two', 'Three']), slide(['One', 'Two', 'Three', 'Four', 'Five', 'Six'])]
  const points = design({})
  const mark = { text: '•', scale: 1 }
  // Points whose inherited look has no mark are skipped when usualGap measures, and design gives
  // its levels none.
  const places = points.places.map(place => ({ ...place, levels: place.levels.map(level => ({ ...level, mark })) }))
  const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template: { fonts: { head: {}, body: {} }, content },
    designs: { filled: new Map([['points', { ...points, places }]]) },
  })
  // The space before the second paragraph is the gap between points; a title of one paragraph has
  // none and drops out.
  const gaps = laid.slides.flatMap(({ els }) =>
    els.flatMap(one => (one.t === 'text' ? (one.paras[1]?.before ?? []) : [])),
  )
  expect(gaps).toHaveLength(2)
  // The levels ask for no space of their own, so a gap above 0 comes from the layout.
  expect(gaps[0]).toBeGreaterThan(0)
  expect(gaps[0]).toBeCloseTo(gaps[1] ?? 0)
})
