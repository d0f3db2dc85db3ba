/*
 * Checks where titles, subtitles, names, dates and section numbers end up when a deck meets a
 * company's template. Each test builds frames from a few template shapes or alters the read ones
 * by hand, sends a deck of one slide through layoutDeck, and looks up the drawn elements by kind,
 * name or text. Some replace TextMeasurer's methods, so that widths and line counts come from
 * simple sums and not from a font; expected numbers then follow from the boxes in the test.
 */
import { expect, test, vi } from 'vitest'
import {
  type At,
  block,
  fill,
  placeholder,
  shape,
  textBody,
  words,
  xfrm,
} from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { type SlideElement, usualPage } from '../../../../shared/slides/elements'
import type { TemplateFrames } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '..'
import { TextMeasurer } from '../pieces/measurer'
import { onPlate } from '../pieces/plates'

/**
 * A filled rectangle with words of size 14 in it, which is what the layout has to recognise as a
 * plate to write on.
 */
const field = (text: string, at: At) =>
  shape(`${xfrm(at)}<a:prstGeom prst="rect"/>${fill('0062A8')}`, textBody(text, 14))

const coverOf = (said: object, frames: TemplateFrames) => slideOf({ layout: 'title', ...said }, frames)

/**
 * Goes through the same layoutDeck as a whole deck, so template theme and slide layout are tested
 * together. The cast lets a test give only the fields it is about.
 */
function slideOf(slide: object, frames: TemplateFrames): SlideElement[] {
  const deck = { title: 'Mice', slides: [slide] } as unknown as DeckSpec
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  return layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides[0]?.els ?? []
}

test.each([
  ['to both sides over an ornament', [354, 566], [block([440, 476, 40, 4], '0062A8')]],
  ['to the right', [400, 612], [block([100, 476, 40, 4], '0062A8')]],
])('a field for the names on a cover grows %s', async (_, ends, ornament) => {
  // The fixture's words are plain text; the added placeholder type marks them as the slide's
  // title.
  const title = words('Owls at night', [100, 100, 700, 80], 48).replace('<p:nvPr>', '<p:nvPr><p:ph type="title"/>')
  // Every text counts as 200 px wide, which is more than the field's 120, so it has to grow.
  vi.spyOn(TextMeasurer.prototype, 'width').mockReturnValue(200)
  const shapes = [title, field('Spring', [400, 440, 120, 30]), ...ornament]
  const frames = await framesOf(design('m', { ...plain, title: plain.obj }), [{ shapes, layout: 'm/title' }])
  const els = coverOf({ title: 'Mice', authors: 'Mia Mouse, Otto Otter and Olga Owl' }, frames)
  const written = els.flatMap(one => (one.t === 'text' && one.name === onPlate ? [one] : []))
  const [{ x, w } = usualPage] = written
  // The field spans 400 to 520, with its middle at 460, and both results are 212 wide. Over the
  // ornament, whose middle is 460 too, it grows evenly to 354 and 566; with the ornament far to
  // the left, its left edge stays at 400.
  expect([x, x + w]).toEqual(ends)
})

test('the day stands in its own place on a cover, or under the names where these would run into it', async () => {
  // The names' place covers 300 to 360. A day at 420 is clear of it, one at 324 lies inside it.
  const placeFor = (day: number) => [
    placeholder('ctrTitle', [100, 100, 700, 80]),
    placeholder('subTitle', [100, 300, 700, 60]),
    placeholder('dt', [100, day, 700, 30], 'Day'),
  ]
  vi.spyOn(TextMeasurer.prototype, 'width').mockReturnValue(600)
  // One line for each paragraph, whatever the width, so that heights depend on nothing but the
  // number of paragraphs.
  vi.spyOn(TextMeasurer.prototype, 'text').mockImplementation((paras, w, look) => {
    return { ...look, paras, w, h: paras.length * look.line }
  })
  const datesOn = async (day: number) => {
    const frames = await framesOf(design('m', { ...plain, title: placeFor(day) }))
    // The year is in no other field, so searching the elements for it finds the date alone.
    const said = { title: 'Mice', subtitle: 'At night', authors: 'Mia Mouse', date: '7 May 2027' }
    return coverOf(said, frames).flatMap(one =>
      one.t === 'text' && JSON.stringify(one).includes('2027') ? one.name : [],
    )
  }
  // Whole lists are compared, so a date drawn in both places would fail as much as a missing one.
  expect([await datesOn(420), await datesOn(324)]).toEqual([['Date'], ['Authors']])
})

