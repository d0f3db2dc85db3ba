/*
 * Checks how a finished slide is drawn again when it has to show fewer parts than it was drawn
 * for, loses the line under them, or gets bars for new numbers. A test draws a slide from fixture
 * shapes and describes it by hand in a design, whose numbers are indexes into those shapes. Some
 * cases let `inFewerParts` derive the deck and the design first; others set `shown` themselves.
 * Then the frames are read, `readDesigns` takes them with the template, and the boxes it returns
 * are compared with numbers worked out from the drawn ones.
 */
import { expect, test } from 'vitest'
import {
  type At,
  block,
  fill,
  picture,
  placeholder,
  shape,
  sheet,
  words,
  xfrm,
} from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { inFewerParts } from '../../deck/fewer-parts'
import { readTemplateFrames } from '../frames'
import { design, near, paint, plain, rels } from '../template.fixture'
import { readDesigns } from './read-designs'

test('two parts on a slide that was drawn for three share its width, and the last keeps its colour, and all stand lower without the line below them', async () => {
  // Each card draws three shapes behind the title at 0, so the words stand at 2, 5 and 8, the note
  // at 10 and the edge at 11. `parts` and `places` name shapes by these indexes, and another shape
  // drawn earlier would shift them. Only the third card has its own colour, which tells it from
  // the others in the result.
  const cards = ['E0E0E0', 'E0E0E0', 'F0C040'].flatMap((color, i) => [
    shape(`${xfrm([40 + 300 * i, 120, 280, 200])}<a:prstGeom prst="rect"/>${fill(color)}`),
    words('Owls', [60 + 300 * i, 140, 240, 60]),
    shape(`${xfrm([80 + 300 * i, 200, 190, 190])}<a:prstGeom prst="ellipse"/>${fill(color)}`),
  ])
  const note = words('In May', [40, 400, 300, 40])
  const edge = block([40, 120, 880, 4])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Three'), ...cards, note, edge])
  const parts = [[2], [5], [8]]
  const places = [0, ...parts.flat(), 10].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'slide 1', part: 'm/obj', slide: 's1', parts, places }],
  }
  // One entry for each place after the title: the empty third means that the third part has
  // nothing to say, while the last belongs to the note. That is not a part, so it stays, and its
  // words move up to the third entry.
  const contents = ['Barn', 'Tawny', '', 'In June'].map(text => (text ? { text } : {}))
  const slides = [{ layout: 'design', design: 'slide 1', title: 'Two', places: contents }]
  const deck = { title: '', theme: 'clarity', slides } as unknown as DeckSpec
  const fewer = inFewerParts({ deck, template })
  const [slide] = fewer.deck.slides
  const name = slide?.layout === 'design' ? slide.design : ''
  expect(slide).toMatchObject({ places: [{ text: 'Barn' }, { text: 'Tawny' }, { text: 'In June' }] })
  const frames = await readTemplateFrames(template, usualPage, paint)
  const both = await readDesigns(fewer.template, { names: ['slide 1', name], frames, page: usualPage }, paint)
  const copies = [...both.values()].map(({ filled }) => filled?.([], []).copy?.id)
  // One deck may have slides with two and with three parts.
  expect(new Set(copies).size).toBe(2)
  const read = both.get(name)
  // The row runs from 40 to 920 with gaps of 20, so two cards are (880 - 20) / 2 = 430 wide and
  // begin at 40 and 490. The words keep their 20 on each side: they begin at 60 and 510 and are
  // 430 - 40 = 390 wide. The note is no part and stays as it was.
  expect(read?.places.slice(1).map(({ outer: { x, w } }) => ({ x, w }))).toEqual([
    near({ x: 60, w: 390 }),
    near({ x: 510, w: 390 }),
    near({ x: 40, w: 300 }),
  ])
  // The bound of 500 leaves out the edge, which is 880 wide. The second card left shows the colour
  // of the third one. The discs further down keep their width of 190 and stay 5 left of the card's
  // middle: 255 - 5 - 95 = 155.
  expect(
    read?.behind?.flatMap(one => (one.t === 'rect' && one.w < 500 ? [[Math.round(one.x), one.fill]] : [])),
  ).toEqual([
    [40, '#E0E0E0'],
    [490, '#F0C040'],
  ])
  // Round as it was.
  expect(read?.behind?.flatMap(one => (one.t === 'ellipse' ? [[one.x, one.w]] : []))).toEqual([
    [155, 190],
    [605, 190],
  ])
  // With words for each of the three parts there is nothing to leave out, and the very same object
  // comes back, not an equal copy. The unsaid note changes nothing yet, as it is not marked here.
  const whole = {
    deck: { ...deck, slides: [{ ...slides[0], places: ['a', 'b', 'c'].map(text => ({ text })) }] },
    template,
  }
  expect(inFewerParts(whole as unknown as typeof fewer)).toBe(whole)
  const [form] = template.designs
  // Now the note at 10 is marked as standing under the parts. The same three texts leave it
  // unsaid, so a design without that line is derived, under a name of its own.
  const designs = [{ ...form, places: places.map(one => ({ ...one, isUnderParts: one.order === 10 })) }]
  const unsaid = {
    ...whole,
    deck: { ...deck, slides: [{ ...slides[0], places: ['a', 'b', 'c'].map(text => ({ text })) }] },
  }
  const lower = inFewerParts({ ...unsaid, template: { ...template, designs } } as unknown as typeof fewer)
  const lowered = await readDesigns(
    lower.template,
    { names: ['slide 1 without its line'], frames, page: usualPage },
    paint,
  )
  const { places: [, card] = [], behind = [] } = [...lowered.values()][0] ?? {}
  // Half of what the line reached further down.
  const down = (440 - 390) / 2
  // The note ends at 440 and the discs at 390, so the cards move by 25: the words from 140 to 165,
  // and the thin edge above them from 120 to 145.
  expect(card?.outer.y).toBeCloseTo(140 + down)
  expect(behind.flatMap(one => ('h' in one && one.h < 5 ? one.y : []))).toEqual([expect.closeTo(120 + down)])
})

