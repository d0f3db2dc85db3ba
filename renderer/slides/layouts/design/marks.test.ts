/*
 * Checks that markIn carries a disc and its letter over to another place, and that tellOfBareDiscs
 * warns only while a place is empty. The marks are drawn at y 100, and the second place lies at
 * 200.
 */
import { expect, test } from 'vitest'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { markIn, tellOfBareDiscs } from './marks'

test('a mark stands on its disc as people have it there, and discs without one are told', () => {
  const markOf = (text: string, fill: string) => {
    const box: Box = { x: 40, y: 100, w: 30, h: 30 }
    // The empty second paragraph stands for one that may follow the letter; the result has only
    // the first.
    const letter = { t: 'text', ...box, paras: [{ runs: [{ text }] }, { runs: [] }] } as SlideElement
    return { text, els: [{ t: 'ellipse' as const, ...box, fill }, letter] }
  }
  const marks = [markOf('H', '#AA0000'), markOf('L', '#00AA00')]
  const lookAt = (y: number): PlaceLook => {
    const box = { x: 40, y, w: 30, h: 30 }
    return { kind: 'text', name: '', mark: {}, box, outer: box, levels: [], sample: '', marks }
  }
  const [first, second] = [lookAt(100), lookAt(200)]
  // A small "l" finds the mark "L" and is written as that one is.
  expect(markIn(second, marks, { text: 'l' })).toMatchObject([
    { t: 'ellipse', y: 200, fill: '#00AA00' },
    { t: 'text', y: 200, paras: [{ runs: [{ text: 'L' }] }] },
  ])
  const told: string[] = []
  tellOfBareDiscs([first, second], [first], { warn: text => void told.push(text) })
  tellOfBareDiscs([first], [first], { warn: text => void told.push(text) })
  // Only the first of the two calls leaves a place bare.
  expect(told).toEqual([expect.stringMatching(/^1 of its discs .* "H", "L"/)])
})
