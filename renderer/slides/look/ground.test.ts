import { expect, test } from 'vitest'
import type { Box } from '../../../shared/slides/elements'
import { deckThemes } from '../../../shared/slides/themes'
import { asOnSlides, wholeRow } from '../deck/room-for-html'
import { Ground, grain, grainsOf } from './ground'
import { groundIn } from './legible'

const page = { x: 0, y: 0, w: 960, h: 540 }

/** What is drawn later lies on top. */
function groundOf(...drawn: [Box, grey: number][]): Ground {
  const { w, h } = grainsOf(page)
  const colorAt = (x: number, y: number) =>
    drawn.findLast(([box]) => x >= box.x && x < box.x + box.w && y >= box.y && y < box.y + box.h)?.[1] ?? 255
  const pixels = Array.from({ length: w * h }, (_, i) => colorAt((i % w) * grain, Math.floor(i / w) * grain))
  return new Ground(page, Uint8ClampedArray.from(pixels.flatMap(grey => [grey, grey, grey, 255])))
}

test('the room for content ends at what is drawn, but neither at pale shapes nor at specks, and a pattern has none', () => {
  const body = { x: 40, y: 120, w: 880, h: 360 }
  const lettering: [Box, number] = [{ x: 0, y: 0, w: 80, h: 540 }, 0]
  const logo: [Box, number] = [{ x: 800, y: 460, w: 100, h: 40 }, 0]
  const pale: [Box, number] = [{ x: 400, y: 200, w: 300, h: 300 }, 232]
  const lines = Array.from({ length: 12 }, (_, i): [Box, number] => [{ x: 80 * i, y: 0, w: 8, h: 540 }, 0])
  expect(groundOf(pale).freeRoom(body)).toEqual(body)
  expect(groundOf(pale, lettering, logo).freeRoom(body)).toEqual({ x: 92, y: 120, w: 828, h: 328 })
  const specks = lines.map(([box]): [Box, number] => [{ x: box.x, y: 200 + box.x / 4, w: 8, h: 8 }, 0])
  expect(groundOf(...specks).freeRoom(body)).toEqual(body)
  expect(groundOf(...lines).freeRoom(body)).toBeUndefined()
  // The company itself writes on the lettering.
  expect(groundOf(lettering, logo).freeRoom(body, [lettering[0]])).toEqual({ ...body, h: 328 })
})

test('a title runs as far as its row is free, and has a second line above the content', () => {
  const sidebar: [Box, number] = [{ x: 0, y: 0, w: 100, h: 540 }, 0]
  const logo: [Box, number] = [{ x: 860, y: 0, w: 100, h: 80 }, 0]
  const title = { x: 140, y: 20, w: 300, h: 40, size: 16 }
  const ground = groundOf(sidebar, logo)
  expect(wholeRow(title, ground)).toEqual({ ...title, w: 708 })
  expect(wholeRow({ ...title, align: 'c' }, ground)).toMatchObject({ x: 112, w: 356 })
  const larger = { ...title, size: 24, anchor: 'top' as const }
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
  expect(asOnSlides({ title, body }, [[...wide, higher], [...wide, higher, heading, foot], narrow], page)).toEqual({
    title: { ...title, x: 40, w: 860 },
    body: { ...body, x: 40, w: 860, y: 90, h: 402 },
  })
  const aside = { title: { ...title, x: 200 }, body }
  expect(asOnSlides(aside, [wide, wide], page).title).toEqual(aside.title)
  for (const slides of [[wide, narrow, narrow], []])
    expect(asOnSlides({ title, body }, slides, page)).toEqual({ title, body: { ...body, h: 372 } })
})

test('on a dark ground, light words can be read, but no dark ones', () => {
  const dark = groundOf([page, 100])
  expect(['#FFFFFF', '#000000'].map(color => dark.readable(color, page, 2.4))).toEqual([1, 0])
  expect(groundOf([page, 0]).readable('#404040', page, 1.8)).toBe(0)
  expect(groundOf([page, 200]).readable('#000000', page, 2.4)).toBe(1)
})

test('a place is as what covers most of it, and has the words of the theme if they can be read there', () => {
  const [theme, picture] = [deckThemes.clarity, { ...page, h: 400 }]
  expect(groundIn(page, groundOf([page, 0], [picture, 255]), theme)).toEqual({ bg: '#FFFFFF', text: theme.text })
  expect(groundIn(page, groundOf([page, 0]), theme)).toEqual({ bg: '#000000', text: '#FFFFFF' })
})