test('without the line below them, steps stand lower together with the discs over their words', async () => {
  const steps = [0, 1, 2].flatMap(i => [
    shape(`${xfrm([120 + 300 * i, 120, 80, 80])}<a:prstGeom prst="ellipse"/>${fill('E0E0E0')}`),
    words('Owls', [40 + 300 * i, 220, 240, 60]),
  ])
  const rail = block([160, 159, 600, 2])
  const xml = sheet('sld', [
    placeholder('title', [40, 20, 880, 60], 'Three'),
    rail,
    ...steps,
    words('In May', [40, 400, 880, 40]),
  ])
  // The rail is shape 1, so disc and words follow in pairs from 2 on, with words at 3, 5 and 7 and
  // the note at 8.
  const parts = [[3], [5], [7]]
  const places = [0, ...parts.flat(), 8].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40, isUnderParts: order === 8 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'steps', part: 'm/obj', slide: 's1', parts, places, isWithoutLine: true }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = await readDesigns(template, { names: ['steps'], frames, page: usualPage }, paint)
  const { places: [, step] = [], behind = [] } = read.get('steps') ?? {}
  const down = (440 - 280) / 2
  expect(step?.outer.y).toBeCloseTo(220 + down)
  // The note ended at 440 and the words at 280, which gives 80 to move by. The bound of 700 keeps
  // the rail, 600 wide, and the three discs, in the order in which they were drawn: 159 becomes
  // 239, and 120 becomes 200.
  const drawn = behind.flatMap(one => ('h' in one && one.w < 700 ? one.y : []))
  expect(drawn).toEqual([159, 120, 120, 120].map(y => expect.closeTo(y + down)))
})

