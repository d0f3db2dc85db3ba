/*
 * Guards the rounding in circle paths: with radii and ends rounded, the larger side of the bounds
 * must still be within 0.05 of the width asked for.
 */
import { expect, test } from 'vitest'
import { pathBounds } from '../../../../shared/slides/paths'
import { parsePathData } from '../../layouts/values/path-data'
import { ellipseIn } from './outline'

test('a circle of any width is no wider and no higher, so that a picture in it has no flat edges', () => {
  const widths = [283.46, 396.85, 396.8504, 33.335]
  const bounds = widths.map(side => pathBounds(parsePathData(ellipseIn(0, 0, side, side)) ?? []))
  expect(bounds.map(({ w, h }) => Math.max(w, h))).toEqual(widths.map(side => expect.closeTo(side, 1)))
})
