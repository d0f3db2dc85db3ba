/*
 * Builds an old deck with coloured discs that carry percentages and with a row of numbered, shaded
 * cards, then lays out a new deck in the theme taken from it. The new figures, step discs and
 * cards must have the old fills, gradient and hard shadow. The drawn shapes go through framesOf
 * and inThemeOf, and layoutDeck meets them just as part of the template.
 */
import { expect, test } from 'vitest'
import { type At, fill, placeholder, shape, textBody, words, xfrm } from '../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf, plain } from '../template.fixture'

const [pink, mint, blue] = ['FF9EBB', 'A8E6CF', '2255AA']
const hard =
  '<a:effectLst><a:outerShdw dist="76200" dir="2700000"><a:srgbClr val="101010"/></a:outerShdw></a:effectLst>'

/**
 * With no text, the empty string itself is passed on, so the bar of the steps gets no text body.
 */
const drawn = (preset: string, at: At, paint: string, text = '') =>
  shape(`${xfrm(at)}<a:prstGeom prst="${preset}"/>${paint}${hard}`, text && textBody(text))
const shaded = `<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="FFFFFF"/></a:gs><a:gs pos="100000">
  <a:srgbClr val="E0E0C0"/></a:gs></a:gsLst><a:lin ang="5400000"/></a:gradFill>`

const figures = [pink, mint].flatMap((color, i) => [
  drawn('ellipse', [100 + 400 * i, 130, 220, 220], fill(color), `${41 + i} %`),
  words('of all kiosks', [80 + 400 * i, 360, 260, 40]),
])
/**
 * The bar at 158 runs through the discs, whose middles lie at 160. For n = 1 the disc is at x 100
 * and its card at x 50, 20 below the disc's lower edge.
 */
const steps = [
  drawn('rect', [120, 158, 640, 3], fill(blue)),
  ...[1, 2, 3].flatMap(n => [
    drawn('ellipse', [290 * n - 190, 140, 40, 40], fill(blue), `${n}`),
    drawn('roundRect', [290 * n - 240, 200, 270, 180], shaded, 'We look at the place'),
  ]),
]

test('figures, steps and boxes have the shapes, the colours and the shadows of those on the old slides', async () => {
  const frames = await framesOf(
    design('m', plain),
    [[], figures, steps].map((shapes, i) => ({ shapes: [placeholder('title', undefined, `Page ${i}`), ...shapes] })),
  )
  const slides: SlideSpec[] = [
    { layout: 'title', title: 'Kiosks' },
    {
      layout: 'metrics',
      title: 'Now',
      metrics: [
        { value: '9', label: 'kiosks' },
        { value: '74 %', label: 'come again' },
      ],
    },
    { layout: 'pipeline', title: 'Next', steps: [{ label: 'Look' }, { label: 'Plan' }, { label: 'Open' }] },
  ]
  const deck: DeckSpec = { title: 'Kiosks', theme: 'clarity', slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
  // The distance 76200 is 6 points of 12700 each and the direction 2700000 is 45 degrees, so both
  // offsets are 6 × cos 45°, about 4.24.
  const shadow = expect.objectContaining({ x: expect.closeTo(4.24), y: expect.closeTo(4.24), color: '#101010' })
  const discs = laid.map(({ els }) => els.filter(one => one.t === 'ellipse'))
  expect(discs[1]).toMatchObject([pink, mint].map(color => ({ fill: `#${color}`, shadow })))
  expect(discs[2]).toMatchObject([1, 2, 3].map(() => ({ fill: `#${blue}`, shadow })))
  const cards = laid[2]?.els.filter(one => one.t === 'rect' && one.grad)
  // The old angle of 5400000 is 90 degrees clockwise from rightwards, which is downwards; counted
  // from upwards, as in CSS, that is 180.
  expect(cards).toMatchObject([1, 2, 3].map(() => ({ grad: { angle: 180 }, radius: expect.any(Number), shadow })))
})
