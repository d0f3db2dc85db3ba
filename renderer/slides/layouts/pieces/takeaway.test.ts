/*
 * Lays out one fixed deck on templates whose old slides differ in the shapes drawn on them, and
 * looks at how the closing line of each slide turns out. Shapes go through elementsOn, which
 * builds the template and lays out the deck; closedLike then reduces the elements to plates and
 * closing words that can be compared. The strip helper draws the box that old slides may share.
 */
import { expect, test } from 'vitest'
import { block, placeholder, words } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

/**
 * The first and third slide end with a kicker or a takeaway, the second and fourth with a caption,
 * so the expected results alternate.
 */
const deck: DeckSpec = {
  title: 'Owls',
  theme: 'clarity',
  slides: [
    { layout: 'bullets', title: 'Why', bullets: ['They hunt', 'They sleep'], kicker: 'Be quiet at night' },
    { layout: 'table', title: 'Who', header: ['Name', 'Age'], rows: [['Anna', '3']], caption: 'Counted in May' },
    {
      layout: 'chart',
      title: 'More owls',
      chart: { type: 'bar', labels: ['May', 'June'], series: [{ name: 'Owls', values: [3, 5] }] },
      takeaway: 'They are back',
    },
    { layout: 'timeline', title: 'When', steps: [{ label: 'May' }, { label: 'June' }], caption: 'Doors open at 8' },
  ],
}

/**
 * Two old slides are drawn, the second from `others`: left out, it repeats the shapes, while an
 * empty list leaves them on one slide alone.
 */
async function elementsOn(shapes: string[], others = shapes) {
  const old = [shapes, others].map(drawn => ({ shapes: [placeholder('title', undefined, 'Owls'), ...drawn] }))
  const template = inThemeOf(deck, await framesOf(design('m', plain), old))
  const { theme } = template.content
  if (!theme) throw new Error('no theme')
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  return layoutDeck(deck, theme, new Map(), options).slides.map(({ els }) => els)
}

/** The boxes at the foot of each slide by their fill and place, and its closing words or its small ones below the content. */
async function closedLike(shapes: string[], others = shapes) {
  return (await elementsOn(shapes, others)).map(els => {
    const boxes = els.flatMap(one => (one.t === 'rect' && one.name === 'Plate' ? [[one.fill, one.x, one.y]] : []))
    const said = els.find(({ name = '' }) => /^(Takeaway|Caption)$/.test(name))
    // A takeaway is told by its colour and boldness, a caption by its name; undefined means that
    // the slide has neither.
    return { boxes, said: said?.t === 'text' && said.name === 'Takeaway' ? [said.color, !!said.bold] : said?.name }
  })
}

/**
 * The replacement needs the exact run properties that words writes: if they differ, it changes
 * nothing and the text isn't made white and bold.
 */
const strip = (y: number) => [
  block([40, y, 880, 40], '303840'),
  block([40, y, 6, 40], 'CC1122'),
  words('Owls see three times as well as we do', [70, y, 800, 40]).replace(
    '<a:rPr sz="1800"/>',
    '<a:rPr sz="1800" b="1"><a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill></a:rPr>',
  ),
]

test("what closes a slide stands in the house's own box for that, at its place, or else quietly on the page, and a caption is only small words", async () => {
  const boxed = {
    boxes: [
      ['#303840', 40, 440],
      ['#CC1122', 40, 440],
    ],
    said: ['#FFFFFF', true],
  }
  // On one slide alone, it stands where the rest ends.
  const alone = await closedLike(strip(440), [])
  // Four plates are two on the slide with the kicker and two on the one with the takeaway.
  expect(alone.flatMap(({ boxes }) => boxes)).toHaveLength(4)
  const [quiet, small] = [[expect.any(String), false], 'Caption'].map(said => ({ boxes: [], said }))
  expect(await closedLike(strip(440))).toEqual([boxed, small, boxed, small])
  expect(await closedLike([])).toEqual([quiet, small, quiet, small])
  // Rows of a list that look the same close nothing.
  expect(await closedLike([...strip(380), ...strip(440)])).toEqual([quiet, small, quiet, small])
})

test('in a box that has small print, what sums up points is no footnote to them', async () => {
  const [points = []] = await elementsOn(strip(440).map(shape => shape.replace('sz="1800"', 'sz="1100"')))
  const said = points.find(({ name }) => name === 'Takeaway')
  // Without such a text the value is false, which fails the comparison.
  expect(said?.t === 'text' && said.size).toBeGreaterThan(20)
})
