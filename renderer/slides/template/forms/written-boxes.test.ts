/*
 * Draws a talk by hand, with titles as plain text boxes, some on a rounded box, and frames and
 * discs made of bare shapes. A new deck is then laid out with the frames read from it, and the
 * rectangles on its slides show which drawn boxes became title boxes and which became outlines of
 * columns.
 */
import { expect, test } from 'vitest'
import { type At, fill, shape, textBody, words, xfrm } from '../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf, plain } from '../template.fixture'

const line = (color: string) => `<a:ln w="38100">${fill(color)}</a:ln>`
const drawn = (preset: string, at: At, paint: string, text = '') =>
  shape(`${xfrm(at)}<a:prstGeom prst="${preset}"/>${paint}`, text && textBody(text, 20))
const [mint, salmon, green, red] = ['C5FDFF', 'FFAF99', '187534', 'EF1F1D']
const pale = fill(mint) + line('000000')

/** Typed by hand on an empty page. */
const titled = (text: string, isBoxed: boolean, ...shapes: string[]) => ({
  shapes: [
    ...(isBoxed ? [drawn('roundRect', [280, 30, 400, 60], pale)] : []),
    words(text, [100, 30, 760, 60], 36),
    ...shapes,
  ],
})
/**
 * The second disc comes last in the list though it stands between the arrows, so order in the file
 * says nothing about order on the page. Only two shapes have words, fewer than the three that
 * stepLook needs for a row.
 */
const process = [
  drawn('ellipse', [100, 200, 110, 110], fill(salmon), 'Blood cell'),
  drawn('rightArrow', [230, 230, 57, 50], fill(green)),
  drawn('rightArrow', [430, 230, 57, 50], fill(green)),
  drawn('ellipse', [300, 200, 110, 110], fill(salmon), 'T cell'),
]

test('a talk drawn by hand tells what its boxes and frames are for', async () => {
  // Two frames without a fill, one above the other: red at 120, green at 320.
  const sides = [120, 320].flatMap((y, i) => [
    drawn('rect', [80, y, 800, 170], line([red, green][i] ?? '')),
    words('What others have found about it so far', [90, y + 10, 780, 150], 20),
  ])
  // Three of the six titles stand on a box, and those are the ones of a single word.
  const frames = await framesOf(design('m', plain), [
    titled('Owls at night', false),
    titled('Questions', true, words('Why do they fly at night, and where to?', [100, 200, 760, 80], 24)),
    titled('Model', true, ...process),
    titled('What others found out before us', false, ...sides),
    titled('Why extracts of worms calm the mice', false, ...process),
    titled('Conclusions', true, words('They fly at night because it is dark', [100, 200, 760, 80], 24)),
  ])
  const slides: SlideSpec[] = [
    { layout: 'title', title: 'Worms' },
    { layout: 'pipeline', title: 'How we test', steps: [{ label: 'Eggs' }, { label: 'Count' }, { label: 'Mice' }] },
    {
      layout: 'comparison',
      title: 'One of them alarms, and the other one calms',
      columns: [
        { heading: 'Worm', points: ['Calm', 'Healthy'], good: true },
        { heading: 'Cell', points: ['Alarm', 'Ill'] },
      ],
    },
    {
      layout: 'metrics',
      title: 'Our lab',
      metrics: [
        { value: '6', label: 'people' },
        { value: '11', label: 'papers' },
      ],
    },
  ]
  const deck: DeckSpec = { title: 'Worms', theme: 'clarity', slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const [, steps, two, figures] = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides.map(({ els }) => els)
  // Rectangles that begin at the very top of the page are left out of the comparison.
  const boxesOn = (els: typeof two) => els?.flatMap(one => (one.t === 'rect' && one.y > 0 ? [one] : []))

  // A short title gets the box in the fill that the drawn ones have.
  expect(steps).toContainEqual(expect.objectContaining({ name: 'Title Box', fill: `#${mint}` }))
  // The column marked good takes the green frame and the other the red, although red comes first
  // in the template. Matching an array also checks its length, so a title box on this slide with
  // its long title would fail the test.
  expect(boxesOn(two)).toMatchObject([{ stroke: `#${green}` }, { stroke: `#${red}` }])
  // Content stands on the bare page.
  expect(boxesOn(figures)).toMatchObject([{ name: 'Title Box' }])
})
