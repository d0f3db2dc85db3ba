/*
 * Compares what boxes and heading colours a comparison of two columns gets from differing old
 * decks. The helper boxesOn does the whole run, from old pages to laid-out slide, so that each
 * case differs in its layouts and drawn pages alone. The cases set a template's own pair of boxes
 * against its other boxes, against coloured shares and against a layout without boxes.
 */
import { expect, test } from 'vitest'
import { type At, block, fill, placeholder, shape, words, xfrm } from '../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf, plain } from '../template.fixture'

const [grey, red, pale] = ['808080', 'C4122F', 'EDEFF1']
/** Half of its outline's colour shows. */
const framed = ([x, y, w, h]: At) => {
  // Over white, half of 808080 comes to (128 + 255) / 2, about 192, which is the C0C0C0 expected
  // below.
  const outline = `<a:ln><a:solidFill><a:srgbClr val="${grey}"><a:alpha val="50000"/></a:srgbClr></a:solidFill></a:ln>`
  const inRed = (text: string) => text.replace('sz="1800"/>', `sz="1800">${fill(red)}</a:rPr>`)
  return [
    shape(`${xfrm([x, y, w, h])}<a:prstGeom prst="rect"/>${fill('FFFFFF')}${outline}`),
    inRed(words('For steel', [x + 10, y + 10, w - 20, 30])),
    words('Two to twenty millimetres wide, with three, four or five edges', [x + 10, y + 50, w - 20, 200]),
  ]
}
/**
 * These fields are 260 wide at steps of 300, so gaps of 40 keep them apart as boxes.
 */
const figures = [60, 360, 660].flatMap(x => [block([x, 130, 260, 150], pale), words('41 tools', [x, 150, 260, 40])])
/**
 * Here width and step are both 300, so the fields touch and form one bar, whose parts must not
 * pass for boxes.
 */
const shares = ['CDA679', '8A5A3C', 'E39B3C'].flatMap((color, i) => [
  block([60 + 300 * i, 130, 300, 90], color),
  words('£30', [60 + 300 * i, 150, 260, 40]),
])

/**
 * An additional page with nothing but a title comes before those given.
 */
async function boxesOn(layouts: Record<string, string[]>, ...pages: string[][]) {
  const frames = await framesOf(
    design('m', layouts),
    [[], ...pages].map(shapes => ({ shapes: [placeholder('title', undefined, 'Tools'), ...shapes] })),
  )
  const points = ['Sharp', 'Long']
  const columns = [
    { heading: 'Ours', points },
    { heading: 'Theirs', points },
  ]
  const slides: SlideSpec[] = [{ layout: 'comparison', title: 'Two offers', columns }]
  const deck: DeckSpec = { title: 'Tools', theme: 'clarity', slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const [{ els } = { els: [] }] = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
  // All rectangles on the slide are returned, so an empty list means that the columns stand on the
  // bare page.
  return {
    boxes: els.flatMap(one => (one.t === 'rect' ? [{ fill: one.fill, stroke: one.stroke }] : [])),
    heads: els.flatMap(one => (one.t === 'text' && one.name === 'Heading' ? one.color : [])),
  }
}

test('two sides stand in the boxes that a template has for two, and fields that show shares are none', async () => {
  const sides = [...framed([60, 130, 400, 300]), ...framed([500, 130, 400, 300])]
  // The three decks share no state, so they can be built at the same time.
  const [own, usual, bare] = await Promise.all([
    boxesOn(plain, figures, sides),
    boxesOn(plain, figures),
    boxesOn(plain, shares),
  ])
  expect(own).toEqual({ boxes: Array(2).fill({ fill: '#FFFFFF', stroke: '#C0C0C0' }), heads: [`#${red}`, `#${red}`] })
  // Without a pair of its own, the template lends the pale fill of its figures' boxes to both
  // sides.
  expect(usual.boxes).toEqual(Array(2).fill({ fill: `#${pale}`, stroke: undefined }))
  expect(bare.boxes).toEqual([])
})

test("where a template's own page for two texts has no boxes, two sides have none, whatever stands in boxes elsewhere", async () => {
  const halves = [60, 500].map(x => placeholder('body', [x, 130, 400, 300]))
  // The two body placeholders lie just where the framed boxes of the second case are drawn, and
  // this entry takes the place of any twoObj in plain.
  const layouts = { ...plain, twoObj: [placeholder('title'), ...halves] }
  const sides = [...framed([60, 130, 400, 300]), ...framed([500, 130, 400, 300])]
  const [bare, own] = await Promise.all([boxesOn(layouts, figures), boxesOn(layouts, figures, sides)])
  // Boxes that were really drawn for two sides win over the empty layout; those of the figures
  // don't.
  expect([bare.boxes.length, own.boxes.length]).toEqual([0, 2])
})
