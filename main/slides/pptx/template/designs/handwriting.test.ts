/*
 * Draws pen strokes as custom outlines without fill and checks which leaves handwriting picks, by
 * their index. One slide has a remark with an arrow, the other has drawings whose descriptions are
 * names or things.
 */
import { expect, test } from 'vitest'
import { type At, block, shape, sheet, words, xfrm } from '../../../../../shared/office/template.fixture'
import { handwriting } from './handwriting'
import { leavesOf, treeOf } from './leaves'

/** Somebody drew it by pen. */
function drawn(told: string, at: At, strokes: number): string {
  const path = '<a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:lnTo><a:pt x="9" y="9"/></a:lnTo>'.repeat(strokes)
  const outline = `<a:custGeom><a:pathLst><a:path w="9" h="9" fill="none">${path}</a:path></a:pathLst></a:custGeom>`
  return shape(`${xfrm(at)}${outline}<a:noFill/>`).replace('name=""', `name="Pen" descr="${told}"`)
}

test('words that somebody wrote by hand on one slide are found, with the arrow that leads from there', () => {
  const leavesIn = (...shapes: string[]) => leavesOf(treeOf(sheet('sld', shapes)))
  const arrow = [drawn('', [400, 420, 90, 20], 1), drawn('', [398, 415, 12, 10], 1)]
  const line = drawn('', [60, 110, 300, 8], 1)
  const slide = leavesIn(block([40, 100, 350, 380]), line, drawn('this one!', [500, 410, 130, 44], 12), ...arrow)
  const size = { cx: 12192000, cy: 6858000 }
  // The margin is 0.015 * 960 = 14.4 points. The shaft ends 10 points before the words and is
  // found from them, the head only from the shaft. The line at the top is near none of these.
  expect(handwriting(slide, [], size)).toEqual([2, 3, 4])
  // The house says it on other pages, too.
  expect(handwriting(slide, [slide], size)).toEqual([])
  // A cup has a name like a person's, but nobody there is called so.
  const names = [drawn('Ann', [100, 200, 70, 40], 5), drawn('Cup', [400, 200, 70, 40], 5)]
  const people = leavesIn(...names, words('Ann Wren', [80, 300, 200, 30]), drawn('a cup of tea', [600, 200, 60, 60], 9))
  // "a cup of tea" has several words, but 60 / 60 / 12 = 0.08 is too narrow for writing.
  expect(handwriting(people, [], size)).toEqual([0])
})
