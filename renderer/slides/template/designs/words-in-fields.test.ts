import { expect, test } from 'vitest'
import { type At, fill, prefixes, shape, xfrm } from '../../../../shared/office/template.fixture'
import { usualPage } from '../../../../shared/slides/elements'
import { slideMapping } from '../drawing/placement'
import { child, children, descendants, rootOf, whole } from '../nodes'
import { leavesOf } from './leaves'
import { fieldsOf, fitField, keptOnField, settleInFields } from './words-in-fields'

const words = (settings: string) =>
  `<p:txBody><a:bodyPr ${settings}><a:spAutoFit/></a:bodyPr><a:p><a:pPr algn="ctr"/><a:r><a:t>Old</a:t></a:r></a:p></p:txBody>`

test('new words stay in a frame drawn around the old ones, and alone in the middle of their field', () => {
  const framed = `<a:ln><a:solidFill/></a:ln>`
  const drawn: [At, string, string][] = [
    [[0, 0, 400, 300], fill('FF0000'), ''],
    [[100, 0, 200, 100], fill('00FF00'), ''],
    [[100, 20, 200, 60], '', words('anchor="t"')],
    [[50, 150, 300, 60], '', words('anchor="t"')],
    [[50, 220, 300, 60], framed, words('wrap="none" anchor="t"')],
    [[500, 0, 100, 40], fill('0000FF'), ''],
    [[450, 0, 200, 60], '', words('anchor="ctr"')],
  ]
  const tree = rootOf(
    `<p:t ${prefixes}>${drawn.map(([at, look, said]) => shape(xfrm(at) + look, said)).join('')}</p:t>`,
  )
  const leaves = children(tree).map((node, i) => {
    const [x = 0, y = 0, w = 0, h = 0] = drawn[i]?.[0] ?? []
    return { node, box: { x, y, w, h } }
  })
  expect([...settleInFields(leaves, [2, 3, 4, 6])]).toEqual([2, 6])
  expect(leaves[6]?.box).toEqual(leaves[5]?.box) // what is as wide as this frame ends at its sides
  const settings = leaves.slice(2, 5).map(({ node }) => child(node, 'txBody', 'bodyPr'))
  expect(settings.map(one => one?.getAttribute('anchor'))).toEqual(['ctr', 't', 't'])
  expect(settings[2]?.getAttribute('wrap')).toBe('square')
})

test('words that go on beyond their box end on the card that this stands on', () => {
  const drawn =
    shape(xfrm([600, 100, 200, 200]) + fill('FFFFFF')) + shape(xfrm([620, 120, 100, 40]), words('wrap="none"'))
  const leaves = leavesOf(rootOf(`<p:t ${prefixes}>${drawn}</p:t>`) as Element, slideMapping(1 / 12_700))
  const outer = { x: 620, y: 120, w: 100, h: 40 }
  const look = { kind: 'figure', name: '', mark: {}, levels: [], sample: '', outer, box: { ...outer, w: 316 } } as const
  const widthOn = (all: typeof leaves) => leaves[1] && keptOnField({ ...look, levels: [] }, leaves[1], all, [1]).box.w
  expect([widthOn(leaves), widthOn(leaves.slice(1))]).toEqual([160, 316])
})

test('a sign in front of its pole keeps its size, with its words in it or in a box of their own', () => {
  const pole = shape(`${xfrm([190, 100, 20, 300])}<a:prstGeom prst="rect"/>${fill('8C8C8C')}`)
  const at = xfrm([60, 200, 280, 70])
  const look = `<a:prstGeom prst="rect"/>${fill('FFD23F')}`
  const signs = [shape(at + look, words('')), shape(at + look) + shape(at, words(''))]
  const settled = signs.map(sign => {
    const tree = rootOf(`<p:t ${prefixes}>${pole}${sign}</p:t>`)
    const leaves = tree ? leavesOf(tree, slideMapping(1 / 12_700)) : []
    const last = leaves.length - 1
    settleInFields(leaves, [last])
    return { words: leaves[last]?.box, field: fieldsOf(leaves, [last], usualPage).get(last)?.box }
  })
  const sign = expect.objectContaining({ x: 60, y: 200, w: 280, h: 70 })
  expect(settled).toEqual([
    { words: sign, field: sign },
    { words: sign, field: sign },
  ])
})

test('a box around a title alone may grow with it, and neither a picture nor what the whole slide stands on', () => {
  const box = '<a:prstGeom prst="rect"/>'
  const at: At[] = [
    [0, 0, 960, 540],
    [200, 20, 500, 60],
    [220, 30, 460, 40],
    [200, 200, 500, 60],
    [220, 210, 460, 40],
    [100, 400, 700, 60],
  ]
  const looks = [
    box + fill('EEEEEE'),
    box + fill('00FF00'),
    '',
    `${box}<a:blipFill/><a:ln>${fill('000000')}</a:ln>`,
    '',
    '',
  ]
  const drawn = at.map((place, i) => shape(xfrm(place) + looks[i], looks[i] ? '' : words('')))
  const leaves = children(rootOf(`<p:t ${prefixes}>${drawn.join('')}</p:t>`)).map((node, i) => {
    const [x, y, w, h] = at[i] ?? [0, 0, 0, 0]
    return { node, box: { x, y, w, h } }
  })
  const fields = fieldsOf(leaves.slice(1), [1, 3, 4], usualPage)
  expect([...fields]).toEqual([[1, { order: 0, box: leaves[1]?.box, isAlone: true }]])
  expect([...fieldsOf(leaves, [5], usualPage)]).toEqual([])
})

