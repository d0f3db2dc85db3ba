import { expect, test } from 'vitest'
import { block, sheet, words } from '../../../../../shared/office/template.fixture'
import { readSlideDesigns } from './slide-designs'

test('the page number that a finished deck has typed on each slide is counted on, and no place to fill', () => {
  const slideOf = (shapes: string[], i: number) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [block([0, 0, 960, 10]), block([0, 500, 960, 10]), ...shapes]),
  })
  const page = (title: string, number: string, x: number) => [
    words(title, [130, 24, 640, 40], 28),
    words(number, [30, 28, 70, 40], 20),
    words(`${title}?`, [x, 200, 300, 200], 14),
  ]
  const slides = [
    [words('Owls', [60, 200, 400, 60], 44)],
    page('What', '02', 60),
    page('Why', '03', 260),
    [words('01', [60, 200, 200, 200], 80), words('Part', [400, 200, 400, 60], 44)],
    page('How', '05', 460),
  ].map(slideOf)
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const designs = readSlideDesigns([{ theme: '', master: part, layouts: [part] }], slides, {
    cx: 12192000,
    cy: 6858000,
  })
  expect(designs.map(({ name, number, places }) => [name, number, places.map(({ prompt }) => prompt)])).toEqual([
    ['slide 1', undefined, ['Owls']],
    ['slide 2', { order: 3, isPadded: true }, ['What', 'What?']],
    ['slide 3', { order: 3, isPadded: true }, ['Why', 'Why?']],
    ['slide 4', undefined, ['Part', '01']],
    ['slide 5', { order: 3, isPadded: true }, ['How', 'How?']],
  ])
})
