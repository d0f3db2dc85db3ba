/*
 * Runs `drawNewNumbers` on small slides built from fixture XML. It changes the nodes in place, so
 * each test keeps the list it passed in and reads the attributes back from there. The keys of the
 * map are places in that list.
 */
import { expect, test } from 'vitest'
import { shape, sheet, xfrm } from '../../../../shared/office/template.fixture'
import { children, descendants, rootOf } from '../nodes'
import { drawNewNumbers } from './new-numbers'

test('dots swap their colours where they stand, and a ring ends elsewhere', () => {
  const drawn = (x: number, form: string, color: string) =>
    shape(`${xfrm([x, 0, 9, 9])}<a:prstGeom prst="${form}"/><a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`)
  const root = rootOf(
    sheet('sld', [drawn(10, 'ellipse', 'AA0000'), drawn(20, 'ellipse', '0000BB'), drawn(30, 'pie', '')]),
  )
  const nodes = root ? descendants(root, 'sp') : []
  // The first two dots name each other as model. Both looks must be copied before either is
  // painted, or the second dot would get back its own blue.
  drawNewNumbers(
    nodes,
    new Map([
      [0, { like: 1 }],
      [1, { like: 0 }],
      [2, { arc: [60_000, 120_000] }],
    ]),
  )
  const said = (name: string, attribute: string) =>
    nodes.map(node =>
      descendants(node, name)
        .map(one => one.getAttribute(attribute))
        .join(),
    )
  expect(said('srgbClr', 'val')).toEqual(['0000BB', 'AA0000', ''])
  expect(said('off', 'x')).toEqual([10, 20, 30].map(x => `${x * 12_700}`))
  expect(said('gd', 'fmla')).toEqual(['', '', 'val 60000,val 120000'])
  // A copied `spPr` replaces the old one and is not added beside it, so the dots have as many
  // children as the pie.
  expect(nodes.map(node => children(node).length)).toEqual(nodes.map(() => children(nodes[2]).length))
})

test('a longer or shorter bar has its slanted end as it was, and one with round ends no knot', () => {
  const outlined = (points: string) => {
    const path = points.replace(/(\d+),(\d+)/g, '<a:lnTo><a:pt x="$1" y="$2"/></a:lnTo>')
    const outline = `<a:custGeom><a:pathLst><a:path w="100" h="20">${path}</a:path></a:pathLst></a:custGeom>`
    return shape(`${xfrm([0, 0, 50, 10])}${outline}`)
  }
  const slanted = outlined('10,0 100,0 90,20 0,20')
  const round = outlined('10,0 90,0 100,10 90,20 10,20')
  const root = rootOf(sheet('sld', [slanted, slanted, round, slanted]))
  const nodes = root ? descendants(root, 'sp') : []
  const wider = (points: number) => ({ wider: points * 12_700 })
  // The last one is no bar: it grows as a whole.
  const stretches = [wider(25), wider(-42), wider(-42), { ...wider(-25), taller: -5 * 12_700 }]
  drawNewNumbers(nodes, new Map(stretches.map((stretch, order) => [order, stretch])))
  const across = nodes.map(node => descendants(node, 'pt').map(one => Number(one.getAttribute('x'))))
  // The path has 100 units for 50 points. 25 points more move the right end from 100 to 150 and
  // the slant from 90 to 140, while 10 and 0 stay.
  expect(across).toEqual([
    [10, 150, 140, 0],
    [10, 16, 6, 0],
    [10, 90, 100, 90, 10],
    [10, 100, 90, 0],
  ])
})
