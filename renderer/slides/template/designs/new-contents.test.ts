/*
 * Checks which shapes withContents keeps when some places of an old slide get nothing. Each test
 * builds a shape tree, lists the places by the order of their leaves, and counts colours, pictures
 * or other nodes in the copy that comes back. The callbacks change nothing, so the differences
 * come from what is removed or left without its words.
 */
import { expect, test } from 'vitest'
import { type At, block, fill, picture, placeholder, sheet, words } from '../../../../shared/office/template.fixture'
import { type TextElement, usualPage } from '../../../../shared/slides/elements'
import { slideMapping } from '../drawing/placement'
import { child, children, descendants, rootOf } from '../nodes'
import { placeholdersOf } from '../placeholders'
import { leavesOf } from './leaves'
import { withContents } from './new-contents'

const k = 1 / 12_700
const text = { t: 'text', paras: [] as TextElement['paras'] } as TextElement

function treeOf(root: string, shapes: string[]): Element {
  const tree = child(rootOf(sheet(root, shapes)), 'cSld', 'spTree')
  if (!tree) throw new Error('no shapes')
  return tree
}

test('the sign and the rule before a line go with it, and stay where there is one', () => {
  const shapes = [
    words('Owls', [40, 20, 800, 50]),
    block([40, 200, 30, 30], 'AA0001'),
    words('By night', [80, 200, 600, 30]),
    block([40, 300, 30, 30], 'AA0002'),
    words('Ask Anna', [80, 300, 600, 30]),
    block([74, 270, 1, 90], 'AA0003'),
  ]
  const tree = treeOf('sld', shapes)
  // The orders skip leaves 1, 3 and 5, the two signs and the rule, which are known only by where
  // they stand.
  const slide = {
    tree,
    leaves: leavesOf(tree, slideMapping(k)),
    orders: [0, 2, 4],
    gone: [],
    fields: new Map(),
    above: [],
    page: usualPage,
    k,
  }
  const colorsWith = (...contents: (TextElement | undefined)[]) =>
    descendants(
      withContents(slide, contents, () => {}),
      'srgbClr',
    ).map(color => color.getAttribute('val'))
  // The second sign and the rule both have their middle at 315, within the empty line from 300 to
  // 330, and end less than 24 before its words at 80. The rule is 90 high, which is allowed
  // because it is only 1 wide.
  expect(colorsWith(text, text, undefined)).toEqual(['AA0001'])
  expect(colorsWith(text, text, text)).toEqual(['AA0001', 'AA0002', 'AA0003'])
})

test('the panel under a title stays without words of its own, and one beside it goes', () => {
  const panel = (at: At) => placeholder('body', at).replace('</p:spPr>', `${fill('202020')}</p:spPr>`)
  const remainingUnder = (at: At) => {
    const shadowed = placeholder('body', at, 'In the hills').replace('</p:spPr>', '<a:effectLst/></p:spPr>')
    const tree = treeOf('sld', [shadowed, words('Owls', [640, 120, 280, 100])])
    const above = [placeholdersOf(treeOf('sldLayout', [panel(at)]))]
    // The title is the later leaf, so it is drawn over the panel. Only a place beneath later words
    // can stay when it gets none.
    const slide = {
      tree,
      leaves: leavesOf(tree, slideMapping(k)),
      orders: [1, 0],
      gone: [],
      fields: new Map(),
      above,
      page: usualPage,
      k,
    }
    const copy = withContents(slide, [text], () => {})
    const drawn = children(descendants(copy, 'spPr')[0]).map(({ localName }) => localName)
    return [...['srgbClr', 'ph', 't'].map(name => descendants(copy, name).length), drawn.join(' ')]
  }
  // The one text left is the title's. The fill comes from the layout's place and has to stand
  // before the effects, as the schema orders them. In the second case the panel is gone, and the
  // first settings found are the title's.
  expect(remainingUnder([600, 0, 360, 540])).toEqual([1, 0, 1, 'xfrm solidFill effectLst'])
  expect(remainingUnder([0, 0, 360, 540])).toEqual([0, 0, 1, 'xfrm'])
})

test('the bar at the edge of a filled box goes with the words that were written in the box', () => {
  const box = words('Ask Anna', [40, 400, 800, 60]).replace('</p:spPr>', `${fill('EEEEEE')}</p:spPr>`)
  const tree = treeOf('sld', [words('Owls', [40, 40, 800, 60]), box, block([40, 400, 8, 60], 'AA0000')])
  const places = { orders: [0, 1], gone: [], fields: new Map(), above: [], page: usualPage }
  const slide = { tree, leaves: leavesOf(tree, slideMapping(k)), ...places, k }
  const coloredWith = (...contents: (TextElement | undefined)[]) =>
    descendants(
      withContents(slide, contents, () => {}),
      'srgbClr',
    ).length
  // The bar ends at 48 while the box begins at 40, so it doesn't count as a sign before the words.
  // It goes because it lies inside a filled box whose only place is empty.
  expect([coloredWith(text, text), coloredWith(text, undefined)]).toEqual([2, 0])
})

test('an empty card goes with its words, and neither a photograph on which they stood nor a foot with the logo', () => {
  const remainingOf = (at: At, asking: At, ...more: string[]) => {
    const tree = treeOf('sld', [block(at), words('Owls', [40, 260, 600, 50]), words('Ask Anna', asking), ...more])
    const places = { orders: [1, 2], gone: [], fields: new Map(), above: [], page: usualPage }
    const copy = withContents({ tree, leaves: leavesOf(tree, slideMapping(k)), ...places, k }, [text], () => {})
    return ['srgbClr', 'pic'].map(name => descendants(copy, name).length)
  }
  const logo = picture('logo', [780, 470, 140, 50])
  const [aside, below]: [At, At] = [
    [640, 40, 200, 100],
    [40, 470, 600, 40],
  ]
  // The first card covers about 12 % of the page and holds only the empty place. The second covers
  // about 80 %, over the limit of 40 % for a card.
  expect([remainingOf([620, 20, 300, 200], aside), remainingOf([0, 0, 960, 430], aside)]).toEqual([
    [0, 0],
    [1, 0],
  ])
  const foot: At = [0, 450, 960, 90]
  // This foot covers about 17 % of the page, so its size alone would let it go. The picture inside
  // it is what keeps it.
  expect([remainingOf(foot, below), remainingOf(foot, below, logo)]).toEqual([
    [0, 0],
    [1, 1],
  ])
})
