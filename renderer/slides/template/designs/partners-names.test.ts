/*
 * Runs inOneLook over a wide line in Arial and four narrower names, and compares the typeface and
 * colour of their first levels before and after.
 */
import { expect, test } from 'vitest'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { inOneLook } from './partners-names'

const place = (w: number, latin: string, color: string) =>
  ({ kind: 'text', outer: { x: 0, y: 0, w, h: 40 }, levels: [{ size: 14, face: { latin }, color }] }) as PlaceLook

test('names that stood there as in the logos of several companies are written alike, and words in two typefaces stay so', () => {
  const line = place(600, 'Arial', '#FFFFFF')
  const looksOf = (...faces: string[]) => {
    const names = faces.map((face, i) => place(200, face, i === 2 ? '#2E2E2E' : '#7A2E3A'))
    const all = [line, ...names].map(inOneLook)
    return all.map(({ levels: [first] }) => `${first?.face.latin} ${first?.color}`)
  }
  const quiet = Array(4).fill('Arial #2E2E2E')
  // Three typefaces are just enough, and the third name's grey has the least chroma.
  expect(looksOf('Georgia', 'Verdana', 'Cambria', 'Georgia')).toEqual(['Arial #FFFFFF', ...quiet])
  // Index 1 is the first name, after the line.
  expect(looksOf('Georgia', 'Verdana', 'Verdana', 'Georgia')[1]).toBe('Georgia #7A2E3A')
})
