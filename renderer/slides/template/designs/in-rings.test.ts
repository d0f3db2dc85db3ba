/*
 * Builds a small slide as XML, runs `centreInRings` on its leaves and reads the boxes back from
 * the same tree, so the second call works on what the first one left.
 */
import { expect, test } from 'vitest'
import { shape, sheet, words, xfrm } from '../../../../shared/office/template.fixture'
import { middleDown } from '../../layouts/pieces/geometry'
import { slideMapping } from '../drawing/placement'
import { child, rootOf } from '../nodes'
import { centreInRings } from './in-rings'
import { leavesOf } from './leaves'

test('a figure moves to the middle of its ring when the icon over it is gone, and the words below stay', () => {
  const drawn = (preset: string, at: [number, number, number, number]) =>
    shape(`${xfrm(at)}<a:prstGeom prst="${preset}"/>`)
  const shapes = [
    drawn('donut', [100, 100, 200, 200]),
    drawn('heart', [180, 130, 40, 40]),
    words('62%', [150, 190, 100, 40]),
    words('Owls', [100, 320, 200, 30]),
  ]
  const tree = child(rootOf(sheet('sld', shapes)), 'cSld', 'spTree')
  const read = () => (tree ? leavesOf(tree, slideMapping(1 / 12700)) : [])
  // Orders count leaves from 0: 2 and 3 are the two texts, while the heart, 1, comes in only
  // through `gone`.
  const places = [2, 3].map(order => ({ kind: 'text' as const, order, letters: 9 }))
  const middles = () => read().map(({ box }) => box && middleDown(box))
  centreInRings(read(), { name: '', part: '', places }, 1 / 12700)
  expect(middles()).toEqual([200, 150, 210, 335])
  // The figure's middle goes from 190 + 20 = 210 to the ring's 100 + 100 = 200. The words at 335
  // lie below the ring, which ends at 300.
  centreInRings(read(), { name: '', part: '', places, gone: [1] }, 1 / 12700)
  expect(middles()).toEqual([200, 150, 200, 335])
})