test('a strip under the beginning of a wide box for a title is known, also a little aslant, and no bar across the page', () => {
  const title = '<p:txBody><a:bodyPr/><a:p><a:r><a:t>Old</a:t></a:r></a:p></p:txBody>'
  const stripOf = (strip: At, turn = 0) => {
    const look = `<a:prstGeom prst="rect"/>${fill('EBD3A8')}`
    const tape = shape(xfrm(strip).replace('<a:xfrm', `<a:xfrm rot="${turn * 60_000}"`) + look)
    const tree = rootOf(`<p:t ${prefixes}>${tape}${shape(xfrm([60, 24, 800, 56]), title)}</p:t>`)
    return fieldsOf(tree ? leavesOf(tree, slideMapping(1 / 12_700)) : [], [1], usualPage).get(1)?.isStrip
  }
  expect([stripOf([-8, 26, 370, 52]), stripOf([-8, 26, 370, 52], -1)]).toEqual([true, true])
  expect([stripOf([0, 26, 960, 52]), stripOf([-8, 26, 370, 52], 20)]).toEqual([undefined, undefined])
})

test('a box around several words with their colours is the key of a drawing, and the rows of a list are none', () => {
  const box = (at: At, color: string) => shape(`${xfrm(at)}<a:prstGeom prst="rect"/>${fill(color)}`)
  const rowAt = (y: number) =>
    box([40, y, 400, 30], 'FFFFFF') +
    [50, 240].map(x => box([x, y + 10, 20, 10], 'B0402A') + shape(xfrm([x + 30, y, 130, 30]), words(''))).join('')
  const keysIn = (...rows: number[]) => {
    const leaves = leavesOf(
      rootOf(`<p:t ${prefixes}>${rows.map(rowAt).join('')}</p:t>`) as Element,
      slideMapping(1 / 12_700),
    )
    return [2, 4].map(place => fieldsOf(leaves, [2, 4], usualPage).get(place)?.isKey)
  }
  expect(keysIn(400)).toEqual([true, true])
  expect(keysIn(400, 440)).toEqual([undefined, undefined])
})

test('a torn paper gets shorter with its words and keeps its teeth, and another drawing as large keeps its size', () => {
  const teeth = Array.from({ length: 14 }, (_, i) => [300 - 20 * i, i % 2 ? 300 : 290])
  const outline = (points: number[][]) =>
    `<a:custGeom><a:pathLst><a:path w="300" h="300">${points.map(([x, y]) => `<a:lnTo><a:pt x="${x}" y="${y}"/></a:lnTo>`).join('')}</a:path></a:pathLst></a:custGeom>`
  const fieldWith = (points: number[][]) => {
    const paper = shape(xfrm([60, 120, 300, 300]) + outline(points) + fill('FFFFFF'))
    const tree = rootOf(`<p:t ${prefixes}>${paper}${shape(xfrm([80, 130, 260, 270]), words(''))}</p:t>`)
    const leaves = tree ? leavesOf(tree, slideMapping(1 / 12_700)) : []
    return { leaves, field: fieldsOf(leaves, [1], usualPage).get(1) }
  }
  const torn = fieldWith([[0, 0], [300, 0], ...teeth])
  expect([torn.field?.order, fieldWith([[0, 0], [300, 150], ...teeth]).field]).toEqual([0, undefined])
  const [paper, text] = torn.leaves.map(({ node }) => node)
  fitField(text, paper, { across: 0, wider: 0, taller: -100, down: 0, wordsAcross: 0, up: 0 }, 1 / 12_700)
  const heights = paper ? descendants(paper, 'pt').map(point => Math.round(whole(point, 'y') ?? 0)) : []
  expect(new Set(heights)).toEqual(new Set([0, 190, 200]))
})

test('words on a sail end before its slanting side, and keep off the mast', () => {
  const sail = `${xfrm([100, 100, 160, 200])}<a:prstGeom prst="rtTriangle"/>${fill('FFFFFF')}`
  const figure = `<p:txBody><a:bodyPr/><a:p><a:r><a:rPr sz="4000"/><a:t>46</a:t></a:r></a:p></p:txBody>`
  const tree = rootOf(`<p:t ${prefixes}>${shape(sail)}${shape(xfrm([102, 200, 110, 50]), figure)}</p:t>`)
  const leaves = tree ? leavesOf(tree, slideMapping(1 / 12_700)) : []
  settleInFields(leaves, [1])
  const { x = 0, w = 0 } = leaves[1]?.box ?? {}
  expect([x, x + w].map(Math.round)).toEqual([109, 182])
})
