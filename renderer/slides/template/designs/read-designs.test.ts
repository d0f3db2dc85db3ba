/*
 * Checks what readDesigns makes of small templates built in memory from shape XML. A test lays out
 * master, layouts and slides, lists `designs` whose places point at shapes by `order`, and looks
 * up results by the design's name; some first pass on the `frames` that readTemplateFrames reads.
 * Boxes are in points on a page of 960 by 540, which is 12192000 by 6858000 EMU at 12700 a point.
 * With a `slide`, `order` counts that slide's shapes from 0, without one only the layout's
 * placeholders. The tests share helpers but no state.
 */
import { expect, test } from 'vitest'
import {
  background,
  block,
  fill,
  picture as pictureShape,
  placeholder,
  shape,
  sheet,
  textBody,
  words,
  xfrm,
} from '../../../../shared/office/template.fixture'
import { contrast } from '../../../../shared/slides/colors'
import { usualPage } from '../../../../shared/slides/elements'
import type { TemplateDesign } from '../../../../shared/slides/template'
import { readTemplateFrames } from '../frames'
import { design, near, paint, plain, rels } from '../template.fixture'
import { readDesigns } from './read-designs'

const picture = (id: string) => `<p:bg><p:bgPr><a:blipFill><a:blip r:embed="${id}"/></a:blipFill></p:bgPr></p:bg>`
/**
 * Both are named, as Latin letters and Japanese ones take their typeface from different elements.
 */
const face = '<a:latin typeface="Meiryo"/><a:ea typeface="Meiryo"/>'