test.each([
  ['the last', [{ text: 'Barn' }, { text: 'Tawny' }, {}], [0, 1]],
  ['the second', [{ text: 'Barn' }, {}, { text: 'Eagle' }], [0, 2]],
])(
  'of three things that each part names, %s goes with its words, and the others stay in their shapes, each over its own',
  async (_, contents, left) => {
    // Block, picture and words make a part, so the words stand at 3, 6 and 9. The pictures are no
    // places of their own; `things` names them in the order of the parts.
    const parts = [0, 1, 2].flatMap(i => [
      block([40 + 300 * i, 120, 280, 200]),
      picture(`p${i}`, [60 + 300 * i, 220, 240, 100]),
      words('Box', [40 + 300 * i, 330, 280, 60]),
    ])
    const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Three'), ...parts])
    const places = [0, 3, 6, 9].map(order => ({
      kind: order ? ('text' as const) : ('title' as const),
      order,
      letters: 40,
    }))
    const things = ['Barn box', 'Tawny box', 'Eagle box']
    const media = Object.fromEntries(things.map((_, i) => [`${i}.png`, `data:image/png;base64,${i}`]))
    const template = {
      ...design('m', plain),
      ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media },
      slides: [{ part: 's1', layout: 'm/obj', rels: { p0: '0.png', p1: '1.png', p2: '2.png' }, xml }],
      designs: [{ name: 'boxes', part: 'm/obj', slide: 's1', parts: [[3], [6], [9]], places, things }],
    }
    const slides = [{ layout: 'design', design: 'boxes', title: 'Two', places: contents }]
    const fewer = inFewerParts({ deck: { title: '', theme: 'clarity', slides } as unknown as DeckSpec, template })
    const frames = await readTemplateFrames(template, usualPage, paint)
    const names = fewer.deck.slides.flatMap(slide => (slide.layout === 'design' ? slide.design : []))
    const read = await readDesigns(fewer.template, { names, frames, page: usualPage }, paint)
    const [two] = [...read.values()]
    const [, ...texts] = two?.places.map(({ outer }) => outer.x + outer.w / 2) ?? []
    const shown = two?.behind?.flatMap(one => (one.t === 'image' ? [[one.src, one.x + one.w / 2, one.w]] : []))
    // A picture keeps its width of 240 and shares the middle of the words under it. When the
    // second part is empty, picture 2 stands over the second words left, so a picture follows its
    // part and not its position.
    expect(shown).toEqual(texts.map((middle, i) => [`tpl:${left[i]}.png`, expect.closeTo(middle), 240]))
  },
)

test('portraits that begin where the names do go on doing so, and that of whoever is left out goes', async () => {
  const names = ['Ann Lee', 'Bo Ray', 'Cy Roe']
  const cards = names.flatMap((name, i) => [
    picture(`p${i}`, [40 + 220 * i, 120, 180, 180]),
    words(name, [40 + 220 * i, 310, 200, 60]),
  ])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Us'), ...cards])
  const place = (kind: 'title' | 'text' | 'picture', order: number) => ({ kind, order, letters: 40 })
  // Pictures are shapes 1, 3 and 5 and the names 2, 4 and 6, so `person.order` points from a
  // portrait to the shape right after it.
  const portraits = names.map((name, i) => ({ ...place('picture', 2 * i + 1), person: { name, order: 2 * i + 2 } }))
  const places = [place('title', 0), ...[2, 4, 6].map(order => place('text', order)), ...portraits]
  const media = Object.fromEntries(names.map((_, i) => [`${i}.png`, `data:image/png;base64,${i}`]))
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media },
    slides: [{ part: 's1', layout: 'm/obj', rels: { p0: '0.png', p1: '1.png', p2: '2.png' }, xml }],
    designs: [{ name: 'team', part: 'm/obj', slide: 's1', parts: [[2], [4], [6]], places }],
  }
  const slides = [{ layout: 'design', design: 'team', title: 'Us', places: [{ text: 'Ann Lee' }, { text: 'Bo Ray' }] }]
  const fewer = inFewerParts({ deck: { title: '', theme: 'clarity', slides } as unknown as DeckSpec, template })
  const frames = await readTemplateFrames(template, usualPage, paint)
  const asked = fewer.deck.slides.flatMap(slide => (slide.layout === 'design' ? slide.design : []))
  const read = await readDesigns(fewer.template, { names: asked, frames, page: usualPage }, paint)
  const [two] = [...read.values()]
  // Left edges are compared here, not middles: a portrait is 180 wide and a name 200, and both
  // begin at the same x. The portraits are looked for in `under` of what `filled` returns, not in
  // `behind`.
  const [, ...texts] = two?.places.map(({ outer }) => outer.x) ?? []
  const shown = two?.filled?.([], []).under.flatMap(one => (one.t === 'image' ? [[one.src, one.x]] : []))
  expect(shown).toEqual(texts.map((x, i) => [`tpl:${i}.png`, expect.closeTo(x)]))
})

