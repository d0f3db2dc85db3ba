import { expect, test } from 'vitest'
import { block, sheet, words } from '../../../../shared/office/template.fixture'
import type { TextElement } from '../../../../shared/slides/elements'
import { slideMapping } from '../drawing/placement'
import { child, descendants, rootOf } from '../nodes'
import { leavesOf } from './leaves'
import { withContents } from './new-contents'

test('the sign before a line goes with it, and stays where there is one', () => {
  const shapes = [
    words('Owls', [40, 20, 800, 50]),
    block([40, 200, 30, 30], 'AA0001'),
    words('By night', [80, 200, 600, 30]),
    block([40, 300, 30, 30], 'AA0002'),
    words('Ask Anna', [80, 300, 600, 30]),
  ]
  const tree = child(rootOf(sheet('sld', shapes)), 'cSld', 'spTree')
  if (!tree) throw new Error('no shapes')
  const k = 1 / 12_700
  const slide = { tree, leaves: leavesOf(tree, slideMapping(k)), orders: [0, 2, 4], gone: [], fields: new Map(), k }
  const text = { t: 'text', paras: [] as TextElement['paras'] } as TextElement
  const colorsWith = (...contents: (TextElement | undefined)[]) =>
    descendants(
      withContents(slide, contents, () => {}),
      'srgbClr',
    ).map(color => color.getAttribute('val'))
  expect(colorsWith(text, text, undefined)).toEqual(['AA0001'])
  expect(colorsWith(text, text, text)).toEqual(['AA0001', 'AA0002'])
})
