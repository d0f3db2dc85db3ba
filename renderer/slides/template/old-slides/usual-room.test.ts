/*
 * Runs small made-up decks through framesOf, readTemplateFrames or readDesigns and checks where
 * titles, content and copied marks end up on new slides. Such a deck is a design with a master and
 * layouts, plus slides that depart from these by known amounts. What the slides agree on should
 * win over the places they inherit, and a single slide out of line should change nothing. Designs
 * are read with frames as an input, so one test reads the frames of the same parts first, while
 * the cover does with none.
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
import { usualPage } from '../../../../shared/slides/elements'
import { readDesigns } from '../designs/read-designs'
import { readTemplateFrames } from '../frames'
import { design, framesOf, near, paint, plain, rels } from '../template.fixture'

const title = (text: string) => placeholder('title', undefined, text)

test('logos that were copied onto most slides by hand are on new ones, though they never stand quite alike', async () => {
  // From slide to slide the logo moves by 8 across and 5 down, from x 20 to x 52, so equal boxes
  // can't be what identifies it. The other picture is on one slide of five.
  const slides = ['Owls', 'Bats', 'Cats', 'Moles', 'Mice'].map((text, i) => ({
    shapes: [
      title(text),
      picture('photo', [20 + 8 * i, 10 + 5 * i, 120, 110]),
      ...(i === 1 ? [picture('other', [700, 10, 120, 110])] : []),
    ],
  }))
  const { content } = await framesOf(design('m', plain), slides)
  expect(content.copy?.xml).toContain('r:embed="photo"')
  expect(content.copy?.xml).not.toContain('r:embed="other"')
})

test('on layouts without a place for content, that goes as far as what people drew there, though words end earlier', async () => {
  // The small line ends at 18, over the title, and so doesn't count as content. The right column
  // ends at 930 twice and at 910 three times; since ends may fall short by up to 24, all five
  // support 930 and only three support 910. From 30 to 930 makes the width of 900.
  const slides = ['Owls', 'Bats', 'Cats', 'Moles', 'Mice'].map((text, i) => ({
    shapes: [
      title(text),
      words(`About ${text}`, [40, 4, 100, 14]),
      words('Left', [30, 90, 400, 300 + text.length]),
      words('Right', [500, 90, i < 2 ? 430 : 410, 300]),
    ],
    layout: 'm/titleOnly',
  }))
  const narrow = design('m', { titleOnly: [placeholder('title')] })
  // The body of the master is narrower and lower than what people drew, so neither x 30 nor y 90
  // can come from it.
  narrow.master.xml = narrow.master.xml.replace(xfrm([40, 100, 880, 380]), xfrm([100, 150, 760, 330]))
  const { content } = await framesOf(narrow, slides)
  expect(content.sides).toEqual(near({ x: 30, w: 900 }))
  expect(content.body).toMatchObject(near({ y: 90 }))
})

test('boxes end where those on most slides do, though lines of words and titles are shorter', async () => {
  const short = { obj: [placeholder('title', [40, 20, 600, 60]), placeholder('body', [40, 100, 480, 380])] }
  // Gives the right edge of the content: that of the sides where the frame has them, else that of
  // the body. Words begin at 40, so a width of 880 ends at 920.
  const endWith = async (widths: number[], drawn: string[] = []) => {
    const slides = widths.map((w, i) => ({ shapes: [title(`Owls ${i}`), words('They hunt', [40, 300, w, 90])] }))
    const { sides, body } = (await framesOf(design('m', short, drawn), slides)).content
    const { x = 0, w = 0 } = sides ?? body ?? {}
    return x + w
  }
  // Five of six slides end at 920, which is enough to widen the place from its own end at 520.
  expect(await endWith([880, 880, 880, 880, 500, 880])).toBeCloseTo(920)
  // Six different ends agree on nothing, so the layout's 40 + 480 stays.
  expect(await endWith([880, 700, 500, 800, 600, 750])).toBeCloseTo(520)
  // The slides agree on 920 again, but the block begins at 800, so the room between 520 and 920
  // isn't free.
  expect(await endWith([880, 880, 880, 880, 500, 880], [block([800, 90, 160, 400])])).toBeCloseTo(520)
})

test('content stands where people draw it, also over a title at the foot of the page or beside one', async () => {
  // The first argument is the place of the title, the second that of the words drawn on each
  // slide.
  const bodyUnder = async (at: At, [x, y, w, h]: At) => {
    const slides = ['Owls', 'Bats', 'Cats', 'Moles', 'Mice'].map(text => ({
      shapes: [title(text), words('We sleep', [x, y, w, h])],
      layout: 'm/titleOnly',
    }))
    const moved = design('m', { titleOnly: [placeholder('title')] })
    moved.master.xml = moved.master.xml.replace(xfrm([40, 20, 880, 60]), xfrm(at))
    // The inherited body is 10 further in on both sides than the drawn words, so that there is a
    // wider room to move to.
    moved.master.xml = moved.master.xml.replace(xfrm([40, 100, 880, 380]), xfrm([x + 10, y, w - 20, h]))
    return (await framesOf(moved, slides)).content.body
  }
  // A title at 440 is below the content, so its lower edge at 510 must not push the content down.
  expect(await bodyUnder([40, 440, 880, 70], [40, 40, 880, 360])).toMatchObject(near({ y: 40 }))
  // This title ends at x 230, left of the content at 260. If it counted as standing over it,
  // content would begin at 340 instead of 60.
  expect(await bodyUnder([30, 40, 200, 300], [260, 60, 660, 400])).toMatchObject(near({ y: 60 }))
})

test('where slides are drawn by hand on an empty layout, content ends where most of theirs does', async () => {
  // It ends at 48, left of the heading at 88, and is narrow, so it is taken for a mark in the
  // margin. Counted as content, it would pull the left edge to 0.
  const strip = shape(`${xfrm([0, 0, 48, 540])}${fill('8A2020')}`)
  const slides = ['Owls', 'Bats', 'Cats', 'Moles', 'Mice', 'Foxes', 'Hares'].map((text, i) => ({
    shapes: [strip, words(text, [88, 38, 600, 40], 34), words('We sleep', [88, 116, 824, 300 + i], 16)],
    layout: 'm/blank',
  }))
  const { content } = await framesOf(design('m', { blank: [] }), slides)
  expect(content.body).toMatchObject(near({ x: 88, w: 824 }))
})

test('content isn’t as far to one side as on the one slide where somebody moved it', async () => {
  const low = design('m', { obj: [placeholder('title'), placeholder('body', [80, 150, 800, 160])] })
  const slides = ['Owls', 'Bats', 'Cats', 'Moles'].map((text, i) => ({
    shapes: [title(text), placeholder('body', i === 1 ? [40, 150, 815, 330] : undefined, 'We sleep')],
  }))
  const { body } = (await framesOf(low, slides)).content
  expect(body).toMatchObject(near({ x: 80, w: 800 }))
  // The layout gives a height of only 160: the place may grow downwards even though its sides
  // stay.
  expect(body?.h).toBeGreaterThan(300)
})

test('content has as much air above it as on most slides, and a full page can do without', async () => {
  const slidesAt = (...tops: number[]) =>
    tops.map((y, i) => ({ shapes: [title(`Owls ${i}`), words('We sleep', [60, y, 800, 300])], layout: 'm/obj' }))
  // Sorted, the tops are 100, 125, 128, 130 and 131. The one a third of the way up, at index 1, is
  // 125, which is near enough to the 128 expected.
  const airy = await framesOf(design('m', plain), slidesAt(100, 125, 130, 128, 131))
  expect(airy.content.body).toMatchObject(near({ y: 128 }))
  expect(airy.roomier?.[0]?.body?.y).toBeLessThan(110)
  // Here index 1 of the sorted tops is 101. A move of less than 8 isn't made, so content stays
  // where it was.
  const usual = await framesOf(design('m', plain), slidesAt(100, 102, 130, 101, 131))
  expect(usual.content.body?.y).toBeLessThan(108)
})

test('a cover whose title and smaller lines were typed into one box keeps the look of both, and where they begin', async () => {
  // Office files give sizes in hundredths of a point, so 60 is written as 6000.
  const line = (text: string, size: number, color: string) =>
    `<a:p><a:r><a:rPr sz="${size * 100}">${fill(color)}</a:rPr><a:t>${text}</a:t></a:r></a:p>`
  // The blank first line has a size of its own and takes up room: the box begins at 60, but the
  // visible title only at about 120.
  const lines = [line(' ', 50, '000000'), line('Old owls', 60, 'FFCC00'), line('A. Bat', 20, '112233')].join('')
  const cover = words('', [40, 60, 880, 400]).replace(/<a:p>.*<\/a:p>/, lines)
  const parts = {
    ...design('m', plain),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/obj', rels, xml: sheet('sld', [cover]) }],
    media: {},
    designs: [
      { name: 'slide 1', part: 'm/obj', slide: 's1', places: [{ kind: 'title' as const, order: 0, letters: 30 }] },
    ],
  }
  const designs = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  const { places: [place] = [], filled } = designs.get('slide 1') ?? {}
  expect(place).toMatchObject({ box: near({ y: 120 }), levels: [{ size: 60 }], next: { size: 20, color: '#112233' } })
  const paras = ['New', 'Me'].map(text => ({ runs: [{ text }] }))
  // Two paragraphs go into the one place: the first should take the look of the title at 60, the
  // second that of the smaller line at 20.
  const { copy } = filled?.([{ t: 'text', x: 0, y: 0, w: 9, h: 9, size: 60, paras } as never], []) ?? {}
  expect(copy?.xml).toMatch(/sz="6000".*>New<.*sz="2000".*>Me</)
})

test('a layout that a finished deck never used has its title and its content where the slides have theirs', async () => {
  // Close to where the slides have theirs, so these places should give way: the title goes from y
  // 60 to 20 and from a width of 800 to 880.
  const own = [placeholder('title', [40, 60, 800, 60]), placeholder('body', [100, 130, 760, 350])]
  // Title and content stand side by side here, which is too unlike the slides for their places to
  // be shared.
  const halves = [placeholder('title', [40, 200, 400, 100]), placeholder('body', [500, 60, 420, 400])]
  const slides = ['Owls', 'Bats', 'Cats', 'Moles', 'Mice'].map((text, i) => ({
    part: `s${i}`,
    layout: 'm/obj',
    rels,
    xml: sheet('sld', [title(text), placeholder('body', undefined, 'They see at night')]),
  }))
  const parts = {
    ...design('m', { obj: plain.obj, twoObj: own, picTx: halves }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides,
    media: {},
    designs: ['twoObj', 'picTx'].map(name => ({
      name,
      part: `m/${name}`,
      places: ['title' as const, 'text' as const].map((kind, order) => ({ kind, order, letters: 99 })),
    })),
  }
  const frames = await readTemplateFrames(parts, usualPage, paint)
  const designs = await readDesigns(parts, { names: ['twoObj', 'picTx'], frames, page: usualPage }, paint)
  expect(designs.get('twoObj')?.places).toMatchObject([
    { outer: near({ x: 40, y: 20, w: 880 }), isShared: true },
    { box: near({ x: frames.content.body?.x ?? 0 }), isShared: true },
  ])
  // A page that is drawn for something else keeps its own places.
  expect(designs.get('picTx')?.places).toMatchObject([{ outer: near({ y: 200 }) }, { outer: near({ x: 500 }) }])
})

test('points on a layout with room for a picture beside them have their title and their number where all others have them', async () => {
  const besidePicture = [
    placeholder('pic', [0, 0, 320, 540]),
    placeholder('title', [360, 40, 560, 60]),
    placeholder('body', [360, 120, 560, 360]),
    placeholder('sldNum', [360, 500, 60, 20]),
  ]
  const usual = [placeholder('title', [40, 20, 880, 60]), placeholder('sldNum', [40, 500, 60, 20])]
  const slide = { shapes: [placeholder('title', undefined, 'Owls')], layout: 'm/titleOnly' }
  const look = design('m', { obj: besidePicture, titleOnly: usual })
  const { content, points } = await framesOf(look, [slide, slide, slide])
  expect(points?.part).toBe('m/obj')
  // On its own layout all three begin at 360, right of the picture. Being equal to those of the
  // content shows that they were replaced, though the part is still that layout.
  expect([points?.title, points?.num, points?.body?.x]).toEqual([content.title, content.num, content.body?.x])
})

test('titles begin where people have moved theirs, as high as these, and not at the place of their layout', async () => {
  const look = design('m', { obj: [placeholder('title', [80, 30, 800, 50]), placeholder('body')] })
  // The anchor is added by hand to the moved title, as the last check wants it read from the
  // slides together with the box.
  const moved = placeholder('title', [50, 24, 840, 60], 'Owls').replace('<a:bodyPr', '<a:bodyPr anchor="t"')
  const slides = ['Barns', 'Church towers', 'Woods'].map((text, i) => ({
    shapes: [moved, words(text, [50, 140, 860, 200 + 40 * i])],
  }))
  const { content } = await framesOf(look, slides)
  expect(content.looks?.title?.box).toMatchObject({ ...near({ x: 50, y: 24 }), anchor: 'top' })
})
