/*
 * Checks what is worked out from the pixels beneath a slide's words: free room, the reach of
 * titles and content, legible colours and the colours a company shows. Most tests paint boxes on a
 * white page with `groundOf` or `colored` and compare exact results, which therefore depend on the
 * grain of 4 and the margin of 12 that `Ground` uses. `asOnSlides` alone works without a ground,
 * from the lines of a company's slides.
 */
import { expect, test } from 'vitest'
import { block, words } from '../../../shared/office/template.fixture'
import type { Box } from '../../../shared/slides/elements'
import type { TemplateParts } from '../../../shared/slides/template'
import { deckThemes } from '../../../shared/slides/themes'
import { asOnSlides, wholeRow } from '../deck/frames-with-room'
import { design, partsOf, plain } from '../template/template.fixture'
import { Ground, grain, grainsOf } from './ground'
import { groundIn } from './legible'
import { seenColors } from './seen-colors'

const page = { x: 0, y: 0, w: 960, h: 540 }

/** What is drawn later lies on top. */
function groundOf(...drawn: [Box, grey: number][]): Ground {
  return colored(...drawn.map(([box, grey]): [Box, number[]] => [box, [grey, grey, grey]]))
}

function colored(...drawn: [Box, color: number[]][]): Ground {
  const { w, h } = grainsOf(page)
  const colorAt = (x: number, y: number) =>
    drawn.findLast(([box]) => x >= box.x && x < box.x + box.w && y >= box.y && y < box.y + box.h)?.[1] ?? [
      255, 255, 255,
    ]
  // Pixels go row by row, 240 to a row and 135 rows, as `Ground` reads them. Each takes the colour
  // at its top left corner, so boxes should lie on multiples of 4 to come out at their exact size.
  const pixels = Array.from({ length: w * h }, (_, i) => colorAt((i % w) * grain, Math.floor(i / w) * grain))
  return new Ground(page, Uint8ClampedArray.from(pixels.flatMap(color => [...color, 255])))
}

test('the room for content ends at what is drawn, but neither at pale shapes nor at specks, and a pattern has none', () => {
  const body = { x: 40, y: 120, w: 880, h: 360 }
  const lettering: [Box, number] = [{ x: 0, y: 0, w: 80, h: 540 }, 0]
  const logo: [Box, number] = [{ x: 800, y: 460, w: 100, h: 40 }, 0]
  const pale: [Box, number] = [{ x: 400, y: 200, w: 300, h: 300 }, 232]
  const lines = Array.from({ length: 12 }, (_, i): [Box, number] => [{ x: 80 * i, y: 0, w: 8, h: 540 }, 0])
  // Grey 232 is 23 below white, more than the soft step of 14, so it forms a field of its own. It
  // still counts as empty, because the logarithm of its light differs by about 0.2 and 0.3 is
  // allowed.
  expect(groundOf(pale).freeRoom(body)).toEqual(body)
  // The lettering ends at 80 and the logo begins at 460. With 12 kept from each, the room starts
  // at 92 and ends at 448, which leaves 920 - 92 = 828 by 448 - 120 = 328.
  expect(groundOf(pale, lettering, logo).freeRoom(body)).toEqual({ x: 92, y: 120, w: 828, h: 328 })
  // Each speck is two pixels wide and high, so the pixels two steps away on all four sides are
  // empty and it is bridged. The lines are as narrow, but above and below their pixels is more
  // line.
  const specks = lines.map(([box]): [Box, number] => [{ x: box.x, y: 200 + box.x / 4, w: 8, h: 8 }, 0])
  expect(groundOf(...specks).freeRoom(body)).toEqual(body)
  // Between two lines only 72 points are free, far less than the 45% of the body that a room must
  // exceed.
  expect(groundOf(...lines).freeRoom(body)).toBeUndefined()
  // The company itself writes on the lettering.
  expect(groundOf(lettering, logo).freeRoom(body, [lettering[0]])).toEqual({ ...body, h: 328 })
})

test('a title runs as far as its row is free, and has a second line above the content', () => {
  const sidebar: [Box, number] = [{ x: 0, y: 0, w: 100, h: 540 }, 0]
  const logo: [Box, number] = [{ x: 860, y: 0, w: 100, h: 80 }, 0]
  const title = { x: 140, y: 20, w: 300, h: 40, size: 16 }
  const ground = groundOf(sidebar, logo)
  // The logo begins at 860, so the row ends at 848 and the width is 848 - 140. The left edge
  // stays.
  expect(wholeRow(title, ground)).toEqual({ ...title, w: 708 })
  // A centred title keeps its middle at 290. The sidebar lets it begin at 112, which is 178 to the
  // left, so it gets 178 on the right as well, though more is free there.
  expect(wholeRow({ ...title, align: 'c' }, ground)).toMatchObject({ x: 112, w: 356 })
  const larger = { ...title, size: 24, anchor: 'top' as const }
  // Content that begins at 76 leaves 56 below the title's top, too little for the full 60.
  expect([100, 76].map(end => wholeRow(larger, ground, end).h)).toEqual([60, 48])
})

