/*
 * Follows icons from their names in a deck to the drawings on a finished slide. Each test builds
 * the XML of a slide and a design that points into it by number, has withNewIcons put icons into
 * that design, and reads the result with readDesigns. What comes out is compared by place, width
 * and colour, mostly with icons 46 wide. The numbers in a design must fit the order of the shapes
 * in the XML, so a change to one needs a change to the other.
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
} from '../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../shared/slides/deck'
import { usualPage } from '../../../shared/slides/elements'
import type { inkOfPicture } from '../pictures/ink'
import { readDesigns } from '../template/designs/read-designs'
import { design, paint, plain, rels } from '../template/template.fixture'
import { withNewIcons } from './new-icons'

/** Two parts with a star on a disc over the words of each. */
const slide = sheet('sld', [
  placeholder('title', [40, 20, 880, 60], 'Two'),
  ...[0, 1].flatMap(i => [
    shape(`${xfrm([100 + 400 * i, 120, 80, 80])}<a:prstGeom prst="ellipse"/>${fill('225544')}`),
    block([120 + 400 * i, 140, 40, 40], 'FFFFFF'),
    words('Owls', [60 + 400 * i, 220, 300, 60]),
  ]),
])
/**
 * Shapes count from 0 in the order of the XML: the title is 0, then come disc, block and words for
 * each part. So the words are 3 and 6, and the old icons 2 and 5.
 */
const parts = [[3], [6]]
/**
 * At 12700 units to a point, the page is 960 by 540 points.
 */
const template = {
  ...design('m', plain),
  ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
  slides: [{ part: 's1', layout: 'm/obj', rels, xml: slide }],
  designs: [
    {
      name: 'slide 1',
      part: 'm/obj',
      slide: 's1',
      parts,
      places: [0, 3, 6].map(order => ({ kind: order ? ('text' as const) : ('title' as const), order, letters: 40 })),
      ...{ gone: [2, 5], oldIcons: [2, 5] },
    },
  ],
}

/**
 * Reduces each drawing to its left, top, width and first fill colour, with the faults beside them.
 */
const iconsFor = async (icons: string[], own = template, inkOf?: typeof inkOfPicture) => {
  const { drawn, faults } = await drawnFor(icons, own, inkOf)
  return [drawn.map(({ x, y, w, code }) => [x, y, w, /fill="(#\w+)"/.exec(code)?.[1]]), faults]
}

/**
 * Runs one slide through both steps. It returns whole drawings, for tests that look at their code
 * or at `lacksIcons`.
 */
async function drawnFor(icons: string[], own: typeof template, inkOf?: typeof inkOfPicture) {
  const slides = [
    { layout: 'design', design: 'slide 1', title: 'Two', places: [{ text: 'Owls' }, { text: 'Bats' }], icons },
  ]
  const job = await withNewIcons(
    {
      deck: { title: '', theme: 'clarity', slides } as unknown as DeckSpec,
      template: own,
    },
    inkOf,
  )
  const [first] = job.deck.slides
  // A slide that got its icons now names a new design. One that didn't still names the old one,
  // which is then read without new drawings.
  const name = (first?.layout === 'design' && first.design) || ''
  const read = (await readDesigns(job.template, { names: [name], frames: {}, page: usualPage }, paint)).get(name)
  const drawn = read?.behind?.flatMap(one => (one.t === 'draw' ? one : [])) ?? []
  return { drawn, faults: [...job.faults.values()], lacksIcons: read?.lacksIcons }
}