test('cards that pictures fill from side to side stay as wide as these, in the middle, each with its own', async () => {
  // A picture lies 1 inside each edge of its card, 278 of 280, so it would no longer fill a wider
  // one.
  const cards = [0, 1, 2].flatMap(i => [
    block([40 + 300 * i, 120, 280, 300]),
    picture(`p${i}`, [41 + 300 * i, 121, 278, 160]),
    words('Box', [60 + 300 * i, 300, 240, 60]),
  ])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Three'), ...cards])
  const signs = [2, 5, 8]
  const places = [0, 3, 6, 9, ...signs].map(order => {
    const kind = signs.includes(order) ? ('picture' as const) : order ? ('text' as const) : ('title' as const)
    return { kind, order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: { 'a.png': '', 'b.png': '', 'c.png': '' } },
    slides: [{ part: 's1', layout: 'm/obj', rels: { p0: 'a.png', p1: 'b.png', p2: 'c.png' }, xml }],
    designs: [{ name: 'boxes', part: 'm/obj', slide: 's1', parts: [[3], [6], [9]], signs, places }],
  }
  const slides = [{ layout: 'design', design: 'boxes', title: 'Two', places: [{ text: 'Barn' }, { text: 'Tawny' }] }]
  const fewer = inFewerParts({ deck: { title: '', theme: 'clarity', slides } as unknown as DeckSpec, template })
  const frames = await readTemplateFrames(template, usualPage, paint)
  const names = fewer.deck.slides.flatMap(slide => (slide.layout === 'design' ? slide.design : []))
  const [two] = (await readDesigns(fewer.template, { names, frames, page: usualPage }, paint)).values()
  const shown = two?.behind?.flatMap(one => (one.t === 'image' ? [[one.src, Math.round(one.x), one.w]] : []))
  // Two cards of 280 with a gap of 20 take 580. In the middle of a page 960 wide they begin at
  // (960 - 580) / 2 = 190 and at 490, and the pictures 1 further in.
  expect(shown).toEqual([
    ['tpl:a.png', 191, 278],
    ['tpl:b.png', 491, 278],
  ])
})

const drawnArch =
  '<a:custGeom><a:pathLst><a:path w="160" h="200"><a:moveTo><a:pt x="0" y="200"/></a:moveTo><a:lnTo><a:pt x="0" y="80"/></a:lnTo><a:arcTo wR="80" hR="80" stAng="10800000" swAng="10800000"/><a:lnTo><a:pt x="160" y="200"/></a:lnTo><a:close/></a:path></a:pathLst></a:custGeom>'
const readyArch =
  '<a:prstGeom prst="round2SameRect"><a:avLst><a:gd name="adj1" fmla="val 50000"/><a:gd name="adj2" fmla="val 0"/></a:avLst></a:prstGeom>'

test.each([
  ['drawn freely', drawnArch],
  ['ready-made', readyArch],
])('arches that are %s keep their shape, and the dates in them stay there', async (_, arch) => {
  const steps = [0, 1, 2].flatMap(i => [
    shape(`${xfrm([40 + 300 * i, 120, 160, 200])}${arch}${fill('205040')}`),
    words('May', [90 + 300 * i, 260, 60, 30]),
    words('Owls', [40 + 300 * i, 340, 180, 80]),
  ])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Dates'), ...steps])
  // Arch, date and words make up a step, and a part names only the last two: 2 and 3, 5 and 6, 8
  // and 9. The places cover the first two parts, in line with `shown`.
  const parts = [0, 1, 2].map(i => [3 * i + 2, 3 * i + 3])
  const places = [0, ...parts.slice(0, 2).flat()].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'dates', part: 'm/obj', slide: 's1', parts, places, shown: 2 }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = (await readDesigns(template, { names: ['dates'], frames, page: usualPage }, paint)).get('dates')
  const [, date, under, next] = read?.places.map(({ outer }) => outer) ?? []
  expect(under?.w).toBeGreaterThan(300)
  const arches = read?.behind?.flatMap(one => ('w' in one && 'x' in one && one.w < 900 ? [{ x: one.x, w: one.w }] : []))
  // A date began 90 - 40 = 50 right of its arch and must still do so. The arch stays 160 wide
  // although the words under it, 180 before, have grown to more than 300.
  expect(arches).toEqual([date, next].map(one => near({ x: (one?.x ?? 0) - 50, w: 160 })))
})

