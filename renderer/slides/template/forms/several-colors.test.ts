/*
 * Takes a theme from old pages with boxes in several bright colours, and checks which of these the
 * boxes of a new deck get. One old page has key figures in three colours, another has a diagram of
 * white boxes and, above it, a pair in two colours. The new slides ask for steps, two sides, three
 * sides and a takeaway beside a chart.
 */
import { expect, test } from 'vitest'
import { type At, fill, placeholder, shape, textBody, words, xfrm } from '../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf, plain } from '../template.fixture'

const [yellow, orange, cyan, violet, ink] = ['FFCC00', 'FF6600', '00FFFF', 'CC99FF', '333333']
const line = `<a:ln w="12700">${fill(ink)}</a:ln>`
/**
 * Without a colour the box is explicitly unfilled but keeps its outline, which is how the
 * diagram's steps are drawn.
 */
const box = (at: At, color: string | undefined, text: string) =>
  shape(`${xfrm(at)}<a:prstGeom prst="rect"/>${color ? fill(color) : '<a:noFill/>'}${line}`, textBody(text))
const connector = (at: At) => shape(`${xfrm(at)}<a:prstGeom prst="bentConnector3"/>${line}`, '')

const figures = [orange, yellow, cyan].flatMap((color, i) => [
  box([60 + 300 * i, 130, 240, 140], color, `${41 + i} %`),
  words('of all owls', [60 + 300 * i, 280, 240, 40]),
])
/**
 * Each connector spans the gap of 100 from one box's right edge, at 260, to the next box at 360,
 * at half their height (300 + 45).
 */
const diagram = [
  ...[0, 1, 2].map(i => box([60 + 300 * i, 300, 200, 90], undefined, 'Owl food')),
  ...[0, 1].map(i => connector([260 + 300 * i, 345, 100, 0])),
  box([60, 130, 180, 120], cyan, 'By day'),
  box([660, 136, 180, 120], violet, 'By night'),
]

test('who draws by hand in one bright colour after another has steps in one, two sides in two, and sentences in none', async () => {
  // These 185 characters lie outside the boxes on every page and outweigh the few words within
  // them.
  const said = words('All that is to be said on this page. '.repeat(5), [40, 420, 880, 80])
  const pages = [[], figures, diagram, [], []]
  const frames = await framesOf(
    design('m', plain),
    pages.map((shapes, i) => ({ shapes: [placeholder('title', undefined, `Page ${i}`), ...shapes, said] })),
  )
  const column = (heading: string, good?: true) => ({ heading, points: ['They sit', 'They hunt'], good })
  const slides: SlideSpec[] = [
    { layout: 'pipeline', title: 'Next', steps: ['Look', 'Plan', 'Build', 'Open'].map(label => ({ label })) },
    { layout: 'comparison', title: 'Day and night', columns: [column('Day'), column('Night', true)] },
    { layout: 'comparison', title: 'All day', columns: [column('Dawn'), column('Noon'), column('Dusk')] },
    {
      layout: 'chart',
      title: 'More owls',
      chart: { type: 'bar', labels: ['2024', '2025'], series: [{ name: 'Owls', values: [1, 2] }] },
      takeaway: 'Twice as many owls as last year',
    },
  ]
  const deck: DeckSpec = { title: 'Owls', theme: 'clarity', slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
  const boxes = laid.map(({ els }) =>
    els.flatMap(one => (one.t === 'rect' && one.stroke ? [{ fill: one.fill, stroke: one.stroke }] : [])),
  )
  const filled = (...colors: string[]) => colors.map(color => ({ fill: `#${color}`, stroke: `#${ink}` }))
  // Steps all have the one colour nearest to the house's main one, two columns have the pair's
  // colours from left to right, and three columns have those of the figures in turn. The takeaway
  // gets no outlined box.
  expect(boxes).toEqual([
    filled(orange, orange, orange, orange),
    filled(cyan, violet),
    filled(orange, yellow, cyan),
    [],
  ])
})