test('where the cover has an empty text parallel to its slanting title, the small words slant with it', async () => {
  // Rotation is written in 60,000ths of a degree: 21,120,000 is 352 degrees, a slant of 8 degrees
  // upwards to the right.
  const aslant = (shape: string) => shape.replace('<a:xfrm ', '<a:xfrm rot="21120000" ')
  const title = aslant(placeholder('title', [40, 210, 860, 150]))
  // The second text holds only a blank. It says nothing itself, but shows where, and at which
  // slant, small words belong.
  const shapes = [title, aslant(words(' ', [58, 336, 840, 60], 32))]
  const frames = await framesOf(design('m', { ...plain, title: plain.obj }), [{ shapes, layout: 'm/title' }])
  const els = coverOf({ title: 'Mice', subtitle: 'At night', authors: 'Mia Mouse' }, frames)
  const [heading, below] = els.flatMap(one => (one.t === 'text' ? [one] : []))
  // Subtitle and author share that one slanting text as two paragraphs.
  expect([heading?.turn, below?.turn, below?.paras.length]).toEqual([352, 352, 2])
  expect(below?.y).toBeGreaterThan(336)
  // A title in two lines grows away from them.
  const measuring = vi.spyOn(TextMeasurer.prototype, 'text')
  // From here on each block is two lines high, however short its words are, which stands in for a
  // title that wraps.
  measuring.mockImplementation((paras, w, look) => ({ ...look, paras, w, h: 2 * look.line }))
  const [longer] = coverOf({ title: 'Mice and what they find', subtitle: 'At night' }, frames).flatMap(one =>
    one.t === 'text' ? [one] : [],
  )
  measuring.mockRestore()
  // More than 15 px higher than the title of one line: the added line has to go up, as the small
  // words are below.
  expect(longer?.y).toBeLessThan((heading?.y ?? 0) - 15)
})

test('what a talk is about stands over who gives it and where, in larger letters', async () => {
  // A place 160 high has room for four lines, so nothing forces the names into one row.
  const layout = [placeholder('ctrTitle', [100, 150, 760, 80]), placeholder('subTitle', [100, 260, 760, 160])]
  const frames = await framesOf(design('m', { ...plain, title: layout }))
  const said = { title: 'Mice', subtitle: 'At night', authors: 'Mia Mouse', affiliation: 'Barn', date: '5 May 2027' }
  const texts = coverOf(said, frames).flatMap(one => (one.t === 'text' ? [one] : []))
  const [about, names] = ['Subtitle', 'Authors'].map(name => texts.find(one => one.name === name))
  // Author, affiliation and date keep a line each, apart from the subtitle.
  expect([about?.paras.length, names?.paras.length]).toEqual([1, 3])
  // In fitSmallWords the lower rank takes 0.75 of the size, rounded: a subtitle of 20 puts the
  // names at 15.
  expect((names?.size ?? 0) / (about?.size ?? 1)).toBeCloseTo(0.75)
})

test('whom to ask stands apart from a broken line above it', async () => {
  const text = vi.spyOn(TextMeasurer.prototype, 'text')
  // Each block is one line higher than its paragraphs, as if one of them were broken, so none
  // passes for unbroken at any size.
  text.mockImplementation((paras, w, look) => ({ ...look, paras, w, h: (paras.length + 1) * look.line }))
  const layout = [placeholder('ctrTitle', [100, 150, 760, 80]), placeholder('subTitle', [100, 260, 760, 160])]
  const frames = await framesOf(design('m', { ...plain, title: layout }))
  const els = slideOf({ layout: 'end', title: 'Mice', subtitle: 'At night', contact: 'Mia Mouse' }, frames)
  // Restored before the expectations, so that a failing one doesn't leave the spy behind.
  text.mockRestore()
  const below = els.find(one => one.t === 'text' && one.name === 'Subtitle')
  const [first, next] = below?.t === 'text' ? below.paras : []
  // The first paragraph starts flush with its place; the contact gets a gap before it. Half the
  // letters' size is usual in inOnePlace, which is 10 at a size of 20.
  expect([first?.before ?? 0, (next?.before ?? 0) > 6]).toEqual([0, true])
})

test('what stands under a title of one line stands close to it, though the template has room for three', async () => {
  // A string pattern is replaced once only, so these settings reach the first body and the first
  // paragraph of a placeholder.
  const styled = (shape: string, settings: string) =>
    shape.replace('<a:bodyPr', `<a:bodyPr ${settings}`).replace('<a:p>', '<a:p><a:pPr algn="ctr"/>')
  // The title's place is 200 high but anchored at the top, so a title of one line leaves most of
  // it empty below.
  const title = styled(placeholder('ctrTitle', [100, 100, 760, 200]), 'anchor="t"')
  const layout = [title, styled(placeholder('subTitle', [100, 310, 760, 160]), 'anchor="t"')]
  const frames = await framesOf(design('m', { ...plain, title: layout }))
  const els = coverOf({ title: 'Mice', subtitle: 'At night', authors: 'Mia Mouse', date: '5 May 2027' }, frames)
  const [, about, names] = els.flatMap(one => (one.t === 'text' ? [one] : []))
  // The template's own place starts at 310; anything under 190 shows that the subtitle has moved
  // up into the title's unused room.
  expect(about?.y).toBeLessThan(190)
  // Names keep the subtitle's left edge and width, without which centred lines would have
  // different middles.
  expect([names?.x, names?.w]).toEqual([about?.x, about?.w])
})

