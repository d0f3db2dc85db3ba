/*
 * Checks that insideDisc narrows a place only in the middle of something round.
 */
import { expect, test } from 'vitest'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { insideDisc } from './on-discs'

test('figures in the middle of a wheel have less room than their place, and those on a card all of it', () => {
  const box = { x: 130, y: 220, w: 120, h: 80, anchor: 'middle' as const }
  const look = { box, levels: [{ align: 'c' }] } as PlaceLook
  const on = (shape: object) => insideDisc(look, [shape as SlideElement]).box
  const wheel = { t: 'image', x: 85, y: 155, w: 210, h: 210 }
  // 0.82 of 120 is 98.4, and the box begins 10.8 further right, so its middle stays at 190.
  expect(on(wheel).w).toBeLessThan(100)
  expect(on(wheel).x + on(wheel).w / 2).toBeCloseTo(190)
  // No rectangle, nothing wider than high, and no middle that is 35 off, where 8.4 is allowed.
  expect(
    [
      { ...wheel, t: 'rect' },
      { ...wheel, w: 260, x: 60 },
      { ...wheel, x: 120 },
    ].map(on),
  ).toEqual([box, box, box])
})