test('content begins where it does on most of the own slides, as wide as there, and has all room above the foot', () => {
  const [title, body] = [
    { x: 140, y: 20, w: 700, h: 40 },
    { x: 140, y: 120, w: 700, h: 360 },
  ]
  const line = (x: number, w: number, y = 200) => ({ x, y, w, h: 20 })
  const [wide, narrow] = [[line(40, 300), line(500, 400)], [line(200, 300)]]
  const [heading, foot] = [line(0, 960, 30), line(0, 960, 500)]
  const higher = line(200, 300, 90)
  // Two of three slides span 40 to 900 and have a line at 90, which outweighs the narrow one. The
  // heading and foot, though as wide as the page, don't widen anything. The body ends at 492.
  expect(asOnSlides({ title, body }, [[...wide, higher], [...wide, higher, heading, foot], narrow], page)).toEqual({
    title: { ...title, x: 40, w: 860 },
    body: { ...body, x: 40, w: 860, y: 90, h: 402 },
  })
  const aside = { title: { ...title, x: 200 }, body }
  // This title doesn't begin where the body does, so it isn't moved along with it.
  expect(asOnSlides(aside, [wide, wide], page).title).toEqual(aside.title)
  // With the wide slide outnumbered, or no slides at all, the columns stay and only the body's
  // lower end moves, from 480 to 492.
  for (const slides of [[wide, narrow, narrow], []])
    expect(asOnSlides({ title, body }, slides, page)).toEqual({ title, body: { ...body, h: 372 } })
})

test('on a dark ground, light words can be read, but no dark ones', () => {
  const dark = groundOf([page, 100])
  // Black reaches about 3.5 on this grey, more than the 2.4 asked for, and still gets 0: neither
  // light is above the middle of about 0.23.
  expect(['#FFFFFF', '#000000'].map(color => dark.readable(color, page, 2.4))).toEqual([1, 0])
  expect(groundOf([page, 0]).readable('#404040', page, 1.8)).toBe(0)
  expect(groundOf([page, 200]).readable('#000000', page, 2.4)).toBe(1)
})

test('a place is as what covers most of it, and has the words of the theme if they can be read there', () => {
  const [theme, picture] = [deckThemes.clarity, { ...page, h: 400 }]
  // The white picture covers 400 of 540 points in height, so it outweighs the black.
  expect(groundIn(page, groundOf([page, 0], [picture, 255]), theme)).toEqual({ bg: '#FFFFFF', text: theme.text })
  expect(groundIn(page, groundOf([page, 0]), theme)).toEqual({ bg: '#000000', text: '#FFFFFF' })
})

const own = (...colors: string[]) =>
  partsOf(
    design(
      'm',
      plain,
      colors.map(color => block([0, 0, 9, 9], color)),
    ),
  )
const usual = ['00AA00', '729FCF', '729FCF', '123440', '123440'] // a new shape's, and no strong one
const owls = words('Owls', [0, 0, 90, 90])
const talk = (shape: string) => partsOf(design('m', plain), [{ shapes: [shape] }])

// The colour painted on the page can outrank the count: blue is there twice, but beneath a red
// strip the single red comes first.
test.each<[string, TemplateParts, number[], string[]]>([
  ['in the tone that its people write', own('0000FF', '0000FF', 'F00000'), [255, 0, 0], ['#F00000', '#0000FF']],
  ['in pictures, too', talk(owls), [41, 134, 164], ['#2986A4']],
  ['but none that is lost on its pages', talk(block([0, 0, 9, 9], 'FFFF66')), [255, 255, 120], []],
  ['or, where they are grey, those that its people write', own(...usual), [90, 90, 90], ['#00AA00']],
  ["or its theme's, where there are charts", talk('<a:graphicData/>'), [90, 90, 90], ['#4472C4', '#ED7D31']],
  ['and none in a talk that shows none', talk(owls), [90, 90, 90], []],
])("a company's colours are those on its pages, %s", (_, template, color, colors) => {
  const frame = { part: '', name: '', role: 'content' as const, under: [], ground: { bg: '#FFFFFF', text: '#000000' } }
  // The strip is only 40 high and the rest of the page is white, so the colour has to be found
  // although it covers little.
  expect(seenColors(template, frame, colored([{ ...page, h: 40 }, color]))).toEqual(colors)
})