test('a white strip that a program left behind the words under a title is not drawn, and one in a colour is', async () => {
  const stripOf = async (color: string) => {
    // The highlight sits in the list style, as a default for the first level, and not on a run. It
    // goes in before the first paragraph, where the format expects it.
    const highlight = `<a:lstStyle><a:lvl1pPr><a:defRPr><a:highlight><a:srgbClr val="${color}"/></a:highlight></a:defRPr></a:lvl1pPr></a:lstStyle>`
    const sub = placeholder('subTitle', [100, 260, 760, 100]).replace('<a:p>', `${highlight}<a:p>`)
    const layout = [block([0, 0, 960, 540], '102030'), placeholder('ctrTitle', [100, 150, 760, 80]), sub]
    const els = coverOf(
      { title: 'Mice', subtitle: 'At night' },
      await framesOf(design('m', { ...plain, title: layout })),
    )
    // The inner array keeps an entry for a subtitle without highlight, so it can be told from a
    // subtitle that is missing.
    return els.flatMap(one => (one.t === 'text' && one.name === 'Subtitle' ? [one.highlight] : []))
  }
  expect([await stripOf('FFFFFF'), await stripOf('FFCC00')]).toEqual([[undefined], ['#FFCC00']])
})

test('a line on a photograph stands on the field that its place has there, which is not drawn without it', async () => {
  const photograph = block([0, 0, 960, 540], '8060B0')
  // Both places bring a white rectangle of their own, over a page filled edge to edge.
  const place = (type: string, at: At) =>
    shape(`${xfrm(at)}<a:prstGeom prst="rect"/>${fill('FFFFFF')}`, textBody(''), `<p:ph type="${type}"/>`)
  const secHead = [photograph, place('title', [60, 320, 400, 90]), place('body', [60, 410, 400, 80])]
  const frames = await framesOf(design('m', { ...plain, secHead }))
  const fieldsWith = (said: object) => {
    const els = slideOf({ layout: 'section', title: 'Owls', ...said }, frames)
    // The width limit leaves out white areas as wide as the page; the places' fields are 400 wide.
    return els.flatMap(one => (one.t === 'rect' && one.fill === '#FFFFFF' && one.w < 500 ? Math.round(one.y) : []))
  }
  // Without a subtitle only the title's field at 320 remains, since an empty white box at 410
  // would cover the picture for nothing.
  expect([fieldsWith({ subtitle: 'In six months' }), fieldsWith({})]).toEqual([[320, 410], [320]])
})

test("a section's number ends clearly before its title, though the template's place for it reaches further", async () => {
  const frames = await framesOf(design('m', plain))
  const title = { x: 200, y: 150, w: 600, h: 200, size: 80 }
  // The mark reaches from 48 to 258, well into the title that starts at 200.
  const mark = { x: 48, y: 150, w: 210, h: 150, size: 140, italic: true, align: 'l' as const }
  // Built from the content frame by hand, so the numbers above reach the layout as they stand.
  const section = { ...frames.content, role: 'section' as const, title, mark }
  const numberOn = (own: typeof section) =>
    slideOf({ layout: 'section', number: '02', title: 'Owls' }, { ...frames, section: own }).find(
      one => one.t === 'text' && one.paras[0]?.runs[0]?.text === '02',
    )
  // 48 + 132 is 180, which leaves 20 px before the title.
  expect(numberOn(section)).toMatchObject({ x: 48, w: 132, paras: [{ runs: [{ text: '02', italic: true }] }] })
  // A see-through mark may lie behind the title, so the number is then expected as a watermark
  // with the same alpha.
  const faint = { ...section, mark: { ...mark, alpha: 0.14 } }
  expect(numberOn(faint)).toMatchObject({ name: 'Watermark', alpha: 0.14 })
})

test('a few words are not lost in small letters under a large title, where their place holds larger ones', async () => {
  const frames = await framesOf(design('m', plain))
  const text = vi.spyOn(TextMeasurer.prototype, 'text')
  text.mockImplementation((paras, w, look) => ({ ...look, paras, w, h: paras.length * look.line }))
  // For a title of 66, sizeUnder aims at 20: 0.3 of it is 19.8, below the least aim of 20.
  const title = { x: 60, y: 60, w: 700, h: 100, size: 66 }
  const sizeIn = (h: number) => {
    // The template asks for 12, and only the height of the place differs between the two runs.
    const sub = { x: 60, y: 200, w: 300, h, size: 12 }
    const cover = { ...frames.content, role: 'cover' as const, title, sub }
    const els = coverOf({ title: 'Mice', subtitle: 'At night' }, { ...frames, cover })
    return els.flatMap(one => (one.t === 'text' && one.name === 'Subtitle' ? one.size : []))
  }
  const sizes = [90, 15].map(sizeIn)
  text.mockRestore()
  // At a line height of 1.25, letters of 20 need 25 px, which 90 holds and 15 doesn't. Even 13
  // needs about 16, so the low place keeps its 12.
  expect(sizes).toEqual([[20], [12]])
})