test('of the lines over three parts, two get as wide as the parts that are left', async () => {
  const steps = [0, 1, 2].flatMap(i => [
    block([40 + 300 * i, 120, 280, 3]),
    words('Owls', [40 + 300 * i, 136, 280, 80]),
  ])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Three'), ...steps])
  const places = [0, 2, 6].map(order => ({ kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }))
  // `parts` lists those to be shown first, so the middle part, shape 4, is at the end and left
  // out, and `order` tells that the last two have changed places.
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'two', part: 'm/obj', slide: 's1', parts: [[2], [6], [4]], places, shown: 2, order: [0, 2, 1] }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = await readDesigns(template, { names: ['two'], frames, page: usualPage }, paint)
  const lines = read.get('two')?.behind?.flatMap(one => (one.t === 'rect' && one.h < 8 ? [[one.x, one.w]] : []))
  // The lines get the width of their parts: between 40 and 920, with a gap of 20, that is (880 -
  // 20) / 2 = 430.
  expect(lines).toEqual([
    [40, 430],
    [490, 430],
  ])
})

test('of four dates above and below a line in turn, three stay in order, each with its dot, and the line ends where it did', async () => {
  const drawn = (form: string, box: [number, number, number, number]) =>
    shape(`${xfrm(box)}<a:prstGeom prst="${form}"/>${fill('205040')}`)
  const steps = [0, 1, 2, 3].flatMap(i => [
    drawn('ellipse', [120 + 200 * i, 270, 20, 20]),
    words('May', [40 + 200 * i, i % 2 ? 310 : 170, 180, 80]),
  ])
  // The line goes from the middle of the first dot, 130, to that of the last, 730. It is drawn
  // before the dots, so it is shape 1, and the texts have the odd indexes from 3 on.
  const line = drawn('rect', [130, 276, 600, 8])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Dates'), line, ...steps])
  const parts = [[3], [5], [7], [9]]
  const places = [0, 3, 5, 7].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'dates', part: 'm/obj', slide: 's1', parts, places, shown: 3, isFixed: true }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = (await readDesigns(template, { names: ['dates'], frames, page: usualPage }, paint)).get('dates')
  const said = read?.places.slice(1).map(({ outer }) => [outer.x + outer.w / 2, outer.y]) ?? []
  expect(said.map(([, y]) => Math.round(y ?? 0))).toEqual([170, 310, 170])
  const middles = said.map(([x = 0]) => Math.round(x))
  const dots = read?.behind?.flatMap(one => (one.t === 'ellipse' ? Math.round(one.x + one.w / 2) : []))
  expect(dots).toEqual(middles)
  const ends = read?.behind?.flatMap(one => (one.t === 'rect' && one.h < 9 ? [one.x, one.x + one.w] : []))
  // With the fourth dot gone, the line has to end at the middle of the third, or it would run on
  // past the last date.
  expect(ends?.map(Math.round)).toEqual([middles[0], middles[2]])
})

