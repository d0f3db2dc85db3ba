/*
 * Checks how a mark that shifts from one old slide to the next is carried into a new deck, often
 * with another number of slides. The tests build old slides, have framesOf read them, lay a new
 * deck on the frames through laidOn and compare what is drawn. marksIn reads a mark twice, from
 * the preview and from the copied XML, and fails by itself where the two differ.
 */
import { expect, test } from 'vitest'
import { type At, block, fill, placeholder, shape, words, xfrm } from '../../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../../shared/slides/deck'
import { usualPage } from '../../../../../shared/slides/elements'
import type { TemplateFrames } from '../../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../../shared/slides/themes'
import { inThemeOf } from '../../../deck/template-theme'
import { layoutDeck } from '../../../layouts'
import { design, framesOf, plain } from '../../template.fixture'

function framesLike(places: (At | undefined)[]) {
  const old = places.map((at, i) => ({
    shapes: [
      placeholder('title', undefined, `Title ${i}`),
      words(`Words ${i}`, [100, 200, 700, 100]),
      ...(at ? [block(at, 'AA0001')] : []),
    ],
  }))
  return framesOf(design('m', plain), old)
}

/** A deck with `count` slides on them. */
function laidOn(frames: TemplateFrames, count: number, third?: SlideSpec) {
  // The title slide comes first, so i === 1 below is the deck's third slide; a deck of two never
  // uses third.
  const points: SlideSpec = { layout: 'bullets', title: 'Owls', bullets: ['One'] }
  const deck: DeckSpec = {
    title: 'Talk',
    theme: 'clarity',
    slides: [
      { layout: 'title', title: 'Owls' },
      ...Array.from({ length: count - 1 }, (_, i) => (i === 1 && third) || points),
    ],
  }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  return layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
}

/** Where the mark stands on each slide of a new deck with `count` slides, in the preview and in the file. */
async function marksIn(count: number, places: (At | undefined)[], sides: ('x' | 'y' | 'w')[] = ['x', 'w']) {
  const { slides, copies = {} } = laidOn(await framesLike(places), count)
  return slides.map(({ els, copy = '' }) => {
    const drawn = els.flatMap(one =>
      one.t === 'rect' && one.fill === '#AA0001' ? sides.map(side => Math.round(one[side])) : [],
    )
    // Takes the first offset and width that stand before the colour, so the mark must come first
    // in the copy.
    const at = /off x="(?<x>\d+)" y="(?<y>\d+)".*?ext cx="(?<w>\d+)".*AA0001/.exec(copies[copy]?.xml ?? '')?.groups
    // The file counts 12700 units to a point: 1270000 there is 100 in the preview. A mark missing
    // from both gives two empty lists.
    expect(at ? sides.map(side => Math.round(Number(at[side]) / 12700)) : []).toEqual(drawn)
    return drawn
  })
}

const pawn = (x: number): At => [x, 500, 30, 30]
const bar = (w: number): At => [0, 530, w, 10]

test('what each old slide has a little further on goes on moving with the new ones, and a bar is full at their end', async () => {
  // The pawn goes on by 80 a slide. The fourth old slide has none, and yet the new fourth one gets
  // 260, halfway between 180 and 340.
  const track = [undefined, pawn(100), pawn(180), undefined, pawn(340), pawn(420)]
  expect(await marksIn(4, track)).toEqual([[], [100, 30], [180, 30], [260, 30]])
  // It takes whole steps, and never more than in the old deck.
  const spread = (await marksIn(10, track)).map(([x]) => x)
  // Nine pages share the five places from 100 to 420, so all but the first place serve twice.
  expect(spread).toEqual([undefined, 100, 180, 180, 260, 260, 340, 340, 420, 420])
  // Content ends over it.
  const high: At[] = [100, 180, 260, 340].map(x => [x, 440, 30, 60])
  expect((await framesLike(high)).content.body).toMatchObject({ y: 100, h: 332 })
  const filling = [bar(160), bar(320), bar(480), bar(640), bar(800), bar(960)]
  // Unlike the pawn, the bar may stop between old widths: 560 is halfway from 160 to 960, though
  // no old slide has it.
  expect((await marksIn(3, filling)).map(([, w]) => w)).toEqual([160, 560, 960])
  const arrow = (y: number): At => [200, y, 14, 14]
  const ruler = [undefined, arrow(90), arrow(120), undefined, arrow(180), arrow(210)]
  expect(await marksIn(4, ruler, ['x', 'y'])).toEqual([[], [200, 90], [200, 120], [200, 150]])
  // The gaps are 80, 10, 510 and 20, which is no steady pace, so both pages must show the same.
  const anywhere = [undefined, pawn(100), pawn(180), pawn(190), pawn(700), pawn(720)]
  const [, second, third] = await marksIn(3, anywhere)
  expect(second).toEqual(third)
})