// The old block at 120 is 40 wide and has its middle at 140. The new icon begins at 117 and is 46
// wide, so its middle is 140 too.
test('each part of a finished slide has the icon that its new words ask for where the old one stood, in its colour', async () => {
  const [first, second] = [
    [117, 137, 46, '#FFFFFF'],
    [517, 137, 46, '#FFFFFF'],
  ]
  // The first name is found with its words joined, "arrowuupleft". The second isn't, so its last
  // word, "truck", decides.
  expect(await iconsFor(['ArrowUUpLeft', 'delivery truck'])).toEqual([[first, second], []])
  // "light" is first taken as part of the name, and left out only when nothing is called that.
  const codeOf = async (icon: string) => (await drawnFor([icon, icon], template)).drawn[0]?.code
  expect(await codeOf('cursor-click-light')).toBe(await codeOf('cursor-click'))
  // One icon for two parts changes nothing on the slide and is a fault.
  expect(await iconsFor(['truck'])).toEqual([[], [expect.stringContaining('needs 2 icons')]])
  // One unknown name of two is still few enough: a circle stands in for it, so both places are
  // filled, and the fault is told all the same.
  expect(await iconsFor(['owlery', 'truck'])).toEqual([[first, second], [expect.stringContaining('"owlery"')]])
})

/** With a drawing on the disc over the words of each, so far from its middle. */
function onThreeDiscs(said: string, aside = [0, 0, 0]): typeof template {
  const [old] = template.designs
  const places = [0, 3, 6, 9].map(order => ({
    kind: order ? ('text' as const) : ('title' as const),
    order,
    letters: 40,
  }))
  // As with two parts, each has disc, block and words, so the numbers go on in steps of three.
  const three = { ...old, places, parts: [[3], [6], [9]], gone: [2, 5, 8], oldIcons: [2, 5, 8] }
  const parts = aside.flatMap((by, i) => [
    shape(`${xfrm([100 + 300 * i, 120, 80, 80])}<a:prstGeom prst="ellipse"/>${fill('225544')}`),
    block([120 + 300 * i + by, 140 - by, 40, 40], 'FFFFFF'),
    words(said, [60 + 300 * i, 220, 200, 60]),
  ])
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Three'), ...parts])
  return { ...template, slides: [{ part: 's1', layout: 'm/obj', rels, xml }], designs: [three] } as typeof template
}

const trucks = ['truck', 'truck', 'truck']

// Without icons, withNewIcons hands the job back as it came, so the first two runs read the old
// design itself. They differ only in the words: plain ones lack nothing, figures do. With three
// icons, figures lack nothing either.
test('a slide is known to lack icons where it has neither new ones nor numbers, as next to figures', async () => {
  const lacksWith = async (said: string, icons: string[]) => (await drawnFor(icons, onThreeDiscs(said))).lacksIcons
  expect([await lacksWith('Owls', []), await lacksWith('75 %', []), await lacksWith('75 %', trucks)]).toEqual([
    false,
    true,
    false,
  ])
})

test('new icons stand in the same place on all plates, where an old one looked right a little beside it', async () => {
  // The second block has its middle at 447, 153, but its disc at 440, 160. The new icon goes by
  // the disc: 417 and half of 46 make 440.
  const [icons] = await iconsFor(trucks, onThreeDiscs('Owls', [0, 7, 0]))
  expect(icons).toEqual([0, 1, 2].map(i => [117 + 300 * i, 137, 46, '#FFFFFF']))
})

test('things that stood on one floor make room for icons that do, and are no larger', async () => {
  // Of different height and width, but both end at 200: 180 and 20, 150 and 50.
  const things: At[] = [
    [100, 180, 80, 20],
    [510, 150, 32, 50],
  ]
  const xml = sheet('sld', [
    placeholder('title', [40, 20, 880, 60], 'Two'),
    ...things.flatMap((at, i) => [block(at, '225544'), words('Owls', [60 + 400 * i, 220, 300, 60])]),
  ])
  const [old] = template.designs
  // There are no discs here, so each part takes two numbers: the thing, then its words.
  const orders = { parts: [[2], [4]], gone: [1, 3], oldIcons: [1, 3] }
  const places = [0, 2, 4].map(
    (order, i) => ({ ...old?.places[i], order }) as NonNullable<typeof old>['places'][number],
  )
  const designs = [{ name: 'slide 1', part: 'm/obj', slide: 's1', ...orders, places }]
  const own = { ...template, slides: [{ part: 's1', layout: 'm/obj', rels, xml }], designs }
  // 154 and 46 make 200, the old floor. Across, each keeps the middle of its own thing: 140 for
  // the first, 526 for the second.
  expect(await iconsFor(['truck', 'truck'], own)).toEqual([
    [
      [117, 154, 46, '#225544'],
      [503, 154, 46, '#225544'],
    ],
    [],
  ])
})