test('beside a map, a row of its list that is gone takes its bar along, and no country', async () => {
  // Four shapes for each country: its area, its label, and in the list a bar and a row of words. A
  // part names the label and the words, so the design mentions neither area nor bar.
  const rows = [0, 1, 2].flatMap(i => [
    block([60 + 70 * i, 300 - 80 * i, 70 + 10 * i, 70]),
    words('East', [70 + 70 * i, 320 - 80 * i, 40, 20]),
    block([500, 120 + 60 * i, 6, 40]),
    words('Owls', [516, 120 + 60 * i, 200, 40]),
  ])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Where'), ...rows])
  const parts = [0, 1, 2].map(i => [4 * i + 2, 4 * i + 4])
  const places = [0, ...parts.slice(0, 2).flat()].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'map', part: 'm/obj', slide: 's1', parts, places, shown: 2, isFixed: true }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = (await readDesigns(template, { names: ['map'], frames, page: usualPage }, paint)).get('map')
  const drawn = read?.behind?.flatMap(one => (one.t === 'rect' ? Math.round(one.w) : []))
  // The widths tell the shapes apart: 70, 80 and 90 are countries, 6 is a bar. The third country
  // is still drawn, while the bar beside the row that went is not.
  expect(drawn).toEqual([70, 6, 80, 6, 90])
})

test('of dates in arrows that reach into each other, with texts over and under them, three fill the row, each with its line', async () => {
  // The arrows are 235 wide but only 215 apart, so neighbours overlap by 20, and the four reach
  // from 40 to 40 + 645 + 235 = 920. A line stands at the middle of its arrow and leads up to the
  // text on even steps, down to it on odd ones.
  const steps = [0, 1, 2, 3].flatMap(i => [
    words('2026', [40 + 215 * i, 270, 235, 50]),
    block([157 + 215 * i, i % 2 ? 320 : 246, 1, 24]),
    words('Owls', [40 + 215 * i, i % 2 ? 350 : 140, 220, 100]),
  ])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Dates'), ...steps])
  const parts = [0, 1, 2, 3].map(i => [3 * i + 1, 3 * i + 3])
  const places = [0, ...parts.slice(0, 3).flat()].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'dates', part: 'm/obj', slide: 's1', parts, places, shown: 3, isFixed: true }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = (await readDesigns(template, { names: ['dates'], frames, page: usualPage }, paint)).get('dates')
  const arrows = read?.places.filter((_, i) => i % 2).map(({ outer }) => outer) ?? []
  expect([arrows[0]?.x, (arrows[2]?.x ?? 0) + (arrows[2]?.w ?? 0)].map(x => Math.round(x ?? 0))).toEqual([40, 920])
  const lines = read?.behind?.flatMap(one => (one.t === 'rect' && one.w < 2 ? one.x : [])) ?? []
  // The left edge of a line is compared with the middle of its arrow. Dividing by 4 before
  // rounding lets them differ a little, as 157 and 157.5 did in the drawing.
  expect(lines.map(x => Math.round(x / 4))).toEqual(arrows.map(({ x, w }) => Math.round((x + w / 2) / 4)))
})

