/*
 * Checks that a line break within a paragraph becomes a space where it only splits a long name,
 * but stays before an office or an address.
 */
import { expect, test } from 'vitest'
import { shape, sheet, xfrm } from '../../../../../shared/office/template.fixture'
import { leavesOf, treeOf } from './leaves'

test.each([
  ['a long name', ['Bartholomew', 'Featherstone'], 'Bartholomew Featherstone'],
  ['a person with an office', ['Bo Finch', 'Ranger'], 'Bo Finch\nRanger'],
  ['an address', ['Owl Barn', '12 Mill Lane'], 'Owl Barn\n12 Mill Lane'],
])('of several paragraphs, %s that has two lines is told as it is said', (_, lines, told) => {
  const broken = lines.map(text => `<a:r><a:t>${text}</a:t></a:r>`).join('<a:br/>')
  // The second paragraph is needed: with a single one, `linesIn` keeps the break.
  const body = `<p:txBody><a:bodyPr/><a:p>${broken}</a:p><a:p><a:r><a:t>Owls</a:t></a:r></a:p></p:txBody>`
  const leaves = leavesOf(treeOf(sheet('sld', [shape(xfrm([60, 200, 300, 90]), body)])))
  expect(leaves.map(({ lines }) => lines)).toEqual([`${told}\nOwls`])
})
