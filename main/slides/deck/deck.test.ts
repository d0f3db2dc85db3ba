/*
 * Runs normalizeDeck on loosely written arguments and checks its verdict: the deck, the slides
 * left out, the notes, the losses, or the reasons for a refusal. The tests share a few pictures
 * and three stored decks, which read() hands over through fakes, so that no chat or template file
 * is needed. A change to these fixtures shifts expected numbers and messages in several tests. The
 * last test passes by read() and calls withAddresses directly.
 */
import { expect, test } from 'vitest'
import type { MediaItem } from '../../../shared/media/media-item'
import type { DeckSpec } from '../../../shared/slides/deck'
import { usualPage } from '../../../shared/slides/elements'
import { MediaList } from '../../chat/state/media-list'
import { normalizeDeck } from './deck'
import { mediaCheck, withAddresses } from './deck-media'

const picture = (id: string, more: Partial<MediaItem> = {}): MediaItem => ({
  id,
  kind: 'image',
  ref: `at/${id}`,
  from: 'user',
  ...more,
})
/**
 * i1 can be used, i2 was taken back, i3 is still being made, and i4 looks fine here but has no
 * file behind it, by the paths given below.
 */
const index = new MediaList([
  picture('i1', { name: 'cat.png' }),
  picture('i2', { undone: true }),
  picture('i3', { pending: true }),
  picture('i4'),
])
const media = mediaCheck(index, {
  // For the refs other than that of i4 the path is this test itself, a file that surely exists.
  attachmentPathOfRef: ref => (ref === 'at/i4' ? '/no/such/file' : import.meta.filename),
})

const slide = (title: string) => ({ layout: 'section', title }) as const
/**
 * Its layout needs bullets and it has none, so it is turned down wherever it stands. One test
 * filters it out by identity, so it must stay a single object.
 */
const wrong = { layout: 'bullets', title: 'wrong' }
const earlier: DeckSpec = {
  title: 'Talk',
  theme: 'ink',
  footer: 'foot',
  template: 'at/t1',
  style: { text: '#111111' },
  fixedWords: { 'Old talk': 'Talk' },
  slides: [slide('a'), slide('b'), slide('c')],
}
/**
 * d1 is whole, d2 uses the picture that was taken back both as its logo and on slide 2, and d3
 * stands for a deck that can't be read.
 */
const stored: Record<string, DeckSpec | null> = {
  d1: earlier,
  d2: { ...earlier, logo: 'i2', slides: [slide('a'), { layout: 'image', image: 'i2' }] },
  d3: null,
}

function read(args: Record<string, unknown>) {
  return normalizeDeck(args, {
    decks: Object.keys(stored).map(id => ({ id, spec: id, title: '', slides: 0 })),
    templates: [{ id: 't1', ref: 'at/t1', name: 'lab.pptx' }],
    media,
    readDeck: async ({ id }) => stored[id] ?? null,
    pageIn: async template => (template ? { w: 800, h: 600 } : usualPage),
  })
}

test('a new deck takes its title from its cover, and goes on without a few wrong slides', async () => {
  // Six slides allow two wrong ones, as floor(6 / 3) is 2. In `left`, n counts the slides as
  // written and `at` the slides kept before that point: the second wrong one was written fourth,
  // after the cover and b, hence n 4 and at 2.
  const slides = [wrong, { layout: 'title', title: '**Cover**' }, slide('b'), wrong, slide('c'), slide('d')]
  const style = { bg: ' ffffff', text: 'red', titleAlign: 'centre', titleStyle: 'TAB' }
  expect(await read({ slides, theme: 'dusk', logo: 'cat.png', template: 'T1', style })).toEqual({
    ok: true,
    deck: {
      title: 'Cover',
      theme: 'clarity',
      logo: 'i1',
      template: 'at/t1',
      style: { background: '#FFFFFF', titleAlign: 'center', title: 'tab' },
      slides: slides.filter(one => one !== wrong),
    },
    left: [
      { what: 'slide 1 as you wrote it', n: 1, at: 0, why: ['slide 1 (bullets): bullets are needed'] },
      { what: 'slide 4 as you wrote it', n: 4, at: 2, why: ['slide 4 (bullets): bullets are needed'] },
    ],
    notes: [expect.stringContaining('style.background, style.title, style.titleAlign')],
    losses: [],
  })
})

test('the model is told of a chart that has bars where it asked for something else', async () => {
  const chartOf = (type: string) => ({ layout: 'chart', title: type, type, labels: ['a'], series: [{ values: [1] }] })
  expect(await read({ slides: ['pie', 'chart', 'column', 'line'].map(chartOf) })).toMatchObject({
    notes: ['slide 1 (chart): there are no charts of type "pie", so it has bars'],
  })
})

