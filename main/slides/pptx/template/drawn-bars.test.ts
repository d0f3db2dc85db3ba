/*
 * Checks that barsIn finds the bars in an SVG by their position, and returns their colours from
 * left to right.
 */
import { expect, test } from 'vitest'
import { barsIn } from './drawn-bars'

const box = (x: number, y: number, w: number, h: number, fill: string) =>
  `<path d="M${x} ${y}L${x + w} ${y} ${x + w} ${y + h} ${x} ${y + h} ${x} ${y}Z" fill="${fill}" fill-rule="evenodd" stroke="#FFFFFF"/>`

test('the bars of an embedded chart are the boxes that stand on one line, and not its ground or its legend', () => {
  const ground = box(0, 0, 400, 300, '#C0C0C0')
  // Whatever their height, all three end at y 300. The legend's boxes also share a line, but are
  // only two.
  const bars = [40, 90, 200].map((h, i) => box(20 + 60 * i, 300 - h, 40, h, i === 2 ? '#00B000' : '#3366CC'))
  const legend = [10, 200].map(x => box(x, 330, 8, 8, '#3366CC'))
  const found = barsIn(`<svg>${[ground, ...bars, ...legend].join('')}</svg>`)
  expect(found).toEqual(['#3366CC', '#3366CC', '#00B000'].map(fill => ({ fill, stroke: '#FFFFFF' })))
})