test('where a company has background and typefaces only on its slides, every design has them, also one that none is in', async () => {
  const places = [placeholder('title'), placeholder('body')]
  // Slide 0 alone has the photograph and the title layout. The other three share one picture on
  // `m/obj`, so that is the usual ground.
  const slides = ['photo', 'other', 'other', 'other'].map((ground, i) => {
    const shapes = [
      placeholder('title', undefined, `検査の記録と${i}`),
      placeholder('body', undefined, '二回の検査 twice'),
    ]
    // The typeface goes into the runs themselves, so it can be found only by looking at what the
    // slides' words wear.
    const written = shapes.map(shape => shape.replaceAll('<a:r>', `<a:r><a:rPr>${face}</a:rPr>`))
    return { part: `s${i}`, layout: i ? 'm/obj' : 'm/title', rels, xml: sheet('sld', written, { bg: picture(ground) }) }
  })
  // No slide uses `twoObj`, so what it gets has to come from slides of other layouts.
  const names = ['title', 'obj', 'twoObj']
  const parts = {
    ...design('m', { title: places, obj: places, twoObj: places }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides,
    media: { 'photo.png': 'data:,', 'other.png': 'data:,' },
    designs: names.map(name => ({
      name,
      part: `m/${name}`,
      places: [0, 1].map(order => ({ kind: order ? ('text' as const) : ('title' as const), order, letters: 99 })),
    })),
  }
  const frames = await readTemplateFrames(parts, usualPage, paint)
  const designs = await readDesigns(parts, { names, frames, page: usualPage }, paint)
  // The background is looked at twice, as it is drawn (`under`) and as XML (`copy.bg`). Both have
  // to name the same picture, or the drawn page and the written one would differ.
  const seen = [...designs.values()].map(({ frame, places }) => [
    frame.under[0],
    frame.copy?.bg?.match(/r:embed="(\w+)"/)?.[1],
    places.map(({ own }) => own?.face),
  ])
  const meiryo = { latin: 'Meiryo', ea: 'Meiryo' }
  // In the order of `names`: the title layout has its own photograph, `obj` the picture of its
  // three slides, and `twoObj` borrows that one.
  expect(seen).toEqual(
    ['photo', 'other', 'other'].map(ground => [
      expect.objectContaining({ src: `tpl:${ground}.png` }),
      ground,
      [meiryo, meiryo],
    ]),
  )
})

test('content has the colours of the ground that it stands on, and not of the panel with a text beside it', async () => {
  // The dark panel spans x 0 to 300. The text, at 20 to 280, is wholly on it, while the content
  // starts at 340 on the bare page.
  const [text, content] = [placeholder('body', [20, 200, 260, 200]), placeholder('body', [340, 40, 580, 440])]
  const parts = {
    ...design('m', {
      obj: [block([0, 0, 300, 540], '102030'), placeholder('title', [20, 40, 260, 80]), text, content],
    }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [],
    media: {},
    designs: [
      {
        name: 'Beside',
        part: 'm/obj',
        places: (['title', 'text', 'content'] as const).map((kind, i) => ({ kind, order: i, letters: 99 })),
      },
    ],
  }
  const frames = await readTemplateFrames(parts, usualPage, paint)
  const designs = await readDesigns(parts, { names: ['Beside'], frames, page: usualPage }, paint)
  // One set of colours serves the whole frame, so it has to follow the content's place; with the
  // panel's, this would be #102030.
  expect(designs.get('Beside')?.frame.colors?.background).toBe('#FFFFFF')
})

test('a logo that each slide of a layout has is on new ones, too, and none that one of them shows or that the layout has', async () => {
  const logo = pictureShape('photo', [640, 40, 160, 60])
  // Each array after the first holds one slide's extra shapes, so their count is the number of
  // slides on the layout.
  const logosWith = (onLayout: string[], ...slides: string[][]) =>
    logosIn(design('m', { obj: [placeholder('title'), ...onLayout] }), 'm/obj', slides)
  const logosIn = async (sheets: TemplateDesign, layout: string, slides: string[][]) => {
    const parts = {
      ...sheets,
      size: { cx: 12192000, cy: 6858000 },
      others: [],
      slides: slides.map((more, i) => {
        return { part: `s${i}`, layout, rels, xml: sheet('sld', [placeholder('title'), ...more]) }
      }),
      media: { 'photo.png': 'data:,' },
      designs: [{ name: 'Photo', part: layout, places: [{ kind: 'title' as const, order: 0, letters: 30 }] }],
    }
    const designs = await readDesigns(parts, { names: ['Photo'], frames: {}, page: usualPage }, paint)
    // A frame without `logos` would give undefined here and fail the comparisons with `[]` below.
    return designs.get('Photo')?.frame.logos?.flat()
  }
  expect(await logosWith([], [logo], [logo])).toMatchObject([{ src: 'tpl:photo.png', x: 640, y: 40, w: 160, h: 60 }])
  // One slide of two isn't enough. Where the layout draws the logo itself, taking it from the
  // slides, too, would put it there twice.
  expect([await logosWith([], [logo], []), await logosWith([logo], [logo], [logo])]).toEqual([[], []])
  // On a single slide, it is known as the master's, which the layout hides.
  const hiding = (onMaster: string[]) =>
    logosIn(design('m', { ...plain, title: [placeholder('title')] }, onMaster), 'm/title', [[logo]])
  // A single slide shows no repetition, so the same picture on the master has to vouch for it:
  // with that, the logo counts, and without it, the list is empty.
  expect([await hiding([logo]), await hiding([])]).toMatchObject([[{ src: 'tpl:photo.png' }], []])
})

test('what the master says on every page is on new covers where people wrote it on the old one by hand', async () => {
  const stamp = (said: string) => words(said, [700, 500, 160, 20])
  // Both stamps are typed into the cover by hand, with the same box and look. Only the match with
  // the master's words tells them apart.
  const onCover = [placeholder('ctrTitle', undefined, 'Old owls'), stamp('Version 2'), stamp('Confidential')]
  const parts = {
    ...design('m', { title: [placeholder('ctrTitle')], ...plain }, [stamp('Confidential')], background('FFFFFF')),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [
      { part: 's1', layout: 'm/title', rels, xml: sheet('sld', onCover) },
      { part: 's2', layout: 'm/obj', rels, xml: sheet('sld', [placeholder('title', undefined, 'Owls hunt')]) },
    ],
    media: {},
    designs: [{ name: 'Cover', part: 'm/title', places: [{ kind: 'title' as const, order: 0, letters: 30 }] }],
  }
  const frames = await readTemplateFrames(parts, usualPage, paint)
  const designs = await readDesigns(parts, { names: ['Cover'], frames, page: usualPage }, paint)
  // The cover is checked as a usual page and as a design, since a different function reads each.
  // The lookahead refuses `Version` anywhere in the drawing, and the rest demands `Confidential`.
  for (const cover of [frames.cover, designs.get('Cover')?.frame])
    expect(JSON.stringify(cover?.under)).toMatch(/^(?!.*Version).*Confidential/)
})

test('a cover set on a slide keeps its title and its day as they look there, the title in the box that only the master tells', async () => {
  // `sz` is in hundredths of a point, so 6000 is the size of 60 expected below.
  const look = `<a:rPr sz="6000">${fill('C00060')}</a:rPr>`
  // The look goes into the run, before its text. The title gets no box here and none on the
  // layout, which leaves the master's.
  const cover = placeholder('ctrTitle', undefined, 'Old owls').replace('<a:t>', `${look}<a:t>`)
  const parts = {
    ...design('m', { title: [placeholder('ctrTitle')] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [
      {
        part: 's1',
        layout: 'm/title',
        rels,
        xml: sheet('sld', [cover, placeholder('dt', [60, 480, 90, 20], '3 May')]),
      },
    ],
    media: {},
    designs: [
      { name: 'slide 1', part: 'm/title', slide: 's1', places: [{ kind: 'title' as const, order: 0, letters: 30 }] },
    ],
  }
  const designs = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  // The day is a placeholder of type `dt` that no place lists; it comes back apart from the
  // places, as `date`.
  const { places: [title] = [], filled, date } = designs.get('slide 1') ?? {}
  expect(date?.outer).toEqual({ x: 60, y: 480, w: 90, h: 20 })
  expect(title?.outer).toEqual({ x: 40, y: 20, w: 880, h: 60 })
  // Size and colour are the run's. Bold and centred aren't in the look that the run was given, so
  // they have to come from what the title inherits.
  expect(title?.levels[0]).toMatchObject({ size: 60, color: '#C00060', bold: true, align: 'c' })
  const text = { t: 'text' as const, x: 0, y: 0, w: 9, h: 9, size: 60, paras: [{ runs: [{ text: 'New' }] }] }
  // `filled` takes texts and pictures in two lists, both in the order of the places, and gives the
  // slide's XML with the new words in it.
  const { copy } = filled?.([text as never], []) ?? {}
  expect(copy?.xml).toContain('>New<')
  expect(copy?.xml).not.toContain('Old')
})

test('on a finished slide, words run as the layout has them, and as close to the edges of their place', async () => {
  const upright = placeholder('title', [800, 40, 100, 400]).replace('<a:bodyPr', '<a:bodyPr vert="eaVert"')
  // The slide's own `bodyPr` is emptied, so that it says nothing of direction or margins and the
  // layout's has to count.
  const typed = placeholder('title', undefined, '三月').replace(/<a:bodyPr[^>]*>/, '<a:bodyPr/>')
  const parts = {
    ...design('m', { obj: [upright] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/obj', rels, xml: sheet('sld', [typed]) }],
    media: {},
    designs: [
      { name: 'slide 1', part: 'm/obj', slide: 's1', places: [{ kind: 'title' as const, order: 0, letters: 9 }] },
    ],
  }
  const designs = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  // The place is 100 wide and 400 high. Turned by 90 degrees, its lines run along the height, so
  // `w` is the full 400, with no margin taken off.
  expect(designs.get('slide 1')?.places[0]?.box).toMatchObject({ downwards: true, turn: 90, w: 400 })
})

test('words stand in a group that people moved and made larger where it shows them', async () => {
  const card = words('Owls', [100, 100, 200, 40])
  // The group's inner coordinates start at 1270000 EMU, or 100 points, and span 200 by 40. On the
  // slide, it is 400 by 80 from (400, 200), so what is inside is doubled and moved, and the card
  // fills the whole group.
  const frame = xfrm([400, 200, 400, 80], '', '<a:chOff x="1270000" y="1270000"/><a:chExt cx="2540000" cy="508000"/>')
  // The group itself takes no `order`: the card in it is shape 0.
  const xml = sheet('sld', [`<p:grpSp><p:nvGrpSpPr/><p:grpSpPr>${frame}</p:grpSpPr>${card}</p:grpSp>`])
  const parts = {
    ...design('m', plain),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
    slides: [{ part: 's1', layout: 'm/obj', rels, xml }],
    designs: [{ name: 'card', part: 'm/obj', slide: 's1', places: [{ kind: 'text' as const, order: 0, letters: 40 }] }],
  }
  const read = await readDesigns(parts, { names: ['card'], frames: {}, page: usualPage }, paint)
  expect(read.get('card')?.places[0]?.box).toMatchObject({ x: 400, y: 200, w: 400, h: 80 })
})

test('the name of an axis stands upright on a new page, as its layout has it', async () => {
  // Rotation is in 60000ths of a degree, so 16200000 is 270. A shape turns about its centre, here
  // (54, 260), which brings a box that starts at x -96 onto the page, between x 44 and 64.
  const axis = placeholder('body', [-96, 250, 300, 20]).replace('<a:xfrm', '<a:xfrm rot="16200000"')
  const places = [{ kind: 'text' as const, order: 0, letters: 30 }]
  const parts = {
    ...design('m', { obj: [axis] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [],
    media: {},
    designs: [{ name: 'Matrix', part: 'm/obj', places }],
  }
  const designs = await readDesigns(parts, { names: ['Matrix'], frames: {}, page: usualPage }, paint)
  // `w` stays the length along the words, not the 20 points that the turned box is wide on the
  // page; with those, the name would break into a narrow column.
  expect(designs.get('Matrix')?.places[0]?.box).toMatchObject(near({ w: 300, turn: 270 }))
})

test('on a finished slide a new picture lies under the words, as the old one did, and these can be read, but for an ornament', async () => {
  // Pale yellow on a white page can't be read, so this is the colour that has to change.
  const pale = words('Old owls', [100, 100, 400, 60]).replace(/<a:rPr.*?\/>/, `<a:rPr>${fill('FFFF88')}</a:rPr>`)
  // One letter at 300 points is drawn rather than read: its colour is just as pale, but has to
  // stay.
  const ornament = words('Q', [100, 100, 400, 400], 300).replace(/<a:rPr(.*?)\/>/, `<a:rPr$1>${fill('FFFFCC')}</a:rPr>`)
  // `srcRect` is in thousandths of a percent, so the old picture shows only its right half. This
  // cut belongs to the old picture and must not be laid on the new one.
  const cut = '<a:srcRect l="50000"/>'
  const parts = {
    ...design('m', { title: [] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [
      {
        part: 's1',
        layout: 'm/title',
        rels,
        xml: sheet('sld', [pictureShape('photo', [0, 300, 960, 100], cut), pale, ornament]),
      },
    ],
    media: { 'photo.png': 'data:,' },
    designs: [
      {
        name: 'slide 1',
        part: 'm/title',
        slide: 's1',
        places: [
          { kind: 'title' as const, order: 1, letters: 30 },
          { kind: 'picture' as const, order: 0, letters: 0 },
          { kind: 'text' as const, order: 2, letters: 1 },
        ],
      },
    ],
  }
  const designs = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  // The places come back in the order of the design, not of the shapes: title, picture and
  // ornament have `order` 1, 0 and 2.
  const { places: [title, photo, letter] = [], filled } = designs.get('slide 1') ?? {}
  expect(letter?.levels[0]?.color).toBe('#FFFFCC')
  const color = title?.levels[0]?.color ?? ''
  // WCAG asks for a contrast of 4.5 to 1 for text of normal size.
  expect(contrast(color, '#FFFFFF')).toBeGreaterThan(4.5)
  const box = { x: 0, y: 0, w: 9, h: 9 }
  // `own` hands on the title's corrected look, so that its colour can be found in the XML below.
  const text = { t: 'text', ...box, size: 30, paras: [{ runs: [{ text: 'New' }] }], inherits: { own: title?.own } }
  // The new picture takes the old one's box but brings its own cut, a quarter off the top and off
  // the bottom.
  const image = { t: 'image' as const, ...photo?.outer, src: 'kept/barn.png', crop: [0, 0.25, 0, 0.25] }
  // Each list keeps a gap for places of the other sort: index 0 is the title and 1 the picture.
  // The ornament gets nothing.
  const { copy, pictures, under } = filled?.([text as never, undefined], [undefined, image as never]) ?? {}
  expect(pictures).toEqual([image])
  expect(under).toContainEqual(expect.objectContaining({ src: 'kept/barn.png', y: 300, crop: image.crop }))
  // The order within this pattern matters: what comes first in the XML lies lowest, so the picture
  // has to be written before the words. Its crop of 0.25 becomes 25000 at the top, and the old cut
  // of 50000 at the left is 0. The description is `New`, the title's words, as the image brings
  // none.
  expect(copy?.xml).toMatch(
    new RegExp(`descr="New".*r:embed="kept/barn.png".* l="0" t="25000" .*${color.slice(1)}.*>New<`),
  )
})

test('on a finished slide, points keep off marks that only typed spaces were beside, and nothing is shaded under a plate on a photograph', async () => {
  // The two typed spaces are what keeps the old words off their mark, as this paragraph sets no
  // indent.
  const point = words('  Old owls', [100, 400, 400, 60]).replace('<a:p>', '<a:p><a:pPr><a:buChar char="•"/></a:pPr>')
  // Later shapes lie on top. Each black block is under only the left half of the words over it, x
  // 100 to 300 of 100 to 500.
  const shapes = [
    pictureShape('photo', [0, 0, 960, 300]),
    block([100, 100, 200, 60], '000000'),
    words('On the photograph', [100, 100, 400, 60]),
    block([100, 200, 400, 60], 'FFFFFF'),
    block([100, 200, 200, 60], '000000'),
    words('On a plate', [100, 200, 400, 60]),
    point,
  ]
  const parts = {
    ...design('m', { title: [] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/title', rels, xml: sheet('sld', shapes) }],
    media: { 'photo.png': 'data:,' },
    designs: [
      {
        name: 'slide 1',
        part: 'm/title',
        slide: 's1',
        places: [2, 5, 6].map(order => ({ kind: 'text' as const, order, letters: 30 })),
      },
    ],
  }
  const designs = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  const { places: [onPhoto, onPlate, list] = [] } = designs.get('slide 1') ?? {}
  // On the photograph, the right half of the words has just the picture behind it, so they need a
  // shade. The white plate reaches under all of the other words, so these need none.
  expect([onPhoto?.fade, onPlate?.fade]).toEqual([expect.any(String), undefined])
  // The words have 18 points, and the indent is three quarters of that, 13.5. With none, new words
  // without typed spaces would run into the mark.
  expect(list?.levels[0]).toMatchObject({ markAt: 0, indent: expect.closeTo(0.75 * 18) })
})

test('a layout has the colour and the slant that people give each title by hand, and one that no slide uses also their words and their number if it was forgotten', async () => {
  // A placeholder for a number on a layout isn't drawn on slides by itself, which is why the
  // slides below carry a copy of it.
  const number = placeholder('sldNum', [40, 500, 100, 20], '1')
  // This one is a plain text box with a field, so the layout draws it on its slides without a
  // copy.
  const ownNumber = words('1', [800, 500, 100, 20]).replace(/<a:r>(.*?)<\/a:r>/, '<a:fld type="slidenum">$1</a:fld>')
  const others = { twoObj: plain.obj, picTx: plain.obj, vertTx: plain.obj }
  const layouts = { obj: [...plain.obj, number], tx: [...plain.obj, ownNumber], ...others }
  const written = (text: string, color: string) => text.replaceAll('<a:r>', `<a:r><a:rPr>${fill(color)}</a:rPr>`)
  // `replace` with a string changes only the first match, so the slant is added once, to the
  // title, while `written` colours the runs of both.
  const shapes = [
    written(placeholder('title', undefined, 'Owls at night'), '002B71').replace('<a:rPr>', '<a:rPr i="1">'),
    written(placeholder('body', undefined, 'They hear what they hunt'), '001A45'),
    number,
  ]
  const places = ['title' as const, 'text' as const].map((kind, order) => ({ kind, order, letters: 99 }))
  const names = ['obj', 'twoObj', 'tx']
  const parts = {
    ...design('m', layouts),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [1, 2, 3, 4].map(i => ({ part: `s${i}`, layout: 'm/obj', rels, xml: sheet('sld', shapes) })),
    media: {},
    designs: names.map(name => ({ name, part: `m/${name}`, places })),
  }
  const frames = await readTemplateFrames(parts, usualPage, paint)
  const designs = await readDesigns(parts, { names, frames, page: usualPage }, paint)
  const titles = [frames.content.looks?.title, designs.get('obj')?.places[0]]
  // The colour is read once for usual pages and once for the layout itself, and both have to find
  // that of the four titles.
  expect(titles.map(title => title?.levels[0]?.color)).toEqual(['#002B71', '#002B71'])
  const unused = designs.get('twoObj')
  // `twoObj` has no slides and takes title and text from those on `obj`, each with its own colour
  // and only the title slanted.
  expect(unused?.places.map(({ levels }) => levels[0]?.color)).toEqual(['#002B71', '#001A45'])
  expect(unused?.places.map(({ levels }) => !!levels[0]?.italic)).toEqual([true, false])
  // At y 500 is the place that `obj` has for its number; `isLoose` goes with one that its own
  // layout lacks.
  expect(unused?.number).toMatchObject({ isLoose: true, box: { y: 500 } })
  // Another writes it itself.
  expect(designs.get('tx')).toMatchObject({ number: undefined, frame: { num: { x: 800, isFilled: true } } })
})

/** A finished deck whose slides have a title and these shapes, and designs on two of them. */
function finishedDeck(drawn: string[][], onLayout = plain) {
  // These become `s2` and `s3`, the second and third entries of `drawn`, so a caller that reads
  // both needs three slides or more. The title is shape 0 on each slide, which makes the first
  // drawn shape `order` 1.
  const names = ['slide 2', 'slide 3']
  const parts = {
    ...design('m', onLayout),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: drawn.map((shapes, i) => ({
      part: `s${i + 1}`,
      layout: 'm/obj',
      rels,
      xml: sheet('sld', [placeholder('title', undefined, 'Old owls'), ...shapes]),
    })),
    media: {},
    designs: names.map(name => ({
      name,
      part: 'm/obj',
      slide: name.replace('lide ', ''),
      places: [{ kind: 'title' as const, order: 0, letters: 30 }],
    })),
  }
  return { names, parts }
}

test('a finished slide without the footer and the number of the usual page gets them, where nothing else stands', async () => {
  // The block on slide 3, x 50 to 65 and y 500 to 530, stands in the footer's box of x 40 to 80
  // and y 505 to 525. The number at 880 is clear of it.
  const { names, parts } = finishedDeck([[], [], [block([50, 500, 15, 30])], []])
  const [foot, num] = [40, 880].map(x => ({ x, y: 505, w: 40, h: 20, color: '#333333' }))
  const colors = { background: '#FFFFFF', text: '#000000', accents: [] }
  const content = { part: 'm/obj', name: '', role: 'content' as const, under: [], foot, num, colors }
  const designs = await readDesigns(parts, { names, frames: { content }, page: usualPage }, paint)
  // The feet are judged one by one: slide 3 loses the footer but still gets its number.
  expect(names.map(name => designs.get(name)?.usualFeet)).toEqual([{ foot, num }, { num }])
})

test('where people type their footer on each slide, new ones in the layouts themselves have it there, too', async () => {
  const { parts } = finishedDeck([[], []])
  // `footer` is what each of the four slides has besides its title. The titles differ, so only the
  // footer repeats.
  const footOf = async (footer: string[]) => {
    const slides = [1, 2, 3, 4].map(i => ({
      part: `s${i}`,
      layout: 'm/obj',
      rels,
      xml: sheet('sld', [placeholder('title', undefined, `Owls in part ${i}`), ...footer]),
    }))
    // The layout's own place for a footer is at x 400, away from the 40 where people type theirs.
    const ownPlace = placeholder('ftr', [400, 505, 200, 15], 'Footer')
    // Later spreads win: `design` replaces the plain layouts of the helper, and `slides` its two
    // bare slides.
    const house = { ...parts, ...design('m', { obj: [placeholder('title'), ownPlace] }), slides }
    const designs = [{ name: 'Title only', part: 'm/obj', places: [] }]
    const frames = await readTemplateFrames(house, usualPage, paint)
    const found = await readDesigns({ ...house, designs }, { names: ['Title only'], frames, page: usualPage }, paint)
    const own = found.get('Title only')
    return [own?.footer?.outer.x, own?.usualFeet?.foot?.x]
  }
  // The pair is the x of the layout's own place, then that of the usual footer. Typed into a text
  // box, the footer at 40 counts and the layout's place is dropped. Typed into the place, the
  // layout's 400 is right and no second footer is added.
  expect(await footOf([words('Owls for Leeds, May 2024', [40, 505, 300, 15], 8)])).toEqual([undefined, 40])
  expect(await footOf([placeholder('ftr', undefined, 'Owls for Leeds')])).toEqual([400, undefined])
})

test('a cover and a last page have a footer only where an old one stood there', async () => {
  // Shape 1 of slide 1 is the old footer, in the very box of the usual one below. Slide 4, the
  // last, has only its title.
  const { parts } = finishedDeck([[words('Owls in May', [40, 505, 40, 20])], [], [], []])
  const [title = []] = parts.designs.map(({ places }) => places)
  // `gone` takes shape 1 off the new page, which frees its box for the footer.
  const ends = [{ slide: 's1', gone: [1] }, { slide: 's4' }].map(end => ({
    name: end.slide,
    part: 'm/obj',
    places: title,
    ...end,
  }))
  const foot = { x: 40, y: 505, w: 40, h: 20, color: '#333333' }
  const colors = { background: '#FFFFFF', text: '#000000', accents: [] }
  const content = { part: 'm/obj', name: '', role: 'content' as const, under: [], foot, colors }
  const names = ends.map(({ name }) => name)
  const designs = await readDesigns({ ...parts, designs: ends }, { names, frames: { content }, page: usualPage }, paint)
  // Free room alone isn't enough here, unlike on slides in the middle of a deck: the last page has
  // it, too, and gets no footer.
  expect(names.map(name => designs.get(name)?.usualFeet?.foot)).toEqual([foot, undefined])
})

test('the number that a layout writes on every slide is also seen on a finished one, unless that hides what its layout draws', async () => {
  // A field in an ordinary shape, not in a placeholder, so slides show it without having a copy.
  const counting = '<p:txBody><a:bodyPr/><a:p><a:fld type="slidenum"><a:t>1</a:t></a:fld></a:p></p:txBody>'
  const { names, parts } = finishedDeck([[], [], [], []], {
    obj: [...plain.obj, shape(xfrm([40, 505, 40, 20]), counting)],
  })
  // With `showMasterSp` at 0, a slide hides what its master and layout draw, and this number with
  // it.
  const slides = parts.slides.map(slide =>
    slide.part === 's3' ? { ...slide, xml: slide.xml.replace('<p:sld ', '<p:sld showMasterSp="0" ') } : slide,
  )
  const designs = await readDesigns({ ...parts, slides }, { names, frames: {}, page: usualPage }, paint)
  // `isFilled` says that the number is there already. On slide 3 nothing draws it, so the frame
  // must not claim one.
  expect(names.map(name => designs.get(name)?.frame.num?.isFilled)).toEqual([true, undefined])
})

test('below the first line of a cover, others are smaller or not bold where its people write them so', async () => {
  // Bold comes from the layout, so a line is bold until its own run says otherwise.
  const bold = '<a:lstStyle><a:lvl1pPr><a:defRPr b="1"/></a:lvl1pPr></a:lstStyle>'
  const below = async (...sizes: string[]) => {
    // The empty first entry is the first line, without a look of its own; each argument adds one
    // line below it.
    const paras = ['', ...sizes].map(size => `<a:p><a:r><a:rPr ${size}/><a:t>Owls</a:t></a:r></a:p>`).join('')
    const sub = placeholder('subTitle', undefined, 'Old').replace(/<a:p>.*<\/a:p>/, paras)
    const parts = {
      ...design('m', { title: [placeholder('subTitle').replace('<a:p>', `${bold}$&`)] }),
      size: { cx: 12192000, cy: 6858000 },
      others: [],
      slides: [{ part: 's', layout: 'm/title', rels, xml: sheet('sld', [sub]) }],
      media: {},
      designs: [{ name: 'Cover', part: 'm/title', places: [{ kind: 'text' as const, order: 0, letters: 99 }] }],
    }
    const designs = await readDesigns(parts, { names: ['Cover'], frames: {}, page: usualPage }, paint)
    const { next } = designs.get('Cover')?.places[0] ?? {}
    return [Math.round(next?.size ?? 0), next?.bold]
  }
  // Here both lower lines have 12 points and leave the weight alone, so they stay bold. In the
  // next case, they only switch bold off and keep the inherited 20. In the last, one has 12 points
  // and the other says nothing: there is no common look, so `next` is missing and `?? 0` gives the
  // 0.
  expect(await below('sz="1200"', 'sz="1200"')).toEqual([12, true])
  expect(await below('b="0"', 'b="0"')).toEqual([20, false])
  expect(await below('sz="1200"', '')).toEqual([0, undefined])
})

test('the first paragraph of a remark beside the content is bold, and in its colour, where the slides have it so, also on sister layouts', async () => {
  // `second` begins the run of the second paragraph and may hold further runs. The space of 800
  // before that paragraph is 8 points. A `size` also switches off the mark of the first one.
  const remark = (second: string, size: string) => {
    const paras = `<a:p>${size && '<a:pPr><a:buNone/></a:pPr>'}<a:r><a:rPr b="1" ${size}>${fill('80102A')}</a:rPr><a:t>18 ships</a:t></a:r></a:p><a:p><a:pPr><a:spcBef><a:spcPts val="800"/></a:spcBef></a:pPr><a:r>${second}<a:t>sail.</a:t></a:r></a:p>`
    return placeholder('body', undefined, 'Old')
      .replace(/<a:p>.*<\/a:p>/, paras)
      .replace('type="body"', '$& idx="14"')
  }
  // The same `idx` on both layouts and on the slides is what makes the slides' words belong to
  // this place.
  const places = [placeholder('body').replace('type="body"', '$& idx="14"')]
  // By default, two slides use `m/obj` while the design is on `m/twoObj`, so the rule has to come
  // from a sister layout.
  const leadBeside = async (second: string, layouts = ['m/obj', 'm/obj'], size = '') => {
    const slides = layouts.map((layout, i) => ({
      part: `s${i}`,
      layout,
      rels,
      xml: sheet('sld', [remark(second, size)]),
    }))
    const parts = {
      ...design('m', { obj: places, twoObj: places }),
      size: { cx: 12192000, cy: 6858000 },
      others: [],
      slides,
      media: {},
      designs: [{ name: 'Two', part: 'm/twoObj', places: [{ kind: 'text' as const, order: 0, letters: 99 }] }],
    }
    const designs = await readDesigns(parts, { names: ['Two'], frames: {}, page: usualPage }, paint)
    return designs.get('Two')?.places[0]?.lead
  }
  // `gap` is the space before the second paragraph, 800 hundredths of a point.
  expect(await leadBeside('<a:rPr/>')).toEqual({ color: '#80102A', gap: 8 })
  // With both paragraphs bold, the first doesn't stand out, so there is no lead.
  expect(await leadBeside('<a:rPr b="1"/>')).toBe(undefined)
  // One slide is enough on the layout itself.
  expect(await leadBeside('<a:rPr/>', ['m/twoObj'])).toBeDefined()
  // One slide of a sister layout may be an exception, so it sets no rule.
  expect(await leadBeside('<a:rPr/>', ['m/obj'])).toBe(undefined)
  // Those under a larger one may begin with a bold word.
  const large = await leadBeside('<a:rPr b="1"/><a:t>18 </a:t></a:r><a:r><a:rPr/>', ['m/twoObj'], 'sz="4000"')
  // This `second` closes a bold run and opens a plain one, so its paragraph is bold only in part
  // and counts as not bold. The first paragraph stands out by its 40 points instead.
  expect(large?.below?.map(({ bold }) => !!bold)).toEqual([false])
  expect(large?.isUnmarked).toBe(true)
})

test('the place in which a finished slide had its number is left out, and a disc that was drawn for it stays', async () => {
  const number = placeholder('sldNum', [880, 505, 40, 20], '7')
  // The same placeholder, but with an outline and a fill of its own, which makes it a drawing as
  // well as a number.
  const disc = number.replace('</p:spPr>', `<a:prstGeom prst="ellipse"/>${fill('F0C040')}</p:spPr>`)
  const { names, parts } = finishedDeck([[], [number], [disc], []])
  const designs = parts.designs.map(one => ({ ...one, number: { order: 1, isPadded: false } }))
  const read = await readDesigns({ ...parts, designs }, { names, frames: {}, page: usualPage }, paint)
  // Empty lists fill nothing in, so the copy shows just what is kept of the old slide.
  const copies = names.map(name => read.get(name)?.filled?.([], []).copy?.xml ?? '')
  // Neither copy may have the placeholder, or the old 7 would stay on the new page. The ellipse is
  // kept as a plain drawing.
  expect(copies.map(xml => [xml.includes('sldNum'), xml.includes('ellipse')])).toEqual([
    [false, false],
    [false, true],
  ])
})

test("what a slide shows without its company's picture is known, and how far down its words may go on", async () => {
  // The picture is 340 wide. At x 560 it stands clear of the text, which ends at 440; at 40 it
  // lies behind it.
  const photo = (x: number) => pictureShape('photo', [x, 110, 340, 370])
  const text = words('Old owls', [40, 110, 400, 100], 20)
  const { names, parts } = finishedDeck([[], [photo(560), text], [photo(40), text], []])
  const below = { kind: 'text' as const, order: 2, letters: 90 }
  // Shape 0 is the title, 1 the picture that `gone` takes off, and 2 the text.
  const designs = parts.designs.map(one => ({ ...one, places: [...one.places, below], gone: [1] }))
  const read = await readDesigns({ ...parts, designs }, { names, frames: {}, page: usualPage }, paint)
  const found = names.map(name => read.get(name))
  // Beside the words, the picture leaves its box bare, which is told as `hole`. Where the words
  // stand in that box themselves, there is none.
  expect(found.map(one => one?.hole)).toEqual([near({ x: 560, w: 340, y: 110, h: 370 }), undefined])
  expect(found[0]?.places[1]?.roomBelow).toBeCloseTo(150)
  // Words under it don't move into its room, as they would under an icon: another picture will stand there.
  const onBand = finishedDeck([
    [],
    [pictureShape('photo', [0, 0, 960, 340]), words('Old owls', [40, 380, 400, 60], 20)],
    [],
  ])
  const bare = onBand.parts.designs.map(one => ({ ...one, places: [...one.places, below], gone: [1] }))
  const cover = await readDesigns(
    { ...onBand.parts, designs: bare },
    { names: onBand.names, frames: {}, page: usualPage },
    paint,
  )
  // The band ended at 340 and the words began at 380, where they have to stay.
  expect(cover.get(onBand.names[0] ?? '')?.places[1]?.outer.y).toBeCloseTo(380)
})

test('the words beside a map may go on below their place in a layout, but not a line over the foot of the page', async () => {
  // A title, a text at the right with free room for a map beside it, and a line across the foot
  // from y 440 to 470.
  const boxes = [
    [40, 20, 880, 60],
    [640, 110, 280, 90],
    [40, 440, 880, 30],
  ] as const
  const parts = {
    ...design('m', { obj: boxes.map((box, i) => placeholder(i ? 'body' : 'title', [...box], 'Owls')) }),
    ...{ size: { cx: 12192000, cy: 6858000 }, others: [], slides: [], media: {} },
    designs: [
      {
        ...{ name: 'Map', part: 'm/obj' },
        places: boxes.map((_, order) => ({ kind: order ? ('text' as const) : ('title' as const), order, letters: 99 })),
      },
    ],
  }
  const read = await readDesigns(parts, { names: ['Map'], frames: {}, page: usualPage }, paint)
  // The text ends at 200 and has nothing under it until 440, so it may go on. The line at the foot
  // has just 70 points of page below it and gets no room, and nor does the title.
  expect(read.get('Map')?.places.map(({ roomBelow }) => !!roomBelow)).toEqual([false, true, false])
})

test('a list whose box reaches into a band below ends over that, and keeps its width', async () => {
  // The band's x 300 to 660 meets the text's 77 to 444, so it covers the lower right corner of the
  // text's box.
  const band = shape(
    `${xfrm([300, 410, 360, 45])}<a:prstGeom prst="rect"/>${fill('7A1F2B')}`,
    textBody('Old price', 16),
  )
  const { names, parts } = finishedDeck([[], [words('Old owls', [77, 200, 367, 230], 20), band], [], []])
  const texts = [1, 2].map(order => ({ kind: 'text' as const, order, letters: 60 }))
  const designs = parts.designs.map(one => ({ ...one, places: [...one.places, ...texts] }))
  const read = await readDesigns({ ...parts, designs }, { names, frames: {}, page: usualPage }, paint)
  // The box went from y 200 to 430 and the band starts at 410, so the height shrinks from 230 to
  // 210. Ending the box at x 300 would clear the band, too, but shorten every line.
  expect(read.get('slide 2')?.places[1]?.box).toMatchObject(near({ x: 77, y: 200, w: 367, h: 210 }))
})

test('words stay where they are beside a mark that moves on from slide to slide', async () => {
  // The mark, shape 0, stands beside the first text, which spans y 110 to 170; the second text has
  // none.
  const xml = sheet('sld', [block([178, 120, 14, 14]), ...[110, 300].map(y => words('Owls', [200, y, 300, 60]))])
  const parts = {
    ...design('m', plain),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: ['s0', 's1', 's2'].map(part => ({ part, layout: 'm/obj', rels, xml })),
    media: {},
    designs: [
      {
        name: 'slide 2',
        part: 'm/obj',
        slide: 's1',
        places: [1, 2].map(order => ({ kind: 'text' as const, order, letters: 99 })),
      },
    ],
  }
  // Tells that on `s1` the box of this very mark is one that moves.
  const slides = new Map([['s1', [{ x: 178, y: 120, w: 14, h: 14 }]]])
  const moving = { slides, layouts: new Map<string, boolean>(), on: () => undefined }
  const read = await readDesigns(parts, { names: ['slide 2'], frames: { moving }, page: usualPage }, paint)
  // If the text beside the mark went left to its 178, the two texts would no longer be in line.
  expect(read.get('slide 2')?.places.map(({ outer }) => outer.x)).toEqual([200, 200])
})

test('the number that a program writes into a field keeps its size', async () => {
  // Only the tags around the run change, so the size of 9 points stays in the field's own
  // properties and has to be found there.
  const field = words('7', [880, 505, 40, 20], 9)
    .replace('<a:r>', '<a:fld type="slidenum">')
    .replace('</a:r>', '</a:fld>')
  const { names, parts } = finishedDeck([[], [field], [], []])
  const designs = parts.designs.map(one => ({ ...one, number: { order: 1, isPadded: false } }))
  const read = await readDesigns({ ...parts, designs }, { names, frames: {}, page: usualPage }, paint)
  expect(read.get('slide 2')?.number?.levels[0]?.size).toBeCloseTo(9)
})

test('lists on a finished slide look as its old lines did: on whichever level these were, and plain where they were', async () => {
  // The first level has no mark, the second a bullet and the third a dash.
  const levels = ['<a:buNone/>', '<a:buChar char="•"/>', '<a:buChar char="–"/>'].map(
    (mark, i) => `<a:lvl${i + 1}pPr>${mark}</a:lvl${i + 1}pPr>`,
  )
  const place = placeholder('body').replace('<a:p>', `<a:lstStyle>${levels.join('')}</a:lstStyle><a:p>`)
  // These `levels` are numbers and hide the outer ones, which are already written into `place`.
  const lookOf = async (...levels: number[]) => {
    // `lvl` counts from 0 but the names of the level elements from 1, so a line with 1 has the
    // look of `lvl2pPr`, the bullet.
    const lines = levels.map(level => `<a:p><a:pPr lvl="${level}"/><a:r><a:t>Owls</a:t></a:r></a:p>`)
    const old = placeholder('body', undefined, 'Old').replace(/<a:p>.*<\/a:p>/, lines.join(''))
    const parts = {
      ...design('m', { obj: [place] }),
      size: { cx: 12192000, cy: 6858000 },
      others: [],
      slides: [{ part: 's1', layout: 'm/obj', rels, xml: sheet('sld', [old]) }],
      media: {},
      designs: [
        { name: 'slide 1', part: 'm/obj', slide: 's1', places: [{ kind: 'text' as const, order: 0, letters: 99 }] },
      ],
    }
    const read = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
    return read.get('slide 1')?.places[0]
  }
  const listOn = async (level: number) => {
    const { levels = [], hasPlainLines } = (await lookOf(level, level)) ?? {}
    return [...levels.map(({ mark }) => mark?.text), !!hasPlainLines]
  }
  // Old lines on the first level make new ones plain, with the bullet for the level below. Old
  // lines on the second move all down by one: the bullet comes first and the dash after it.
  expect([await listOn(0), await listOn(1)]).toEqual([
    [undefined, '•', true],
    ['•', '–', false],
  ])
  // One line with two on the level below it is a first line over the rest. Two lines on the same
  // level, even a lower one, have no lines below.
  expect(await lookOf(0, 1, 1)).toMatchObject({ isFirstOverRest: true, hasLinesBelow: true })
  expect((await lookOf(1, 1))?.hasLinesBelow).toBeUndefined()
})

test('words on a drawn shape have the colour of its style, whatever the master says of words outside its places', async () => {
  const usual = `<p:otherStyle><a:lvl1pPr><a:defRPr>${fill('000000')}</a:defRPr></a:lvl1pPr></p:otherStyle>`
  const style = '<p:style><a:fontRef idx="minor"><a:schemeClr val="lt1"/></a:fontRef></p:style>'
  // `lt1` is the theme's light colour, here white. It belongs to the shape, so a run without a
  // colour of its own has it.
  const tab = words('Monday', [40, 110, 200, 40]).replace('<p:txBody>', `${style}<p:txBody>`)
  const own = tab.replace('<a:rPr sz="1800"/>', `<a:rPr sz="1800">${fill('A03000')}</a:rPr>`)
  const { names, parts } = finishedDeck([[], [block([0, 100, 960, 400], '1F5FA0'), tab], [own], []])
  const master = { ...parts.master, xml: parts.master.xml.replace('</p:txStyles>', `${usual}</p:txStyles>`) }
  // On slide 2 the block comes before the tab, which makes the tab shape 2; on slide 3 it is shape
  // 1. `2 - i` gives both.
  const designs = parts.designs.map((one, i) => ({
    ...one,
    places: [...one.places, { kind: 'text' as const, order: 2 - i, letters: 9 }],
  }))
  const read = await readDesigns({ ...parts, master, designs }, { names, frames: {}, page: usualPage }, paint)
  // The run's colour goes before the shape's style, and that before the master's `otherStyle`;
  // black would mean that the last had won.
  expect(names.map(name => read.get(name)?.places[1]?.levels[0]?.color)).toEqual(['#FFFFFF', '#A03000'])
})

test('a title keeps its dark letters on the pale plate that only the layout has for it, and the photograph in its place shows', async () => {
  const plate = `<a:prstGeom prst="rect"/>${fill('F4B820')}</p:spPr>`
  const places = ['pic', 'ctrTitle'].map((type, i) => placeholder(type, [0, 200 * i, 960, 100]))
  // Makes the picture a placeholder without a box of its own, so that it has to take that of the
  // layout's `pic` place, 960 by 100 at the top.
  const photo = pictureShape('photo', [0, 0, 960, 100]).replace(
    /<\/p:nvPicPr>(.*)<a:xfrm.*<\/a:xfrm>/,
    '<p:nvPr><p:ph type="pic"/></p:nvPr></p:nvPicPr>$1',
  )
  const parts = {
    ...design('m', { title: places.map(place => place.replace('</p:spPr>', plate)) }, [], background('1E4D38')),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [
      {
        part: 's1',
        layout: 'm/title',
        rels,
        xml: sheet('sld', [photo, placeholder('ctrTitle', undefined, 'Old owls')]),
      },
    ],
    media: { 'photo.png': 'data:,' },
    designs: [
      { name: 'slide 1', part: 'm/title', slide: 's1', places: [{ kind: 'title' as const, order: 1, letters: 30 }] },
    ],
  }
  const designs = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  const { places: [title] = [], filled } = designs.get('slide 1') ?? {}
  // Judged against the dark background of the page, black would have to turn light. The plate lies
  // between the two, so it is the ground that counts.
  expect(title?.levels[0]?.color).toBe('#000000')
  const text = { t: 'text' as const, x: 0, y: 0, w: 9, h: 9, size: 60, paras: [{ runs: [{ text: 'New' }] }] }
  const { under } = filled?.([text as never], []) ?? {}
  // The photograph is no place of this design, so it stays in the drawing, with the height that it
  // has from the layout.
  expect(under).toContainEqual(expect.objectContaining({ src: 'tpl:photo.png', h: 100 }))
  expect(under).toContainEqual(expect.objectContaining({ fill: '#F4B820', y: 200 }))
})

test("a house's own picture comes with the panel that its people drew on it for words, and a quote's page with its feet", async () => {
  const feet = ['ftr', 'sldNum'].map((type, i) => placeholder(type, [40 + 400 * i, 500, 100, 20], type))
  const photo = pictureShape('photo', [0, 0, 960, 400])
  const panel = block([600, 0, 360, 400])
  const said = words('40 owls', [640, 100, 200, 60])
  const ruled = block([0, 80, 960, 6], 'FFD500')
  const edge = block([600, 0, 6, 400], 'FFD500')
  // On the first page, words stand on the panel; on the second, a wide block lies on the picture
  // without any. The third is the quote's, with just a title.
  const pages = [[photo, panel, edge, ruled, said], [photo, block([0, 0, 500, 400])], []]
  const parts = {
    ...design('m', { pic: [placeholder('pic', [0, 0, 960, 400]), ...feet], obj: [...plain.obj, ...feet] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: pages.map((shapes, i) => {
      const xml = sheet('sld', [placeholder('title', [40, 420, 600, 40], 'Owls'), ...shapes])
      return { part: `s${i + 1}`, layout: i < 2 ? 'm/pic' : 'm/obj', rels, xml }
    }),
    media: { 'photo.png': 'data:,' },
    designs: [
      {
        name: 'photo',
        part: 'm/pic',
        places: [{ kind: 'picture' as const, order: 0, letters: 0, housePicture: 'photo.png' }],
      },
      {
        name: 'quote',
        part: 'm/obj',
        slide: 's3',
        isForQuotes: true,
        places: [{ kind: 'text' as const, order: 0, letters: 90 }],
      },
    ],
  }
  const designs = await readDesigns(parts, { names: ['photo', 'quote'], frames: {}, page: usualPage }, paint)
  const [place] = designs.get('photo')?.places ?? []
  // The panel, the strip on its edge and the rule across, in the order in which they were drawn.
  // The second page's block of 500, which has no words on it, isn't among them.
  expect(place?.panels?.map(one => 'x' in one && [one.x, one.w])).toEqual([
    [600, 360],
    [600, 6],
    [0, 960],
  ])
  // The quote's slide has no feet itself, so these are the places of its layout.
  const { footer, number } = designs.get('quote') ?? {}
  expect([footer?.outer.x, number?.outer.x]).toEqual([40, 440])
})

test('lines over points are as the slides have them where all of these are alike', async () => {
  // `look` has to close the opening tag itself, so a plain run passes `>` and a styled one ends
  // with its fill.
  const line = (words: string, look = '', level = 0) =>
    `<a:p><a:pPr lvl="${level}"/><a:r><a:rPr ${look}</a:rPr><a:t>${words}</a:t></a:r></a:p>`
  const strong = `b="1">${fill('80102A')}`
  const lookWith = async (second: string, level = 0) => {
    // `head` is the same in all cases and `other` varies. Each has a point on level 1 under it.
    const [head, other] = [line('Ships', strong, level), line('Crews', second, level)]
    const paras = [line('What we have', '>'), head, line('18 sail', '>', 1), other, line('All are new', '>', 1)]
    const xml = sheet('sld', [placeholder('body', undefined, 'Old').replace(/<a:p>.*<\/a:p>/, paras.join(''))])
    const parts = {
      ...design('m', { obj: [placeholder('body')] }),
      size: { cx: 12192000, cy: 6858000 },
      others: [],
      slides: [{ part: 's', layout: 'm/obj', rels, xml }],
      media: {},
      designs: [{ name: 'Text', part: 'm/obj', places: [{ kind: 'content' as const, order: 0, letters: 99 }] }],
    }
    const designs = await readDesigns(parts, { names: ['Text'], frames: {}, page: usualPage }, paint)
    return designs.get('Text')?.places[0]?.overPoints
  }
  // The first head has no size of its own and the second says 20. They count as alike because 20
  // is also what the first inherits.
  expect(await lookWith(`sz="2000" ${strong}`)).toMatchObject({ head: { size: 20, color: '#80102A', bold: true } })
  // Some layouts have a deeper level for them.
  expect(await lookWith(`sz="2000" ${strong}`, 3)).toMatchObject({ head: { size: 20, color: '#80102A', bold: true } })
  // A second head that is plain, or bold in another colour, leaves no common look to take over.
  expect(await lookWith('>')).toBeUndefined()
  expect(await lookWith(`b="1">${fill('0B7A5E')}`)).toBeUndefined()
})

test('a level for bold lines below those for text and points is for lines over points', async () => {
  // `look` closes its tag here, too. Each level has 16 points, so only weight, colour and mark
  // tell them apart.
  const level = (n: number, look: string, mark: string) =>
    `<a:lvl${n}pPr>${mark}<a:defRPr sz="1600" ${look}</a:defRPr></a:lvl${n}pPr>`
  const [point, none] = ['<a:buChar char="•"/>', '<a:buNone/>']
  const headWith = async (first: string, deeper: string) => {
    const levels = [first, level(2, '>', point), level(3, '>', point), deeper].join('')
    const body = placeholder('body').replace('<a:p>', `<a:lstStyle>${levels}</a:lstStyle><a:p>`)
    const parts = {
      ...design('m', { obj: [body] }),
      size: { cx: 12192000, cy: 6858000 },
      others: [],
      slides: [],
      media: {},
      designs: [{ name: 'Text', part: 'm/obj', places: [{ kind: 'content' as const, order: 0, letters: 99 }] }],
    }
    // There are no slides that show how heads are used, so their look can come only from the
    // levels of the layout.
    const designs = await readDesigns(parts, { names: ['Text'], frames: {}, page: usualPage }, paint)
    return designs.get('Text')?.places[0]?.overPoints?.head
  }
  const strong = level(4, `b="1">${fill('A4521E')}`, none)
  // Level 1 is plain and level 4 bold without a mark, which makes 4 the head. In the next case,
  // level 4 isn't bold, so nothing sets it apart. In the last, level 1 has a bullet itself, so it
  // is no level for text above the points.
  expect(await headWith(level(1, '>', none), strong)).toMatchObject({ size: 16, bold: true, color: '#A4521E' })
  expect(await headWith(level(1, '>', none), level(4, '>', none))).toBeUndefined()
  expect(await headWith(level(1, '>', point), strong)).toBeUndefined()
})

test('lines stand in a place as the slides have them there: words under a figure, a label over it, and a list without marks', async () => {
  const line = (words: string, look = '', level = 0) =>
    `<a:p><a:pPr lvl="${level}"/><a:r><a:rPr ${look}/><a:t>${words}</a:t></a:r></a:p>`
  const place = placeholder('body', undefined, 'Old').replace('type="body"', '$& idx="14"')
  // Each array holds the lines of one slide; `placeWith` below is the case of a single slide.
  const placeOn = async (...slides: string[][]) => {
    const filled = slides.map(lines => sheet('sld', [place.replace(/<a:p>.*<\/a:p>/, lines.join(''))]))
    const parts = {
      ...design('m', { obj: [place] }),
      size: { cx: 12192000, cy: 6858000 },
      others: [],
      slides: filled.map((xml, i) => ({ part: `s${i}`, layout: 'm/obj', rels, xml })),
      media: {},
      designs: [{ name: 'Facts', part: 'm/obj', places: [{ kind: 'figure' as const, order: 0, letters: 9 }] }],
    }
    const designs = await readDesigns(parts, { names: ['Facts'], frames: {}, page: usualPage }, paint)
    return designs.get('Facts')?.places[0]
  }
  const placeWith = (...lines: string[]) => placeOn(lines)
  // The words are one level below the figure, which is enough without any size in the runs.
  expect(await placeWith(line('31%'), line('of all owls', '', 1))).toMatchObject({ isFirstOverRest: true })
  const labelled = await placeWith(line('Price', 'sz="800"'), line('9 euros'))
  expect(labelled?.next).toMatchObject({ size: 8 })
  // A line gets the label's look by what it says, not by where it stands: `A night` has no figure,
  // so it is the label at index 0 here and at index 1 below.
  expect([0, 1].map(i => labelled?.isNext?.(i, ['A night', '12 euros']))).toEqual([true, false])
  expect([0, 1].map(i => labelled?.isNext?.(i, ['12 euros', 'A night']))).toEqual([false, true])
  expect(await placeWith(line('Owls'), line('Bats'), line('Mice'))).toMatchObject({ hasPlainLines: true })
  // Both lines skip the first level, so new ones have to start on the second as well.
  expect(await placeWith(line('Owls', '', 1), line('Bats', '', 1))).toMatchObject({ startsLower: true })
  // Plain lines mixed with points on the level below, once around a point and once after two.
  const pointed = [
    [line('Owls'), line('Barn owls', '', 1), line('They hoot.')],
    [line('Barn owls', '', 1), line('Snowy owls', '', 1), line('Bats')],
  ]
  for (const lines of pointed) expect(await placeWith(...lines)).toMatchObject({ hasPlainLines: false })
  // Heads that only one slide has are for lines with others under them.
  const headed = ['Barn owls', 'Bats'].flatMap(name => [
    line(name, 'sz="1800" b="1"'),
    line('They hunt mice at night.'),
  ])
  // One slide has a single bold figure of 34 points, the other two bold heads of 18. They don't
  // agree, so `headed` is missing, and the second slide's look is kept apart in `headsOfSome`.
  const some = await placeOn([line('31', 'sz="3400" b="1"'), line('owls were seen.')], headed)
  expect([some?.headed, some?.headsOfSome?.head]).toEqual([undefined, expect.objectContaining({ size: 18 })])
  // Below a break, a text stands right under its head. A first head in red, and small print under all, are no rule.
  const inked = (color: string, words: string) =>
    line('Owls', 'b="1"')
      .replace('/><a:t>', `>${fill(color)}</a:rPr><a:t>`)
      .replace('</a:p>', `<a:br/><a:r><a:rPr/><a:t>${words}</a:t></a:r></a:p>`)
      .replace(' lvl="0"/>', '><a:spcBef><a:spcPts val="1000"/></a:spcBef></a:pPr>')
  const note = line('A count of 2026.', 'sz="900"')
  const broken = await placeWith(inked('C8452F', 'They hoot.'), inked('46203F', 'They hunt.'), note)
  // The colour is that of the second head. Its 10 points before come from the paragraph's 1000,
  // and the text after the break is in the same paragraph, so it has no space before it.
  expect(broken?.headed).toMatchObject({ head: { color: '#46203F', before: 10 }, text: { before: 0 } })
  const quiet = await placeWith(line('Owls', 'b="1"'), line('Seen at night.'), line('A count of 2026.', 'sz="900"'))
  // Only the small print has a size of its own, while the line right under the head has none, so
  // no looks are listed.
  expect(quiet?.lead?.below).toBeUndefined()
  const small = await placeWith(line('Owls', 'b="1"'), line('Seen.', 'sz="1000"'), line('A count.', 'sz="900"'))
  // Here the line right under the head has a size, too, so both are listed, in their order.
  expect(small?.lead?.below?.map(({ size }) => size)).toEqual([10, 9])
})

test('free room on a card is in line with the title there, and a picture beside it is as round as the old one', async () => {
  // The card spans x 40 to 600, and the title on it x 100 to 540, which sets the margins that the
  // room has to keep.
  const card = block([40, 60, 560, 420], 'FFFFFF')
  const [title, photograph] = [placeholder('title', [100, 80, 440, 60]), [620, 90, 300, 300] as const]
  const round = pictureShape('photo', [...photograph]).replace(
    '</p:spPr>',
    `<a:prstGeom prst="ellipse"/><a:ln w="76200">${fill('FFFFFF')}</a:ln>$&`,
  )
  // Places with `order` -1 point at no shape and bring a box in EMU, so the points are multiplied
  // by 12700.
  const [x = 0, y = 0, w = 0, h = 0] = photograph.map(length => length * 12700)
  const places = [
    { kind: 'title' as const, order: 0, letters: 30 },
    { kind: 'room' as const, order: -1, letters: 400, box: { x: 381000, y: 1905000, w: 11430000, h: 3810000 } },
    { kind: 'picture' as const, order: -1, letters: 0, box: { x, y, w, h } },
  ]
  const parts = {
    ...design('m', { obj: [card, title] }, [], background('F7EFE2')),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's', layout: 'm/obj', rels, xml: sheet('sld', [placeholder('title'), round]) }],
    media: { 'photo.png': 'data:,' },
    designs: [{ name: 'Card', part: 'm/obj', places }],
  }
  const designs = await readDesigns(parts, { names: ['Card'], frames: {}, page: usualPage }, paint)
  const [, room, picture] = designs.get('Card')?.places ?? []
  // The room's own box was x 30 and 900 wide, reaching over both edges of the card and across the
  // picture. It takes the title's 100 and 440 instead.
  expect(room?.box).toMatchObject({ x: 100, w: 440 })
  // `C` is a curve in a path; a clip with straight edges would have none.
  expect(picture?.clip?.some(([letter]) => letter === 'C')).toBe(true)
  // The old picture's white line comes apart from the picture, as a path in the same box; 76200
  // EMU are 6 points.
  expect(picture?.rim).toMatchObject({ t: 'path', x: 620, w: 300, stroke: '#FFFFFF', strokeW: 6 })
})

test('where people moved the footer of a slide beside its picture, new ones have it there, too', async () => {
  const feet = [placeholder('ftr', [40, 500, 400, 20], 'Owls')]
  // The first slide leaves its footer where the layout has it, and the second gives it a box of
  // its own.
  const own = [undefined, [380, 500, 300, 20] as [number, number, number, number]]
  const parts = {
    ...design('m', { obj: [...plain.obj, ...feet] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: own.map((at, i) => {
      const xml = sheet('sld', [placeholder('title', [380, 40, 500, 40], 'Owls'), placeholder('ftr', at, 'Owls')])
      return { part: `s${i}`, layout: 'm/obj', rels, xml }
    }),
    media: {},
    designs: own.map((_, i) => ({
      ...{ name: `own ${i}`, part: 'm/obj', slide: `s${i}`, isForm: true, gone: [1] },
      places: [{ kind: 'title' as const, order: 0, letters: 30 }],
    })),
  }
  const designs = await readDesigns(parts, { names: ['own 0', 'own 1'], frames: {}, page: usualPage }, paint)
  // `gone` takes the old footer, shape 1, off both slides, so these are the places for new ones.
  const boxes = [...designs.values()].map(({ footer }) => footer && [footer.outer.x, footer.outer.w].map(Math.round))
  // With the layout's box, the second footer would start at 40, far left of the title at 380.
  expect(boxes).toEqual([
    [40, 400],
    [380, 300],
  ])
})