test('discs over the words of each part go with these, and arrows stay between them', async () => {
  const drawn = (x: number, y: number, w: number, h: number, form: string) =>
    shape(`${xfrm([x, y, w, h])}<a:prstGeom prst="${form}"/>${fill('205040')}`)
  // Disc and words share the middle 125 + 220 * i, and the middle of an arrow, 235 + 220 * i, lies
  // halfway to the next part.
  const steps = [0, 1, 2, 3].flatMap(i => [
    drawn(75 + 220 * i, 120, 100, 100, 'ellipse'),
    words('Owls', [40 + 220 * i, 240, 170, 80]),
  ])
  const arrows = [0, 1, 2].map(i => drawn(205 + 220 * i, 160, 60, 20, 'rect'))
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Four'), ...steps, ...arrows])
  // The third part, shape 6, is listed last and left out with `shown` at 3, so the gap opens
  // inside the row and not at its end.
  const parts = [[2], [4], [8], [6]]
  const places = [0, 2, 4, 8].map(order => ({
    kind: order ? ('text' as const) : ('title' as const),
    order,
    letters: 40,
  }))
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'three', part: 'm/obj', slide: 's1', parts, places, shown: 3 }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = await readDesigns(template, { names: ['three'], frames, page: usualPage }, paint)
  const middles = (type: 'ellipse' | 'rect') =>
    read.get('three')?.behind?.flatMap(one => (one.t === type ? Math.round(one.x + one.w / 2) : []))
  const [first = 0, second = 0, third = 0] =
    read
      .get('three')
      ?.places.slice(1)
      .map(({ outer }) => outer.x + outer.w / 2) ?? []
  expect(middles('ellipse')).toEqual([first, second, third].map(Math.round))
  // Two arrows are left for three parts. They are measured against the new middles of their
  // neighbours, so they have to move with these and not keep their old places.
  expect(middles('rect')).toEqual([(first + second) / 2, (second + third) / 2].map(Math.round))
})

test('parts that lines join up and down stay where they are, and the last one goes with its line', async () => {
  const at = (i: number) => [40 + 220 * i, i % 2 ? 140 : 240] as const
  const steps = [0, 1, 2, 3].map(i => words('Owls', [...at(i), 140, 80]))
  const links = [0, 1, 2].map(i => block([185 + 220 * i, 180, 70, 80]))
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Four'), ...steps, ...links])
  const places = [0, 1, 2, 3].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [
      { name: 'path', part: 'm/obj', slide: 's1', parts: [[1], [2], [3], [4]], places, shown: 3, isLinked: true },
    ],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = (await readDesigns(template, { names: ['path'], frames, page: usualPage }, paint)).get('path')
  // Three parts could fill the row, but with `isLinked` and lines that go up and down they keep
  // their old corners. Of the links at 185, 405 and 625 the last one goes, as it led to the fourth
  // part.
  expect(read?.places.slice(1).map(({ outer }) => [outer.x, outer.y].map(Math.round))).toEqual([0, 1, 2].map(at))
  expect(read?.behind?.flatMap(one => (one.t === 'rect' && one.w < 100 ? Math.round(one.x) : []))).toEqual([185, 405])
})

test('of three people under another, two fill the row, each with the line that leads there', async () => {
  const people = [0, 1, 2].map(i => words('Owls', [40 + 300 * i, 240, 280, 80]))
  // Turned by a quarter, as programs draw lines with bends: from the middle of the one above to the middle of each.
  const line = (at: At, turn: string) =>
    shape(`${xfrm(at, turn)}<a:prstGeom prst="bentConnector3"/><a:ln w="12700">${fill('808080')}</a:ln>`)
  // The first box has its middle at 330, 205. Turned by a quarter, its 70 by 300 cover 180 to 480
  // across and 170 to 240 down: from the middle of the first person to that of the one above, and
  // from the bottom of the upper box to the top of the lower ones. The second is a straight line
  // down, and the third mirrors the first.
  const lines = [
    line([295, 55, 70, 300], 'rot="5400000"'),
    line([445, 205, 70, 0], 'rot="5400000"'),
    line([595, 55, 70, 300], 'rot="16200000" flipH="1"'),
  ]
  const above = words('Owls', [380, 100, 200, 70])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Three'), above, ...people, ...lines])
  const places = [0, 1, 2, 3].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'people', part: 'm/obj', slide: 's1', parts: [[2], [3], [4]], places, shown: 2, isLinked: true }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = (await readDesigns(template, { names: ['people'], frames, page: usualPage }, paint)).get('people')
  expect(read?.places.slice(2).map(({ outer: { x, w } }) => [x, w].map(Math.round))).toEqual([
    [40, 430],
    [490, 430],
  ])
  // From the middle of the one to that of the other.
  const reaches = read?.behind?.flatMap(one => (one.t === 'draw' ? [[one.x, one.x + one.w].map(Math.round)] : []))
  // The new middles are 40 + 215 = 255 and 490 + 215 = 705, and the one above stays at 480. The
  // drawn boxes reach 1 further at each end.
  expect(reaches).toEqual([
    [254, 481],
    [479, 706],
  ])
})

