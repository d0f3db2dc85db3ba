/*
 * Checks what `lineDiff` gives for pairs of texts built on the spot: which rows it shows, where
 * notes stand in for hidden lines, and how many lines count as added or removed. Most inputs are
 * numbered lines with a few places changed, so a row's text tells its line number.
 */
import { expect, test } from 'vitest'
import { lineDiff } from './line-diff'

const numbered = (count: number, word = 'line') => Array.from({ length: count }, (_, i) => `${word} ${i + 1}`)
const text = (lines: string[]) => `${lines.join('\n')}\n`
const changedAt = (lines: string[], ...places: number[]) =>
  lines.map((line, i) => (places.includes(i + 1) ? `new ${i + 1}` : line))
/**
 * Joins sign and text, so an unchanged row begins with a space and a note with `@`.
 */
const short = (before: string, after: string) => lineDiff(before, after).diff.map(({ t, s }) => t + s)

test('a change stands between three lines on each side, and notes tell what is left out', () => {
  const lines = numbered(1000)
  expect(short(text(lines), text(changedAt(lines, 500)))).toEqual([
    '@…第 497 行起',
    ' line 497',
    ' line 498',
    ' line 499',
    '-line 500',
    '+new 500',
    ' line 501',
    ' line 502',
    ' line 503',
  ])
  const far = short(text(lines), text(changedAt(lines, 10, 31))) // 20 lines between
  expect(far.slice(6, 13)).toEqual([
    ' line 11',
    ' line 12',
    ' line 13',
    '@…14 行未改动',
    ' line 28',
    ' line 29',
    ' line 30',
  ])
  // Folding seven lines would hide just one, and its note would take the same room, so they stay
  // whole. The one `@` left is the note at the start.
  expect(short(text(lines), text(changedAt(lines, 10, 18))).filter(row => row.startsWith('@'))).toHaveLength(1) // 7 between
})

test('what is removed comes before what is added, and equal texts have no change', () => {
  expect(short('a\nb\nc\n', 'a\nx\ny\nc')).toEqual([' a', '-b', '+x', '+y', ' c'])
  expect(lineDiff('', 'a\n')).toEqual({ diff: [{ t: '+', s: 'a' }], added: 1, removed: 0 })
  expect(lineDiff('a\nb', 'a\nb\n')).toMatchObject({ added: 0, removed: 0 })
  expect(lineDiff('a\r\nb\r\n', 'a\nb\n')).toMatchObject({ added: 1, removed: 1 }) // the last line break never counts
})

test('large texts are compared by the lines that stand once in both', () => {
  const lines = numbered(30_000)
  const edited = changedAt(lines, 5, 29_990).flatMap((line, i) => (i === 15_000 ? [line, 'one more'] : [line]))
  expect(lineDiff(text(lines), text(edited))).toMatchObject({ added: 3, removed: 2 })

  // No line is shared, so 4000 rows arise: 400 are shown, and the last note counts the other 3600.
  const replaced = lineDiff(text(numbered(2000)), text(numbered(2000, 'other')))
  expect(replaced).toMatchObject({ added: 2000, removed: 2000 })
  expect(replaced.diff).toHaveLength(401)
  expect(replaced.diff.at(-1)).toEqual({ t: '@', s: '…还有 3600 行' })
})

test('a file of one endless line stays small on its card', () => {
  const [row] = lineDiff('', 'x'.repeat(5_000_000)).diff
  expect(row?.s.length).toBeLessThan(3000)
})
