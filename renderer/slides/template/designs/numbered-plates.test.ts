/*
 * Most tests here fill a whole design with new words through `readDesigns` and look at the XML of
 * the copy: which numbers stand on it, where, and in which colour, or whether the discs are still
 * there. `filledSlide` builds the slide and its design, and `numbersOn` picks the numbers out of
 * the result. Orders in the design count the shapes as they are written on the slide, so both have
 * to be changed together. The last two tests call `gapsIn` and `nearestTo` directly.
 */
import { expect, test } from 'vitest'
import { block, fill, picture, shape, sheet, words, xfrm } from '../../../../shared/office/template.fixture'
import { usualPage } from '../../../../shared/slides/elements'
import { slideMapping } from '../drawing/placement'
import { child, rootOf } from '../nodes'
import { design, paint, plain, rels } from '../template.fixture'
import { type Leaf, leavesOf } from './leaves'
import { gapsIn, nearestTo } from './numbered-plates'
import { readDesigns } from './read-designs'

/**
 * Discs begin at `x` and icons 20 further right, so a disc of the usual 80 has its icon of 40
 * right in its middle.
 */
const disc = (x: number, side = 80, color = '205040') =>
  shape(`${xfrm([x, 130, side, 80])}<a:prstGeom prst="ellipse"/>${fill(color)}`)
const icon = (x: number) => shape(`${xfrm([x + 20, 150, 40, 40])}<a:prstGeom prst="sun"/>${fill('FFEEDD')}`)

/** The place of a picture that the model has left out. */
const leftOut = (x: number) => `<p:sp><p:spPr>${xfrm([x + 20, 150, 40, 40])}</p:spPr></p:sp>`

/** What is written on its slide for three parts, whose icons are gone. */
async function numbersOn(...slide: Parameters<typeof filledSlide>) {
  // Each shape is cut out of the XML by itself. Only a text that is a single digit counts, so the
  // new words drop out. The place is turned from EMU back into points.
  return (await filledSlide(...slide)).split(/<(?:p:)?sp /).flatMap(written => {
    const [x, text, color] = [/off x="(\d+)"/, /t>(\d)</, /val="(\w{6})"/].map(sign => written.match(sign)?.[1])
    return text ? [[text, Math.round(Number(x) / 12700), color]] : []
  })
}

/**
 * `shown` is how many of the heads are kept: the words after these are listed as gone, along with
 * the icons. `second` is the top of the second head.
 */
async function filledSlide(discs: string[], heads: string[], second = 330, shown = heads.length, drawIcon = icon) {
  const icons = [100, 400, 700].map(drawIcon)
  // The title has order 0, then come the discs, the three icons and the words. With three discs,
  // the icons are 4 to 6 and the words begin at 7.
  const oldIcons = icons.map((_, i) => 1 + discs.length + i)
  // The second part's words stand lower, and those of the first one are closer to its disc.
  const texts = heads.map((text, i) => words(text, [20 + 300 * i, i === 1 ? second : 230, 280, 60]))
  const orders = heads.map((_, i) => 1 + discs.length + icons.length + i)
  const parts = {
    ...design('m', plain),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [
      {
        part: 's1',
        layout: 'm/obj',
        rels,
        xml: sheet('sld', [words('Owls', [60, 20, 800, 50], 32), ...discs, ...icons, ...texts]),
      },
    ],
    media: {},
    designs: [
      {
        name: 'slide 1',
        part: 'm/obj',
        slide: 's1',
        gone: [...oldIcons, ...orders.slice(shown)],
        ...(drawIcon !== leftOut && { oldIcons }),
        ...((shown < heads.length || heads.length === 2) && { parts: orders.map(order => [order]), shown }),
        places: [
          { kind: 'title' as const, order: 0, letters: 30 },
          ...orders.slice(0, shown).map(order => ({ kind: 'text' as const, order, letters: 30 })),
        ],
      },
    ],
  }
  const designs = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  const text = { t: 'text' as const, x: 0, y: 0, w: 9, h: 9, size: 18, paras: [{ runs: [{ text: 'New' }] }] }
  const { copy } = designs.get('slide 1')?.filled?.([text, text, text, text] as never, []) ?? {}
  return copy?.xml ?? ''
}

test('discs that lost the icons of old words have the numbers of their parts, in the colour of the icons', async () => {
  const discs = [700, 100, 400].map(x => disc(x))
  // The discs are written from 700, 100 and 400, but the numbers go from left to right with the
  // words. Each begins 16 points inside its disc.
  expect(await numbersOn(discs, ['Nest', 'Hunt', 'Fly'])).toEqual([
    ['1', 116, 'FFEEDD'],
    ['2', 416, 'FFEEDD'],
    ['3', 716, 'FFEEDD'],
  ])
  // Drawn by hand.
  expect(await numbersOn([disc(100), disc(400, 86), disc(700)], ['Nest', 'Hunt', 'Fly'])).toHaveLength(3)
  // How long each takes counts none of them.
  expect(await numbersOn(discs, ['Nest', 'Hunt', 'Fly', '9 days', '1 night', '3 weeks'])).toHaveLength(3)
  // The third words are gone here, so the third disc gets no number although it is there.
  const ofTwo = await numbersOn(
    [100, 400, 700].map(x => disc(x)),
    ['Nest', 'Hunt', 'Fly'],
    230,
    2,
  )
  expect(ofTwo.map(([text]) => text)).toEqual(['1', '2'])
  const pale = ['CCDD66', '6699CC', '205040'].map((color, i) => disc(100 + 300 * i, 80, color))
  const colors = (await numbersOn(pale, ['Nest', 'Hunt', 'Fly'])).map(([, , color]) => color)
  // The colour of the icons is kept only on the dark disc. On the two paler ones the number is
  // black.
  expect(colors).toEqual(['000000', '000000', 'FFEEDD'])
  const sign = (x: number) => (x < 700 ? icon(x) : icon(x).replace('FFEEDD', 'CC2222'))
  // One sign of three is red. All numbers still get the one colour that the other two share.
  expect((await numbersOn(discs, ['Nest', 'Hunt', 'Fly'], 230, 3, sign)).map(([, , color]) => color)).toEqual(
    Array(3).fill('FFEEDD'),
  )
})

