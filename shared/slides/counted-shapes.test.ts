import { expect, test } from 'vitest'
import { drawnNumbersIn, showsCount } from './drawn-numbers'
import { showsShare } from './drawn-rings'
import { stretchesFor } from './redrawn-numbers'

type Drawn = Parameters<typeof drawnNumbersIn>[0][number]

const emu = 12_700
const leaf = (x: number, y: number, size: number, more: Partial<Drawn>): Drawn => ({
  kind: more.lines ? 'words' : 'drawn',
  box: { x: x * emu, y: y * emu, w: size * emu, h: size * emu },
  lines: '',
  ...more,
})

const stretchesOf = (leaves: Drawn[], texts: Record<number, string>) => {
  const drawn = drawnNumbersIn(
    leaves,
    leaves.flatMap(({ lines }, order) => (lines ? order : [])),
  )
  return drawn && stretchesFor(drawn, place => texts[place] ?? '')
}

test('of dots in the colours of what they count, as many have each as new numbers say, if these fill them all', () => {
  const dotsWith = (...fills: string[]) =>
    fills.map((fill, i) => leaf(100 + 20 * (i % 5), 100 + 20 * Math.floor(i / 5), 16, { fill }))
  const fills = [...Array<string>(12).fill('red'), ...Array<string>(5).fill('blue'), ...Array<string>(3).fill('grey')]
  const said = ['12p', '5p', '3p'].map((lines, i) => leaf(400, 100 + 60 * i, 50, { lines }))
  const counted = (texts: string[], numbers = said) => {
    const leaves = [...dotsWith(...fills), ...numbers]
    const stretches = stretchesOf(leaves, Object.fromEntries(texts.map((text, i) => [20 + i, text])))
    const colors = stretches && [...stretches.values()].map(({ like = -1 }) => fills[like])
    return colors && ['red', 'blue', 'grey'].map(color => colors.filter(one => one === color).length)
  }
  expect(counted(['4p', '10p', '6p'])).toEqual([4, 10, 6])
  expect(counted(['4p', '10p', '16p'])).toBeUndefined()
  // What no number counts is the rest.
  expect(counted(['9 owls', '1 owl'], said.slice(0, 2))).toEqual([9, 1, 10])
  const inWords = [...dotsWith(...fills), leaf(400, 100, 90, { lines: 'Only 3 sleep' })]
  expect([stretchesOf(inWords, { 20: 'Only 4 sleep' }), showsCount(inWords)]).toEqual([undefined, true])
})

test('rings go as far round as new percentages say, and the parts of a pie follow each other', () => {
  const degrees = (...angles: number[]) => angles.map(angle => angle * 60_000) as [number, number]
  const arcsFor = (leaves: Drawn[], texts: Record<number, string>) =>
    [...(stretchesOf(leaves, texts)?.values() ?? [])].map(({ arc = [] }) =>
      arc.map(angle => Math.round(angle / 60_000)),
    )
  const rings = [
    leaf(100, 100, 100, { arc: degrees(270, 180) }),
    leaf(130, 130, 40, { lines: '75%' }),
    leaf(300, 100, 100, { arc: degrees(270, 90) }),
    leaf(330, 130, 40, { lines: '50%' }),
  ]
  expect(arcsFor(rings, { 1: '25%', 3: '60%' })).toEqual([
    [270, 0],
    [270, 126],
  ])
  expect(arcsFor(rings, { 1: '25 owls', 3: '60 owls' })).toEqual([])
  // Below an icon on each of them, 6 and 12 % would look alike.
  const discs = [100, 300].map(x => leaf(x + 75, 105, 20, { fill: 'red' }))
  const [[start = 0, end = 0] = [], [, further = 0] = []] = arcsFor([...rings, ...discs], { 1: '6%', 3: '12%' })
  expect([start > 320, (further - end + 360) % 360 > 20]).toEqual([true, true])
  expect(arcsFor([...rings, ...discs], { 1: '25%', 3: '60%' })).toEqual(arcsFor(rings, { 1: '25%', 3: '60%' }))
  const measured = [
    ...rings.map((one, i) => (i % 2 ? { ...one, lines: i === 1 ? '40' : '3,2 h' } : one)),
    ...['goal 30\n60 last year', 'at least 1,6'].map((lines, i) => leaf(100 + 200 * i, 220, 100, { lines })),
  ]
  expect(arcsFor(measured, { 1: '10', 3: '60%', 4: 'of 40 owls', 5: 'in 3 nests' })).toEqual([
    [270, 0],
    [270, 126],
  ])
  expect(arcsFor(measured, { 1: '10', 3: '60%', 4: 'of all owls', 5: 'in 3 nests' })).toEqual([])
  // Nobody knows what this one is a share of.
  const gauge = [leaf(100, 100, 100, {}), ...rings].map(one => ({ ...one, words: one.lines.replace('%', ' owls') }))
  expect([showsShare(gauge), showsShare(gauge.slice(1))]).toEqual([true, false])
  const pie = [
    ...[degrees(0, 180), degrees(180, 270), degrees(270, 0)].map(arc => leaf(100, 100, 200, { arc })),
    ...['£40', '£20', '£20'].map((lines, i) => leaf(400, 100 + 50 * i, 40, { lines })),
  ]
  expect(arcsFor(pie, { 3: '£10', 4: '£20', 5: '£10' })).toEqual([
    [0, 90],
    [90, 270],
    [270, 0],
  ])
})
