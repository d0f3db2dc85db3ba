/*
 * Reads frames and then designs from a made-up template, and checks which backgrounds the design
 * found and those in its `inTurn` have.
 */
import { expect, test } from 'vitest'
import { background, placeholder, sheet } from '../../../../shared/office/template.fixture'
import { usualPage } from '../../../../shared/slides/elements'
import { readTemplateFrames } from '../frames'
import { design, paint, plain, rels } from '../template.fixture'
import { readDesigns } from './read-designs'

test.each([
  ['each slide on a layout has another ground', ['401060', '602010', '104060'], ['#401060', '#602010', '#104060']],
  ['most of them have one', ['401060', '401060', '104060'], ['#401060']],
])('where %s, so do new ones in turn', async (_, colors, grounds) => {
  const shapes = [placeholder('title', undefined, '30%'), placeholder('body', undefined, 'of all owls hunt at dusk')]
  // The first slide is on the title layout, and its grey must not turn up among the grounds of the
  // other layout. Words and shapes are the same on all slides, so only the background tells them
  // apart.
  const slides = ['C0C0C0', ...colors].map((color, i) => ({
    part: `s${i}`,
    layout: i === 0 ? 'm/title' : 'm/twoObj',
    rels,
    xml: sheet('sld', shapes, { bg: background(color) }),
  }))
  const places = ['title' as const, 'text' as const].map((kind, order) => ({ kind, order, letters: 99 }))
  const parts = {
    ...design('m', { ...plain, title: plain.obj, twoObj: plain.obj }, [], background('000000')),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides,
    media: {},
    designs: [{ name: 'Number', part: 'm/twoObj', places }],
  }
  const frames = await readTemplateFrames(parts, usualPage, paint)
  const designs = await readDesigns(parts, { names: ['Number'], frames, page: usualPage }, paint)
  const found = designs.get('Number')
  const all = found ? [found, ...(found.inTurn ?? [])] : []
  // Lengths are compared too: with two slides of three in one colour, a second design would fail
  // here, as would none at all.
  expect(all.map(({ frame }) => frame.under[0])).toMatchObject(grounds.map(fill => ({ fill })))
})
