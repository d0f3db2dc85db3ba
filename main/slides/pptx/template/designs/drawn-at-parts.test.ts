/*
 * Sets three columns, each with a number over its text, among different drawings and checks what
 * drawnAtParts finds there. Where whole objects are compared, a finding too many fails as well.
 * The leaves stand in drawing order, which decides both whose drawings are whose and what lies
 * over a picture.
 */
import { expect, test } from 'vitest'
import { drawnAtParts } from './drawn-at-parts'
import type { Leaf } from './leaves'

type Place = [x: number, y: number, w: number, h: number]

const leaf = ([x, y, w, h]: Place, more: Partial<Leaf> = {}) =>
  ({ kind: 'drawn', box: { x, y, w, h }, isArrow: false, isPlaced: false, ...more }) as Leaf

/** A number with its text below, in three columns. */
const parts = [0, 1, 2].map(i => [
  leaf([300 * i, 100, 40, 40], { kind: 'words' }),
  leaf([300 * i, 200, 250, 80], { kind: 'words' }),
])

test('a line or arrows from part to part show an order, and what leads on within each, or is drawn only there, says more than new words do', () => {
  const at = (...drawn: Leaf[]) => drawnAtParts(parts, [...drawn, ...parts.flat()], 30)
  const links = [0, 1].map(i => leaf([300 * i + 150, 20, 140, 60], { isLink: true }))
  // Both links end too high to run through a head: 20 + 60 + 40 / 4 = 90, short of its middle at
  // 120. Their number alone joins the parts, two links for three.
  expect(at(...links)).toEqual({ isJoined: true, isLinked: true })
  const arrow = { isArrow: true }
  expect(at(leaf([20, 120, 600, 0]))).toEqual({ isJoined: true })
  // These arrows also reach from head to head, so isJoined comes with isChain and only a partial
  // match holds.
  expect(at(leaf([50, 118, 240, 4], arrow), leaf([350, 118, 240, 4], arrow))).toMatchObject({ isChain: true })
  expect(at(...[0, 1, 2].map(i => leaf([300 * i + 20, 150, 10, 40], arrow)))).toEqual({ saysMore: true })
  // Lines between columns, and one over them all.
  expect(at(leaf([275, 90, 0, 200]), leaf([575, 90, 0, 200]), leaf([0, 60, 900, 0]))).toEqual({})
  // Four shapes before each part are just enough, and their widths grow with the column, so the
  // parts differ.
  const things = parts.flatMap((part, i) => [
    ...[1, 2, 3, 4].map(size => leaf([300 * i, 150, 1e4 * size * (i + 1), 1e4], { fill: 'red' })),
    ...part,
  ])
  expect(drawnAtParts(parts, things, 30)).toEqual({ saysMore: true })
  // Two of three faces have the same hair.
  const [face, other] = [things.slice(0, 4), things.slice(6, 10)]
  const faces = [face, face, other].flatMap((drawn, i) => [...drawn, ...(parts[i] ?? [])])
  expect(drawnAtParts(parts, faces, 30)).toEqual({ saysMore: true })
})

test('texts from which lines lead to the details of one picture are its labels', () => {
  const machine = leaf([0, 300, 900, 200], { kind: 'picture', told: 'Feeding machine' })
  // From 280 to 370, each crosses the picture's upper edge at 300 and ends inside.
  const lines = parts.map((_, i) => leaf([300 * i + 20, 280, 60, 90], { preset: 'line', isLink: true }))
  const labelsOf = (...drawn: Leaf[]) => drawnAtParts(parts, [...drawn, ...parts.flat()], 30).labelsOf
  expect(labelsOf(machine, ...lines)).toBe('Feeding machine')
  // Under it, they only join what stands around it.
  expect(labelsOf(...lines, machine)).toBeUndefined()
  expect(labelsOf(machine, ...lines.slice(1))).toBeUndefined()
})