// The wrong slide in front is left out, so the losses count from the table behind it: they use the
// numbers of the finished deck, not those of the call.
test('the model is told what there was no room for', async () => {
  const long = 'A sentence that goes on and on. '.repeat(20)
  const rows = Array.from({ length: 30 }, (_, i) => [i, 'short'])
  const cut = { layout: 'table', title: 'e', rows: [['a'], [`${long} The end of it.`]] }
  const timeline = { layout: 'timeline', title: 'b', steps: Array(9).fill('step') }
  const weeks = Array.from({ length: 52 }, (_, i) => i + 1)
  const chart = {
    layout: 'chart',
    title: 'c',
    labels: weeks,
    series: [{ name: 'owls', values: weeks }],
  }
  const wide = { layout: 'table', title: 'd', rows: [['a'], weeks.slice(0, 16)] }
  expect(
    await read({
      slides: [wrong, { layout: 'table', title: 'a', header: ['', 'b'], rows }, timeline, chart, wide, cut],
    }),
  ).toMatchObject({
    losses: [
      'slide 1 (table): there is room for 24 of its 30 entries only — put the others on another slide',
      'slide 2 (timeline): there is room for 7 of its 9 entries only — put the others on another slide',
      'slide 3 (chart): there is room for 40 of its 52 entries only — put the others on another slide',
      'slide 4 (table): there is room for 14 of its 16 entries only — put the others on another slide',
      'slide 5 (table): "A sentence that goes on and o…" (rows) isn\'t shown, or not to its end: the layout has no room for it',
    ],
  })
})

const one = [slide('a')]

// Some cases turn on arithmetic: two wrong slides of three exceed max(1, floor(3 / 3)) = 1, and 58
// slides inserted into the 3 of d1 make 61. An unknown theme leaves an empty look, so that call
// asks for nothing. In the last case slide 2 would stay as it was, which leaves nothing new in the
// deck.
test.each<[Record<string, unknown>, string]>([
  [{}, 'give the slides (an array), or from + edits'],
  [{ slides: [slide('a'), wrong, wrong] }, 'slide 2 (bullets): bullets are needed'],
  [{ slides: Array(61).fill(slide('a')) }, 'at most 60 slides in one deck (got 61)'],
  [{ from: 'd1', edits: [{ after: 0, insert: Array(58).fill(slide('a')) }] }, 'at most 60 slides in one deck (got 61)'],
  [{ slides: one, logo: 'v1' }, 'logo: "v1" is not a picture in this conversation (the pictures: i1, i4)'],
  [{ slides: one, logo: 'i3' }, 'logo: i3 is still being made'],
  [{ slides: one, style: { backdrop: '@I4' } }, 'style backdrop: the file of i4 is gone'],
  [
    { slides: one, template: 't2' },
    'template: "t2" is not a PowerPoint file the user sent or has in an open folder (they sent: t1 "lab.pptx")',
  ],
  [{ from: 'd9', title: 'x' }, 'there is no deck "d9" (the decks: d1, d2, d3)'],
  [{ from: 'd3', title: 'x' }, "the deck d3 can't be read any more"],
  [{ from: 'd2', title: 'x' }, 'logo: i2 was taken back by the user'],
  [{ from: 'd1', theme: 'dusk' }, 'nothing to change'],
  [{ from: 'd1', edits: [{ after: 4, insert: one }] }, 'edits: after 4 is outside the deck (it has 3 slides)'],
  [{ from: 'd1', edits: [{ slide: 'last', remove: true }] }, 'edits: slide last is not in d1 (it has 3 slides)'],
  [{ from: 'd1', edits: [{ slide: 2, set: wrong }] }, 'slide 2 (bullets): bullets are needed'],
])('nothing is made of %j', async (args, reason) => {
  // Reasons of the call come before those of its slides, and only the first is compared: "after 4"
  // also leads to "nothing to change", but as the second reason.
  const verdict = await read(args)
  expect(verdict.ok ? 'made' : verdict.reasons[0]).toContain(reason)
})

