/*
 * Runs withRoomBelow on evenly white paper, so that here the neighbour's place decides whether a
 * text gets more room.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { Ground } from '../../look/ground'
import { withRoomBelow } from './room-below'

test('a line may go on below its place unless another one is there, which it is not itself', () => {
  const paper = new Ground(usualPage, new Uint8ClampedArray(4 * 240 * 135).fill(255))
  const level = { size: 20, color: '#000000', face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }
  const lookAt = (y: number, h = 26): PlaceLook => {
    const box = { x: 40, y, w: 400, h }
    return { kind: 'text', name: '', mark: {}, box, outer: box, levels: [level], sample: 'Owls' }
  }
  const line = lookAt(100)
  // The look passed in is a copy, and is told from its neighbours by the outer box that it still
  // shares with the one in the list.
  const roomBeside = (other: PlaceLook, look = line) =>
    withRoomBelow({ ...look, air: 4 }, [look, other], paper).roomBelow
  expect([roomBeside(lookAt(300)), roomBeside(lookAt(130))]).toEqual([50, undefined])
  // Several lines may have half as much room again, or a quarter.
  const text = lookAt(100, 80)
  // At 80 high it tries 120, then 100, which with 8 to spare end at 228 and 208: a neighbour at
  // 212 leaves only the second.
  expect([240, 212, 190].map(y => roomBeside(lookAt(y), text))).toEqual([120, 100, undefined])
})
