import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { notesFromTop } from './notes-at-foot'

const placeAt = (y: number) =>
  ({ kind: 'text', outer: { x: 40, y, w: 600, h: 24 }, levels: [{ size: 9 }] }) as PlaceLook

test('the only note at the foot of a page stands in the first of the places for such, as other words never do', () => {
  const [source, none] = [{ text: 'Source: Owl Survey' }, { text: '' }]
  const placesFor = (tops: number[], ...contents: object[]) =>
    notesFromTop(tops.map(placeAt), contents, usualPage).map(({ outer }) => outer.y)
  expect(placesFor([450, 475], none, source)).toEqual([475, 450])
  expect(placesFor([450, 475], source, source)).toEqual([450, 475])
  expect(placesFor([200, 225], none, source)).toEqual([200, 225])
})
