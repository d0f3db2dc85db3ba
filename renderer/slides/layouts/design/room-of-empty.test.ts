/*
 * Checks that a place for words which takes a chart widens over an empty neighbour, unless
 * something drawn stands in the way.
 */
import { expect, test } from 'vitest'
import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { rect } from '../pieces/shapes'
import { withRoomOfEmpty } from './room-of-empty'

const placeAt = (x: number) => {
  const box = { x, y: 200, w: 200, h: 150 }
  return { kind: 'text', outer: box, box } as PlaceLook
}

// The middle place ends at 480, so the room from 40 becomes 440 wide. The first drawing holds all
// of that room and blocks nothing; the second stands in the gap, from 245 to 255.
test.each<[string, Box, number]>([
  ['up to the next one with words', { x: 0, y: 100, w: 960, h: 400 }, 440],
  ['but not over what is drawn between them', { x: 245, y: 100, w: 10, h: 400 }, 200],
])('a chart in a place for words has the room of the empty one beside it, %s', (_, drawn, w) => {
  const places = [40, 280, 520].map(placeAt)
  const [own, , last] = places
  if (!own || !last) throw new Error('no places')
  const { outer } = withRoomOfEmpty(own, [own, last], { places, behind: [rect(drawn, '#F0C030')] })
  expect(outer).toEqual({ x: 40, y: 200, w, h: 150 })
})