// Each pair is the left and width of an old icon, from top to bottom. Middles are compared rather
// than left edges, so the size of the new icons doesn't matter here.
test('new icons below each other have one axis, and keep the edge at which old ones of several widths began or ended', async () => {
  const middlesFor = async (...old: [x: number, w: number][]) => {
    const parts = old.flatMap(([x, w], i) => [
      block([x, 140 + 100 * i, w, 40], '225544'),
      words('Owls', [200, 140 + 100 * i, 300, 40]),
    ])
    const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Three'), ...parts])
    const orders = { parts: [[2], [4], [6]], gone: [1, 3, 5], oldIcons: [1, 3, 5] }
    const places = [0, 2, 4, 6].map(order => ({
      kind: order ? ('text' as const) : ('title' as const),
      order,
      letters: 40,
    }))
    const designs = [{ name: 'slide 1', part: 'm/obj', slide: 's1', ...orders, places }]
    const own = { ...template, slides: [{ part: 's1', layout: 'm/obj', rels, xml }], designs }
    const { drawn } = await drawnFor(trucks, own)
    return drawn.map(({ x, w }) => Math.round(x + w / 2))
  }
  // All begin at 60. Their middles are 70, 80 and 85, and the new axis is the one in between.
  expect(await middlesFor([60, 20], [60, 40], [60, 50])).toEqual([80, 80, 80])
  // All end at 120, with middles at 110, 100 and 95. Again the one in between holds, which is that
  // of the icon 40 wide.
  expect(await middlesFor([100, 20], [80, 40], [70, 50])).toEqual([100, 100, 100])
  // Neither edge is shared. The middles are 82, 80 and 83, so the axis is 82.
  expect(await middlesFor([72, 20], [60, 40], [58, 50])).toEqual([82, 82, 82])
})

test('where old icons were pictures, new ones have their colour, also on a pale ground, and the size of what these showed', async () => {
  // The pictures take the place of the blocks in the order of shapes, so the design of the
  // template still fits.
  const xml = sheet('sld', [
    placeholder('title', [40, 20, 880, 60], 'Two'),
    ...[0, 1].flatMap(i => [
      shape(`${xfrm([100 + 400 * i, 120, 80, 80])}<a:prstGeom prst="ellipse"/>${fill('77CC55')}`),
      picture('photo', [110 + 400 * i, 130, 60, 60]),
      words('Owls', [60 + 400 * i, 220, 300, 60]),
    ]),
  ])
  const own = { ...template, slides: [{ part: 's1', layout: 'm/obj', rels, xml }] }
  // Two thirds of a picture 60 wide are 40, as wide as the blocks in the other tests, hence the
  // same 46. The stroke of 0.03 is far below the limit for lines, so the outlines for line icons
  // are used.
  const ink = { color: '#FFFFFF', share: { w: 2 / 3, h: 0.5 }, stroke: 0.03 }
  // The ink is handed in, so no picture has to be read.
  expect(await iconsFor(['truck', 'truck'], own, async () => ink)).toEqual([
    [
      [117, 137, 46, '#FFFFFF'],
      [517, 137, 46, '#FFFFFF'],
    ],
    [],
  ])
})