test.each([
  [3, [61, 300, 2]],
  [2, [61]],
])('arrows that wind through two rows end with the last of %i parts', async (shown, left) => {
  const at = (i: number) => [40 + 300 * (i % 2), 100 + 200 * Math.floor(i / 2)] as const
  const steps = [0, 1, 2, 3].map(i => words('Owls', [...at(i), 200, 100]))
  const arrow = (x: number, y: number, w: number, h: number) => block([x, y, w, h])
  // From the first to the second, on to the next row in two strokes, and from the third to the fourth.
  const arrows = [arrow(260, 140, 61, 20), arrow(140, 240, 300, 2), arrow(439, 205, 2, 35), arrow(260, 340, 64, 20)]
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Four'), ...steps, ...arrows])
  const parts = [[1], [2], [3], [4]]
  const places = [0, ...parts.flat().slice(0, shown)].map(order => {
    return { kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }
  })
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'steps', part: 'm/obj', slide: 's1', parts, places, shown, isGrid: true, isChain: true }],
  }
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = await readDesigns(template, { names: ['steps'], frames, page: usualPage }, paint)
  const widths = read.get('steps')?.behind?.flatMap(one => (one.t === 'rect' && one.w < 400 ? Math.round(one.w) : []))
  // Three parts lose only the last arrow, 64 wide. Two lose both strokes that lead to the next row
  // as well, so strokes that make up one way go together.
  expect(widths).toEqual(left)
})

test('the bars of a finished slide are as long as new numbers say, and shapes that cannot be tell of it', async () => {
  const bars = [300, 120].flatMap((length, i) => [
    shape(`${xfrm([100, 200 + 100 * i, length, 40])}<a:prstGeom prst="rect"/>${fill('205040')}`),
    words(`${length} g`, [100 + length, 200 + 100 * i, 90, 40]),
  ])
  const emu = 12700
  // The start and length of a bar are given in EMU, 12700 to a point, and `place` names its label,
  // the shape right behind it.
  const barAt = (order: number, w: number) => ({ order, place: order + 1, x: 100 * emu, w: w * emu, words: [] })
  const places = [0, 2, 4].map(order => ({ kind: order ? ('text' as const) : ('title' as const), order, letters: 40 }))
  const drawn = { places: [2, 4], bars: [barAt(1, 300), barAt(3, 120)] }
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Milk'), ...bars])
  const template = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'bars', part: 'm/obj', slide: 's1', places, drawn }],
  }
  const slides = [
    ['10 l', '5 l'],
    ['much', 'little'],
  ].map(said => {
    return { layout: 'design', design: 'bars', title: 'Tea', places: said.map(text => ({ text })) }
  })
  // Each bar has words here, but the two slides say different things, and each gets a design name
  // of its own, so that `read` holds one result for each slide.
  const job = inFewerParts({ deck: { title: '', theme: 'clarity', slides } as unknown as DeckSpec, template })
  const names = job.deck.slides.flatMap(slide => (slide.layout === 'design' ? slide.design : []))
  const frames = await readTemplateFrames(template, usualPage, paint)
  const read = await readDesigns(job.template, { names, frames, page: usualPage }, paint)
  const found = [...read.values()].map(({ behind, showsOldNumbers }) => {
    return [...(behind?.flatMap(one => (one.t === 'rect' ? Math.round(one.w) : [])) ?? []), showsOldNumbers]
  })
  // 10 and 5 are as 2 to 1: the longer bar stays at 300, and the other goes from 120 to 150. Words
  // without numbers give no length, so those bars stay as drawn and `showsOldNumbers` is true.
  expect(found).toEqual([
    [300, 150, false],
    [300, 120, true],
  ])
})
