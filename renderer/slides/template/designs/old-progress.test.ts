/*
 * Draws a row of stops over two bars, lets `forgetProgress` work on the leaves of that tree, and
 * checks both the orders it returns and the colours it leaves behind.
 */
import { expect, test } from 'vitest'
import { type At, fill, prefixes, shape, xfrm } from '../../../../shared/office/template.fixture'
import { slideMapping } from '../drawing/placement'
import { children, descendants, rootOf } from '../nodes'
import { leavesOf } from './leaves'
import { forgetProgress } from './old-progress'

const drawn = (form: string, at: At, color: string) => shape(`${xfrm(at)}<a:prstGeom prst="${form}"/>${fill(color)}`)

test('the stops of a new plan all look as those that the old one had yet to reach, and no line shows how far it had come', () => {
  const stops = ['0000AA', '0000AA', 'FFFFFF', 'FFFFFF'].map((color, i) =>
    drawn('ellipse', [100 + 120 * i, 236, 30, 30], color),
  )
  // Both bars begin at 100, but the upper one ends at 350, past the two dark stops and short of
  // the middle of the third.
  const lines = [drawn('rect', [100, 246, 500, 10], 'FFBB00'), drawn('rect', [100, 246, 250, 10], '0000AA')]
  // The colours are read after the call, as it repaints the tree in place.
  const read = (shapes: string[]) => {
    const tree = rootOf(`<p:spTree ${prefixes}>${shapes.join('')}</p:spTree>`) as Element
    const gone = forgetProgress(leavesOf(tree, slideMapping(1 / 12700)))
    return { gone, colors: children(tree).map(one => descendants(one, 'srgbClr')[0]?.getAttribute('val')) }
  }
  // The short bar is only reported by its order, 1, and is still in the tree with its colour.
  expect(read([...lines, ...stops])).toEqual({ gone: [1], colors: ['FFBB00', '0000AA', ...Array(4).fill('FFFFFF')] })
  // Without such a line, the first ones may be dark for another reason.
  expect(read([...lines.slice(0, 1), ...stops]).gone).toEqual([])
})
