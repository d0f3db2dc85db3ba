/*
 * Checks when content moves above a low title and when the frame keeps its own body.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { withBodyOverTitle } from './over-title'

test('content has the page over a title that stands low, unless its own place is there', () => {
  const title = { x: 60, y: 370, w: 400, h: 60 }
  const bodyWith = (y: number, h: number, place = title) => {
    const frame: TemplateFrame = { part: '', name: '', role: 'content', title: place, under: [] }
    return withBodyOverTitle({ ...frame, body: { x: 60, y, w: 400, h } }, usualPage).body
  }
  // The margin of 60 leaves 840 of the width, and the height is 370 - 28 - 54 = 288.
  expect(bodyWith(440, 60)).toMatchObject({ x: 60, y: 54, w: 840, h: 288 })
  // A body starting above 208, which is 370 - 162, stays.
  expect(bodyWith(40, 300)).toMatchObject({ y: 40, h: 300 })
  expect(bodyWith(120, 360, { ...title, y: 30 })).toMatchObject({ y: 120, h: 360 })
})