// The numbers are those of new or rewritten slides, counted in the new version: in the first case
// a has moved to 2 unchanged, so 2 is missing. A removal beats a rewrite of the same slide, and a
// whole list of slides beats the edits. A new style, footer or set of fixed words touches every
// slide, a new title none.
test.each<[Record<string, unknown>, string, number[], object?]>([
  [
    {
      edits: [
        { after: 3, set: slide('z') },
        { after: 0, insert: [slide('y')] },
        { slide: 2, set: slide('B'), remove: false, after: 0, insert: [] },
        { slide: 3, set: slide('C'), after: 0, insert: null },
      ],
      style: {},
      fixedWords: {},
    },
    'y a B C z',
    [1, 3, 4, 5],
  ],
  [
    {
      edits: [
        { slide: 2, remove: true },
        { slide: 2, set: slide('B') },
      ],
    },
    'a c',
    [],
  ],
  [{ slides: [slide('x')], edits: [{ slide: 1, remove: true }] }, 'x', [1]],
  [{ title: 'New', theme: 'ink' }, 'a b c', [], { ...earlier, title: 'New' }],
  [{ style: { accent: '#222222' } }, 'a b c', [1, 2, 3], { ...earlier, style: { text: '#111111', accent: '#222222' } }],
  [{ footer: '', template: 'None' }, 'a b c', [1, 2, 3], { ...earlier, footer: '', template: undefined }],
  [
    { fixedWords: { May: 'June' } },
    'a b c',
    [1, 2, 3],
    { ...earlier, fixedWords: { 'Old talk': 'Talk', May: 'June' } },
  ],
])('the edit %j', async (args, titles, changed, deck) => {
  const verdict = await read({ from: 'D1', ...args })
  if (!verdict.ok) throw new Error(verdict.reasons.join())
  expect([verdict.deck.slides.map(({ title }) => title).join(' '), verdict.edit]).toEqual([
    titles,
    { from: 'd1', changed },
  ])
  // toEqual passes over undefined fields, so `template: undefined` also matches a deck without
  // that field.
  if (deck) expect(verdict.deck).toEqual(deck)
})

test('a wrong change keeps its slide, and an earlier slide goes with its picture', async () => {
  // The new logo spares the old one its check and makes the version differ although no slide is
  // new. One slide was written, so max(1, floor(1 / 3)) = 1 may be lost: the picture slide is that
  // one, and the failed change doesn't count, as its slide is kept.
  expect(await read({ from: 'd2', logo: 'i1', edits: [{ slide: 1, set: wrong }] })).toMatchObject({
    deck: { slides: one },
    left: [
      { what: 'your change to slide 1', n: 1, at: 0, kept: true },
      { what: 'slide 2 of d2', n: 2, at: 1, why: ['slide 2 (image): i2 was taken back by the user'] },
    ],
  })
  // What comes after it keeps its number.
  expect(await read({ from: 'd2', edits: [{ after: 2, insert: [wrong] }] })).toMatchObject({
    reasons: expect.arrayContaining([expect.stringMatching(/^slide 3 \(bullets\)/)]),
  })
})

test("places on a slide are those of its template's page", async () => {
  // 50% of 800 gives x = 400. At y = 560 the text starts on a page 600 high but below one 540
  // high, so the same slide passes with the template and fails without it.
  const low = { type: 'text', text: 'Low', x: '50%', y: 560, w: 200 }
  const slides = [{ layout: 'canvas', elements: [low] }]
  expect(await read({ template: 't1', slides })).toMatchObject({
    deck: { slides: [{ elements: [{ x: 400, y: 560 }] }] },
  })
  expect(await read({ slides })).toMatchObject({
    ok: false,
    reasons: [expect.stringContaining('the page is 960 × 540'), expect.anything()],
  })
})

test('the copy that is drawn has addresses wherever the deck has ids', () => {
  // The title and the text "i1" are the same for either call: words that merely look like an id
  // must not become an address.
  const deckWith = (id: string, other: string): DeckSpec => ({
    ...earlier,
    logo: id,
    style: { backdrop: id },
    slides: [
      { layout: 'two-column', title: 'i1', left: { image: other }, right: { text: 'i1' } },
      { layout: 'cards', title: '', cards: [{ title: '', image: id }] },
      { layout: 'html', html: `<img src="${id}">`, background: id },
      { layout: 'design', design: 'a', elements: [{ type: 'image', image: other, x: 0, y: 0, w: 9, h: 9 }] },
    ],
  })
  const written = deckWith('i1', 'i4')
  const { deck, used } = withAddresses(written, index)
  // i1 stands in several places but is listed once, and the last entry shows that the deck passed
  // in wasn't altered.
  expect([deck, used.map(({ id }) => id), written]).toEqual([
    deckWith('at/i1', 'at/i4'),
    ['i1', 'i4'],
    deckWith('i1', 'i4'),
  ])
})
