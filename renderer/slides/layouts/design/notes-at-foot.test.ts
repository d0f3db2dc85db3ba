/*
 * Checks when the lower of two places for notes moves up into the empty one above it.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { notesFromTop } from './notes-at-foot'

const placeAt = (y: number) =>
  ({ kind: 'text', outer: { x: 40, y, w: 600, h: 24 }, levels: [{ size: 9 }] }) as PlaceLook

test('the only note at the foot of a page stands in the first of the places for such, as other words never do', () => {
  const [source, none] = [{ text: 'Source: Owl Survey' }, { text: '' }]
  const topOfLast = (tops: number[], ...contents: object[]) =>
    notesFromTop(tops.map(placeAt), contents, usualPage).at(-1)?.outer.y
  // The first place ends at 474, 1 above the next, so they stand right under each other.
  expect(topOfLast([450, 475], none, source)).toBe(450)
  expect(topOfLast([450, 475], source, source)).toBe(475)
  // The gap is the same, but 200 is too high on the page for a foot.
  expect(topOfLast([200, 225], none, source)).toBe(225)
})
