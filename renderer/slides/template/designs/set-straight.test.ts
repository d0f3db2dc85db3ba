/*
 * Calls corrections with small made-up slides and compares what comes back for their places. Most
 * tests write places as short tuples, which correctionsOf turns into looks, a design and an old
 * slide, before it makes a plain object of the resulting map. A place that needs nothing is
 * missing from that object, so an empty one means that all stays as it was. Ground is handed in
 * only where the free space beside words matters.
 */
import { expect, test } from 'vitest'
import { type Box, type SlideElement, usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { Ground } from '../../look/ground'
import { corrections } from './set-straight'

/**
 * One box serves as both box and outer, so a case where these differ can't be written this way. A
 * band becomes the field around the words.
 */
type Place = [
  kind: PlaceLook['kind'],
  align: 'l' | 'c',
  x: number,
  y: number,
  w: number,
  h: number,
  size: number,
  band?: Box,
]

interface OldSlide {
  gaps?: [x: number, y: number][]
  parts?: number[][]
  ground?: Ground
  behind?: SlideElement[]
  drawn?: Box[]
}

/** The orders of what is `drawn` follow those of the places. */
function correctionsOf(places: Place[], { gaps = [], parts, ground, behind, drawn = [] }: OldSlide = {}) {
  const looks = places.map(([kind, align, x, y, w, h, size, band]): PlaceLook => {
    // The anchor has to be at the top, as a title's place is made less tall only then.
    const [box, level] = [
      { x, y, w, h, anchor: 'top' as const },
      { face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 },
    ]
    return {
      kind,
      name: '',
      mark: {},
      box,
      outer: box,
      levels: [{ ...level, align, size }],
      sample: '',
      field: band && { box: band, isAlone: true },
    }
  })
  // Orders equal indices here, so the keys in the expected results are positions in the list of
  // places.
  const design = {
    name: 'slide 1',
    part: '',
    parts,
    places: looks.map((_, order) => ({ kind: 'text' as const, order, letters: 9 })),
  }
  const boxes = gaps.map(([x, y]) => ({ x, y, w: 40, h: 40 }))
  // With five places, the first thing drawn has order 5.
  const stays = new Map(drawn.map((box, i) => [places.length + i, box]))
  const slide = { places: looks, gaps: boxes, behind, drawn: stays }
  return Object.fromEntries(corrections(design, slide, undefined, ground))
}

test('what was set by hand stands in line before new words go into it', () => {
  // The third head is 3 higher than the median of its row, hence its way down. The heads' middles
  // are at 200, 500 and 800, and those of their texts 2 further right.
  const heads: Place[] = [100, 400, 700].map((x, i) => ['text', 'l', x + 30, i === 2 ? 197 : 200, 140, 30, 18])
  const texts: Place[] = [100, 400, 700].map(x => ['text', 'c', x, 232, 204, 120, 16])
  expect(correctionsOf([['title', 'l', 2, 20, 300, 50, 32], ...heads, ...texts])).toEqual({
    0: { inset: 14 },
    1: { align: 'c', across: 2 },
    2: { align: 'c', across: 2 },
    3: { align: 'c', across: 2, down: 3 },
  })
})

test('a head in a place for titles stands over the middle of its text, too', () => {
  const head: Place = ['title', 'l', 110, 200, 180, 30, 18]
  const text: Place = ['text', 'c', 90, 232, 210, 120, 14]
  // The head's middle is at 200 and that of its text at 195. As a title it also gets a slightly
  // less tall place, since 230 + 3.6 passes 232, so the match is only partial.
  const found = correctionsOf([['title', 'c', 100, 20, 600, 60, 40], head, text])
  expect(found).toMatchObject({ 1: { align: 'c', across: -5 } })
})

test('words close the gaps that old icons leave, with what is drawn for them, and nothing else moves', () => {
  const column = (x: number): Place[] => [
    ['figure', 'l', x, 250, 200, 30, 32],
    ['text', 'l', x, 282, 200, 100, 14],
  ]
  const line: Place = ['text', 'c', 100, 440, 500, 30, 18, { x: 80, y: 430, w: 540, h: 50 }]
  const drawn = [
    { x: 80, y: 244, w: 540, h: 0 }, // a rule with a dot
    { x: 100, y: 240, w: 8, h: 8 },
    { x: 80, y: 190, w: 540, h: 200 }, // a card around all
    { x: 80, y: 430, w: 540, h: 50 }, // a band below
  ]
  // Orders 0 to 3 are the columns, 4 is the line in its band, and 5 to 8 are what is drawn.
  const row = [...column(100), ...column(400), line]
  const parts = [
    [0, 1],
    [2, 3],
  ]
  const moved = (gaps: [number, number][], cards = drawn) =>
    Object.entries(correctionsOf(row, { gaps, parts, drawn: cards })).map(([order, { down }]) => [Number(order), down])
  const overBoth: [number, number][] = [
    [100, 200],
    [400, 200],
  ]
  // The line (4), the card (7) and the band (8) are missing because they stay.
  expect(moved(overBoth)).toEqual([0, 1, 2, 3, 5, 6].map(order => [order, -25]))
  // On the page itself, they are in the middle of what is free.
  expect(moved(overBoth, [])).toEqual([])
  // A gap over only one of the two columns moves neither.
  expect(moved([[100, 200]])).toEqual([])
  // Beside the figures.
  expect(moved(overBoth.map(([x]) => [x + 150, 240]))).toEqual([])
  // Over their card.
  expect(moved(overBoth, [{ x: 80, y: 242, w: 540, h: 170 }])).toEqual([])
})

test('words move to where icons stood before them, but not over the number between', () => {
  const rows = [200, 300].flatMap((y): Place[] => [
    ['text', 'l', 160, y, 300, 30, 18],
    ['text', 'l', 160, y + 30, 300, 50, 14],
  ])
  const before = (...gaps: [number, number][]) => Object.values(correctionsOf(rows, { gaps }))
  // Heads and texts alike go from 160 to the icons' left edge at 100.
  expect(before([100, 200], [100, 300])).toEqual(Array(4).fill({ across: -60 }))
  // Another one stands elsewhere.
  expect(before([100, 200], [600, 300])).toEqual([])
  // The figure ends at 146, and with 12 to spare at 158, so it isn't made narrower for the words
  // at 160 either.
  const numbered: Place[] = [
    ['figure', 'l', 130, 200, 16, 30, 18],
    ['text', 'l', 160, 200, 300, 50, 14],
  ]
  expect(correctionsOf(numbered, { gaps: [[80, 200]] })).toEqual({})
})

test('a title and a label have the free ground beside them, and a large figure ends before the words', () => {
  // Four points of the page to a pixel; a drawing begins at 600.
  const rgba = new Uint8ClampedArray(4 * 240 * 135)
  for (let i = 0; i < 240 * 135; i++) rgba.set(i % 240 < 150 ? [255, 255, 255, 255] : [0, 80, 120, 255], 4 * i)
  const ground = new Ground(usualPage, rgba)
  const titleAt = (x: number, y: number): Place => ['title', 'l', x, y, 300, 60, 40]
  const widerBy = (places: Place[]) => correctionsOf(places, { ground })[0]?.wider ?? 0
  const free = widerBy([titleAt(200, 100)])
  // The title ends at 500 and grows in steps of 8, each of which needs a free strip 24 wide. The
  // drawing at 600 thus allows 100 at most.
  expect(free).toBeGreaterThan(60)
  expect(free).toBeLessThanOrEqual(100)
  // Neighbours count as 16 wider on each side, so this one already begins at 494, before the
  // title's end.
  expect(widerBy([titleAt(200, 100), ['text', 'l', 510, 100, 80, 60, 14]])).toBe(0)
  // The pixels don't show this line; it is known only from what lies behind, and keeps 8 free
  // beside it.
  const hairline = { t: 'line' as const, x1: 540, y1: 0, x2: 540, y2: 400, color: '#DDDDDD', w: 1 }
  expect(correctionsOf([titleAt(200, 100)], { ground, behind: [hairline] })[0]?.wider ?? 0).toBeLessThan(40)
  // A label over its text, which begins right below it.
  const under = (label: Place) => widerBy([label, ['text', 'l', 200, 126, 320, 80, 14]])
  // The text begins 2 below the label. It would stop a title, which keeps 16 free above and below,
  // but not a label.
  expect(under(['text', 'l', 200, 100, 120, 24, 14])).toBeGreaterThan(40)
  // Centred, and at 40 higher than two lines of 14, it is no label and isn't widened.
  expect(under(['text', 'c', 200, 100, 120, 40, 14])).toBe(0)
  // The figure ends at 260 and needs 12 more before the words at 230: 272 - 230 = 42.
  expect(correctionsOf([['figure', 'l', 60, 100, 200, 120, 90], titleAt(230, 120)])).toEqual({ 0: { wider: -42 } })
  const cover: Place[] = [
    ['title', 'l', 60, 180, 400, 125, 45],
    ['text', 'l', 60, 290, 400, 90, 20],
  ]
  // The title's place ends at 305, and a fifth of its size makes that 314, which is 24 past the
  // text at 290.
  expect(correctionsOf(cover)).toEqual({ 0: { taller: -24 } })
})

test('a figure that may go on to the edge of the page keeps its own width beside the words of another part', () => {
  const level = { face: {}, indent: 0, markAt: 0, pitch: 1 as const, before: 0, after: 0, size: 44 }
  // Here box and outer differ: the box may be as wide as what is free, while outer keeps the width
  // of the old words.
  const look = (kind: PlaceLook['kind'], x: number, w: number, free = w): PlaceLook => {
    const outer = { x, y: 160, w, h: 70 }
    return { kind, name: '', mark: {}, box: { ...outer, w: free }, outer, levels: [level], sample: '' }
  }
  const places = [0, 1].map(order => ({ kind: 'text' as const, order, letters: 9 }))
  const found = (figure: PlaceLook, text: PlaceLook) =>
    Object.fromEntries(corrections({ name: '', part: '', places }, { places: [figure, text], gaps: [] }))
  expect(found(look('figure', 80, 220, 850), look('text', 660, 220))).toEqual({})
  // Measured by outer, the figure ends at 300, and 300 + 12 - 290 = 22. Its free width of 850
  // would have reached the words at 660 above, too.
  expect(found(look('figure', 80, 220, 850), look('text', 290, 220))).toEqual({ 0: { wider: -22 } })
})
