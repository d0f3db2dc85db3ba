/*
 * Paints pages pixel by pixel and checks how much narrower `cutsToGround` makes the lines on them.
 * Its map goes by the order of the places, and a place without an entry keeps its width.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { Ground } from '../../look/ground'
import { cutsToGround } from './kept-to-ground'

test('white words on a band end before the white page does, unless they bring a ground of their own', () => {
  // Four points of the page to a pixel; the band ends at 600.
  const [width, height] = [240, 135]
  const rgba = new Uint8ClampedArray(4 * width * height)
  for (let i = 0; i < width * height; i++) rgba.set(i % width < 150 ? [0, 80, 120, 255] : [255, 255, 255, 255], 4 * i)
  // It runs from 100 to 800, so its last 200 points are on white.
  const box = { x: 100, y: 40, w: 700, h: 100 }
  const look: PlaceLook = { kind: 'title', name: '', mark: {}, box, outer: box, levels: [], sample: '' }
  const levelOf = (color: string, align: 'l' | 'c') =>
    [{ color, align, size: 40, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }] as PlaceLook['levels']
  const looks = [
    { ...look, levels: levelOf('#FFFFFF', 'l') },
    { ...look, levels: levelOf('#FFFFFF', 'c') },
    { ...look, levels: levelOf('#FFFFFF', 'l'), highlight: '#005078' },
    { ...look, levels: levelOf('#003344', 'l'), box: { ...box, x: 620, w: 300 } },
    // Its words don't wrap, and may go on far beyond it.
    { ...look, levels: levelOf('#FFFFFF', 'l'), outer: { ...box, w: 100 } },
    // The old words went on beyond the band themselves.
    { ...look, levels: levelOf('#FFFFFF', 'c'), sample: 'Thank you very much' },
  ]
  const places = looks.map((_, order) => ({ kind: 'text' as const, order, letters: 20 }))
  const cuts = cutsToGround({ name: 'slide 1', part: '', places }, looks, new Ground(usualPage, rgba))
  // In steps of 8, the right edge is back on the band after 200. Centred words lose that on both
  // sides, 400. The fifth look has 200 less the 600 by which its box passes `outer`. The last one
  // drops out: 700 - 400 = 300 is under 0.8 of its old line, 19 * 0.6 * 40 = 456.
  expect([...cuts]).toEqual([
    [0, 200],
    [1, 400],
    [4, -400],
  ])
})

test('a figure on a coin keeps the room between the sides of its rim, which also runs above and below it', () => {
  const rgba = new Uint8ClampedArray(4 * 240 * 135)
  // In points, the rim lies 96 to 112 from its middle at 200, 200.
  const isRim = (i: number) => Math.abs(Math.hypot((i % 240) - 50, Math.floor(i / 240) - 50) - 26) < 2
  for (let i = 0; i < 240 * 135; i++) rgba.set(isRim(i) ? [240, 150, 0, 255] : [255, 255, 255, 255], 4 * i)
  // Its sides are 84 from that middle, inside the rim, but over the full height of 200 the strips
  // at the sides would meet the rim. For a figure only a row of 1.2 * 40 = 48 is looked at.
  const box = { x: 116, y: 100, w: 168, h: 200, anchor: 'middle' as const }
  const level = { color: '#C06000', align: 'c' as const, size: 40, face: {}, indent: 0, markAt: 0, pitch: 1 }
  const look = { name: '', mark: {}, box, outer: box, levels: [{ ...level, before: 0, after: 0 }], sample: '' }
  const design = { name: 'slide 1', part: '', places: [{ kind: 'figure' as const, order: 0, letters: 4 }] }
  const ground = new Ground(usualPage, rgba)
  expect(cutsToGround(design, [{ ...look, kind: 'figure' }], ground).size).toBe(0)
})
