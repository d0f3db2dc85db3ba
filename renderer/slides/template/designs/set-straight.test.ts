import { expect, test } from 'vitest'
import type { PlaceLook } from '../../../../shared/slides/template'
import { corrections } from './set-straight'

type Place = [kind: PlaceLook['kind'], align: 'l' | 'c', x: number, y: number, w: number, h: number, size: number]

function correctionsOf(places: Place[], gaps: [number, number][] = []) {
  const looks = places.map(([kind, align, x, y, w, h, size]): PlaceLook => {
    const [box, level] = [
      { x, y, w, h },
      { face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 },
    ]
    return { kind, name: '', mark: {}, box, outer: box, levels: [{ ...level, align, size }], sample: '' }
  })
  const design = {
    name: 'slide 1',
    part: '',
    places: looks.map((_, order) => ({ kind: 'text' as const, order, letters: 9 })),
  }
  const boxes = gaps.map(([x, y]) => ({ x, y, w: 40, h: 40 }))
  return Object.fromEntries(corrections(design, { places: looks, gaps: boxes }, false))
}

test('what was set by hand stands in line before new words go into it', () => {
  const heads: Place[] = [100, 400, 700].map((x, i) => ['text', 'l', x + 30, i === 2 ? 197 : 200, 140, 30, 18])
  const texts: Place[] = [100, 400, 700].map(x => ['text', 'c', x, 232, 204, 120, 16])
  expect(correctionsOf([['title', 'l', 2, 20, 300, 50, 32], ...heads, ...texts])).toEqual({
    0: { inset: 14 },
    1: { align: 'c', across: 2 },
    2: { align: 'c', across: 2 },
    3: { align: 'c', across: 2, down: 3 },
  })
})

test('words close the gaps that old icons leave', () => {
  const column = (x: number): Place[] => [
    ['text', 'c', x, 250, 200, 30, 18],
    ['text', 'c', x, 282, 200, 100, 14],
  ]
  const over = correctionsOf(
    [...column(100), ...column(400)],
    [
      [180, 200],
      [480, 200],
    ],
  )
  expect(over).toEqual({ 0: { down: -25 }, 1: { down: -25 }, 2: { down: -25 }, 3: { down: -25 } })
  const rows = [200, 300].flatMap((y): Place[] => [
    ['text', 'l', 160, y, 300, 30, 18],
    ['text', 'l', 160, y + 30, 300, 50, 14],
  ])
  const before = correctionsOf(rows, [
    [100, 200],
    [100, 300],
  ])
  expect(Object.values(before)).toEqual(Array(4).fill({ across: -60 }))
})