test('in a row of dots, each new slide has the next one in colour and all others pale', async () => {
  const xs = [400, 420, 440, 460, 480]
  const old = xs.map((_, slide) => ({
    shapes: [
      placeholder('title', undefined, `Title ${slide}`),
      words(`Words ${slide}`, [100, 200, 700, 100]),
      ...xs.map((x, i) => block([x, 510, 10, 10], i === slide ? 'AA0001' : 'DDDDDD')),
    ],
  }))
  const frames = await framesOf(design('m', plain), old)
  const dots = laidOn(frames, 4).slides.map(({ els }) => {
    // Later ones lie on top.
    const seen = new Map(
      els.flatMap(one => (one.t === 'rect' && one.y === 510 ? [[Math.round(one.x), one.fill] as const] : [])),
    )
    return [...seen].toSorted(([one], [other]) => one - other)
  })
  const expected = (slide: number) => xs.map((x, i) => [x, i === slide ? '#AA0001' : '#DDDDDD'])
  // The title slide is left out; the second slide then has its colour at 420, the fourth at 460.
  expect(dots.slice(1)).toEqual([1, 2, 3].map(expected))
})

test('a wave that each old slide has in one place, but drawn anew, goes with the new ones through their talk, and so does the dot on it', async () => {
  const wave = (h: number, color: string) => {
    const points = [10, 0, h, 0, 10].map((y, i) => `<a:lnTo><a:pt x="${i * 200}" y="${y}"/></a:lnTo>`).join('')
    const path = `<a:path w="800" h="${h}" fill="none"><a:moveTo><a:pt x="0" y="0"/></a:moveTo>${points}</a:path>`
    const outline = `<a:custGeom><a:pathLst>${path}</a:pathLst></a:custGeom><a:ln w="12700">${fill(color)}</a:ln>`
    // Taking off half the height keeps the middle at 402 for each wave: one of 26 starts at 389.
    return shape(`${xfrm([80, 402 - h / 2, 800, h])}${outline}`)
  }
  // The 0 makes a first slide without a wave; the one at index 3 is the section, in its own colour
  // and without a dot.
  const heights = [0, 26, 22, 18, 14, 10]
  const old = heights.map((h, i) => ({
    layout: i === 3 ? 'm/secHead' : 'm/obj',
    shapes: [
      placeholder('title', undefined, `Title ${i}`),
      ...(h ? [wave(h, i === 3 ? 'BB0002' : 'CCCCCC')] : []),
      ...(h && i !== 3 ? [block([100 * i, 398, 8, 8], 'AA0001')] : []),
    ],
  }))
  const layouts = { ...plain, secHead: [placeholder('title', [40, 200, 880, 80])] }
  const frames = await framesOf(design('m', layouts), old)
  const drawn = laidOn(frames, 4, { layout: 'section', title: 'Barns' }).slides.map(({ els }) =>
    els.flatMap(one => {
      if (one.t === 'rect' && one.fill === '#AA0001') return String(Math.round(one.x))
      return one.t === 'draw' ? `${/#\w+/.exec(one.code)?.[0]} ${Math.round(one.h) - 2}` : []
    }),
  )
  // The two pages take the first and the last old wave, 26 and 10, with their dots at 100 and 500;
  // the section takes the 18 of the old section.
  expect(drawn).toEqual([[], ['#CCCCCC 26', '100'], ['#BB0002 18'], ['#CCCCCC 10', '500']])
})

test('the number of a slide goes along a line as on the old ones, past what a page draws there', async () => {
  const number = (at?: At) => placeholder('sldNum', at, '‹#›')
  const layouts = { obj: [...plain.obj, number([40, 80, 30, 30])] }
  const old = [undefined, 40, 120, 200, 280].map((x, i) => ({
    shapes: [placeholder('title', undefined, `Title ${i}`), ...(x ? [number([x, 80, 30, 30])] : [])],
  }))
  const frames = await framesOf(design('m', layouts), old)
  const numbersOn = (one: TemplateFrames) =>
    laidOn(one, 4).slides.flatMap(({ els }) =>
      els.flatMap(one => (one.t === 'text' && one.name === 'Slide Number' ? [one.x, one.inherits?.outer?.x] : [])),
    )
  // Two values for each of three pages: the number's own x and the one it inherits.
  expect(numbersOn(frames)).toEqual([40, 40, 120, 120, 200, 200])
  // Reaching from 30 to 50 across and from 90 to 190 down, it meets the number at 40 but not the
  // one at 120, so the first page's number moves on to 120.
  const branch = { t: 'rect' as const, x: 30, y: 90, w: 20, h: 100, tpl: true }
  const { content } = frames
  const branched = { ...frames, content: { ...content, under: [...content.under, branch] } }
  expect(numbersOn(branched)).toEqual([120, 120, 120, 120, 200, 200])
})
