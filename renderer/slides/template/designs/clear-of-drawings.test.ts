/*
 * Paints a page and checks which shorter widths are offered for white words on it. Each case gives
 * the ground as a function from a point of the page to a whiteness of 0 to 1. A helper lays that
 * over a paper colour, passes one fixed box through the code and returns the rounded widths, the
 * one with more air first.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { Ground } from '../../look/ground'
import { clearOfDrawings } from './clear-of-drawings'

test("lines of a cover's title may end before the picture at its side, with some air or just so", () => {
  const box = { x: 40, y: 100, w: 600, h: 120 }
  const widthsOn = (
    whiteness: (x: number, y: number) => boolean | number,
    paper: number[],
    align: 'l' | 'c' = 'l',
    kind: PlaceLook['kind'] = 'title',
  ) => {
    // Four points of the page to a pixel.
    const rgba = new Uint8ClampedArray(4 * 240 * 135)
    for (let i = 0; i < 240 * 135; i++) {
      const white = Number(whiteness(4 * (i % 240), 4 * Math.floor(i / 240)))
      // Each channel goes from the paper towards 255 by the whiteness: 60 at 0.4 becomes 138.
      rgba.set([...paper.map(light => light + white * (255 - light)), 255], 4 * i)
    }
    const level = { size: 40, color: '#FFFFFF', align, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }
    const look: PlaceLook = { kind, name: '', mark: {}, box, outer: box, levels: [level], sample: '' }
    return clearOfDrawings(look, new Ground(usualPage, rgba)).map(({ box }) => Math.round(box.w))
  }
  const [blue, sky, pale] = [
    [0, 60, 120],
    [40, 170, 190],
    [222, 240, 246],
  ]
  const isRound = (x: number, y: number) => Math.hypot(x - 760, y - 160) < 260
  // Widths shrink by 12, a fiftieth of 600. With 20 of air, 480 ends at 540, where the white
  // begins; with 4, 492 ends at 536, while 504 would reach 548.
  expect(widthsOn(x => x >= 540, blue)).toEqual([480, 492])
  // A sky is nowhere even, and a cloud has no edge.
  const clouds = (x: number, y: number) => Math.min(1, Math.max(0.06 * ((x + y) % 3), (x - 400) / 200))
  expect(widthsOn(clouds, sky)).toEqual([396, 420])
  expect(widthsOn(isRound, pale)).toEqual([444, 456])
  // What stands under the title keeps off a thin ring, too.
  const isRing = (x: number, y: number) => isRound(x, y) && Math.hypot(x - 760, y - 160) > 254 && 0.4
  expect(widthsOn(isRing, blue, 'l', 'text')).toEqual([444, 456])
  // The box ends at 640, so its full width is clear even with air, and nothing shorter is offered.
  expect(widthsOn(x => x >= 700, blue)).toEqual([])
  expect(widthsOn(x => x >= 540, blue, 'c')).toEqual([])
})