test('next to figures and addresses, a disc goes with its icon, and the coloured head of a card stays', async () => {
  const slideWith = (side: number, heads: string[]) =>
    filledSlide(
      [100, 400, 700].map(x => disc(x, side)),
      heads,
      230,
    )
  const figures = ['41 %', '$9m', '7 min']
  // Beside figures or an address no ellipse may be left, at a width of 80. At 160 the same shapes
  // have to stay.
  expect(await slideWith(80, figures)).not.toContain('ellipse')
  expect(await slideWith(80, ['Nest', 'ann@owls.example', 'Fly'])).not.toContain('ellipse')
  expect(await slideWith(160, figures)).toContain('ellipse')
  // And on two sides, which nobody counts.
  expect(await slideWith(80, ['Nest', 'Hunt'])).not.toMatch(/ellipse|>1</)
  // The icon on the second disc is of two small shapes.
  const halves = (x: number) => block([x === 700 ? 452 : x + 12, 160, x === 100 ? 56 : 16, 16])
  expect(await filledSlide([disc(100), disc(400)], ['41 %', '$9m'], 230, 2, halves)).not.toContain('ellipse')
  const line = shape(`${xfrm([140, 170, 600, 0])}<a:prstGeom prst="line"/>`)
  // Drawn by hand, from one to the next.
  const arrow = shape(`${xfrm([190, 160, 200, 20])}<a:custGeom/>`)
  for (const link of [line, arrow]) {
    // Years are figures too, but discs joined by a line or an arrow keep their place and are
    // numbered. The line runs through the middles of all three, from 140 to 740, and the arrow
    // only fills the space from 190 to 390.
    const joined = [link, ...[100, 400, 700].map(x => disc(x))]
    expect(await numbersOn(joined, ['1999', '2012', '2026'], 230)).toHaveLength(3)
  }
})

test('icons that stood over words on the page itself leave the numbers of their parts, but none over an address', async () => {
  expect(await numbersOn([], ['Owls', 'Bats', 'Cats'], 230, 3, leftOut)).toEqual([])
  const heads = ['Nest', 'Hunt', 'Fly']
  const numbers = await numbersOn([], heads, 230)
  expect(numbers.map(([text, , color]) => [text, color])).toEqual(['1', '2', '3'].map(text => [text, 'FFEEDD']))
  // Pictures have no fill to take a colour from, so these numbers are black.
  const pictures = await numbersOn([], heads, 230, 3, x => picture('icon', [x + 20, 150, 40, 40]))
  expect(pictures.map(([text, , color]) => [text, color])).toEqual(['1', '2', '3'].map(text => [text, '000000']))
  expect(await numbersOn([], ['Nest', 'ann@owls.example', 'Fly'], 230)).toEqual([])
  // Heads that count by themselves get no second number.
  expect(await numbersOn([], ['Day 0', 'Day 3', 'Day 9'], 230)).toEqual([])
  // Its icon is not over it.
  expect(await numbersOn([], heads)).toEqual([])
})

// The middle disc in the last row is 120 wide beside 80. One of 86 still passes for alike in the
// test above.
test.each([
  ['whose parts are numbered already', [100, 400, 700].map(x => disc(x)), ['1 Nest', '2 Hunt', '3 Fly']],
  [
    'that are cards with the words on them',
    [60, 360, 660].map(x => block([x, 120, 180, 190])),
    ['Nest', 'Hunt', 'Fly'],
  ],
  ['that differ', [disc(100), disc(400, 120), disc(700)], ['Nest', 'Hunt', 'Fly']],
])('nothing is numbered on plates %s', async (_, plates, heads) => {
  expect(await numbersOn(plates, heads)).toEqual([])
})

test('an icon that is gone leaves a gap beside its words, and a line from the foot of the page leaves none', () => {
  const slide = sheet('sld', [icon(100), words('Owl Trust', [40, 480, 200, 40])])
  const tree = child(rootOf(slide), 'cSld', 'spTree')
  const leaves = tree ? leavesOf(tree, slideMapping(1 / 12700)) : []
  // Both shapes are listed as gone, but only the icon's box comes back. The line of words ends at
  // 520, near the foot of a page 540 high.
  expect(gapsIn(leaves, [], [0, 1])).toEqual([{ x: 120, y: 150, w: 40, h: 40 }])
})

test('a disc in the midst between two columns belongs to the words after it', () => {
  const texts = [170, 610].map(x => ({ box: { x, y: 120, w: 300, h: 120 } }) as Leaf)
  // The second disc goes from 490 to 590, which is 20 from the end of the first column at 470 and
  // 20 from the start of the second at 610. In such a tie the words after it win.
  expect([50, 490].map(x => nearestTo({ x, y: 130, w: 100, h: 100 }, texts))).toEqual([0, 1])
})