test('where old icons were drawn in lines, new ones have lines as wide as these', async () => {
  // Takes the width of the old lines in points and gives that of the added stroke for each new
  // icon, or 0 where its code has none.
  const widthWith = async (points: number) => {
    const line = `<a:noFill/><a:ln w="${12700 * points}">${fill('225544')}</a:ln>`
    const boxes = [0, 1].flatMap(i => [
      shape(`${xfrm([100 + 400 * i, 120, 64, 64])}<a:prstGeom prst="rect"/>${line}`),
      words('Owls', [60 + 400 * i, 220, 300, 60]),
    ])
    const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Two'), ...boxes])
    // `hasLineIcons` is set by hand: the old icons are shapes, and withInks finds out about lines
    // only from pictures.
    const orders = { parts: [[2], [4]], gone: [1, 3], oldIcons: [1, 3], hasLineIcons: true }
    const places = [0, 2, 4].map(order => ({
      kind: order ? ('text' as const) : ('title' as const),
      order,
      letters: 40,
    }))
    const designs = [{ name: 'slide 1', part: 'm/obj', slide: 's1', ...orders, places }]
    const own = { ...template, slides: [{ part: 's1', layout: 'm/obj', rels, xml }], designs }
    const { drawn } = await drawnFor(['truck', 'truck'], own)
    return drawn.map(({ code }) => Number(/stroke-width="([\d.]+)"/.exec(code)?.[1] ?? 0))
  }
  // An icon has thin lines of its own, and is no heavier than twice these.
  const [hairline, usual, heavy] = [await widthWith(0.5), await widthWith(3), await widthWith(9)]
  expect(hairline).toEqual([0, 0])
  // One digit means within 0.05, so small changes in the outlines' own lines don't break this.
  expect(usual[0]).toBeCloseTo(0.7, 1)
  expect(heavy[0]).toBeCloseTo(2.3, 1)
})

// Head and body leave a gap of 6, from 152 to 158. Together they reach from 60 to 100 and from 140
// to 180, so their middle is 80, 160, and so is that of an icon 46 wide at 57, 137.
test('a new icon stands where the strokes of an old one did that don’t touch each other, also when a part is left out', async () => {
  const part = (i: number) => {
    // The middle icon has a narrower head and no group, so only nearness holds its two blocks
    // together.
    const [head, body] = [
      block([60 + 300 * i, 140, i === 1 ? 18 : 20, 12], 'C00060'),
      block([60 + 300 * i, 158, 40, 22], 'C00060'),
    ]
    // A small one near the other belongs to it also without their group.
    const icon = i === 1 ? head + body : `<p:grpSp><p:grpSpPr/>${head}${body}</p:grpSp>`
    return [icon, words('Owls', [110 + 300 * i, 140, 200, 40])]
  }
  const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Three'), ...[0, 1, 2].flatMap(part)])
  // `shown` says how many parts stay, counted from the front of `parts`. The order of these
  // therefore decides which is left out.
  const iconsOf = async (shown: number, ...parts: number[][]) => {
    const [own] = template.designs
    const places = [0, 3, 6, 9].map(order => ({
      kind: order ? ('text' as const) : ('title' as const),
      order,
      letters: 40,
    }))
    // A group has no number of its own, only what is in it: two blocks and then words for each
    // part.
    const old = [1, 2, 4, 5, 7, 8]
    const three = { ...own, places, parts, gone: old, oldIcons: old, shown }
    const inThree = { ...template, slides: [{ part: 's1', layout: 'm/obj', rels, xml }], designs: [three] }
    return (await iconsFor(['truck', 'truck', 'truck'].slice(0, shown), inThree as never))[0]
  }
  expect(await iconsOf(3, [3], [6], [9])).toEqual([0, 1, 2].map(i => [57 + 300 * i, 137, 46, '#C00060']))
  // The words of the one in the middle still lie where the last one moves.
  expect(await iconsOf(2, [3], [9], [6])).toHaveLength(2)
})
