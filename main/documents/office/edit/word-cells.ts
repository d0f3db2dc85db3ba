import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import type { Fate } from './line-fates'
import { isLike } from './text-pieces'
import { isTable } from './word-tables'

/** Its lines, from `start` to `end`. One that holds a table, or goes on from the row above, takes no words. */
export interface Cell {
  start: number
  end: number
  isClosed: boolean
}

const isEmpty = (text: string | undefined) => !text?.trim()

/** Empty lines between others, and what stands there now. */
interface Gap {
  above: number
  empty: number[]
  lines: string[]
}

/**
 * A form is filled in where all that stood there still does: what comes between belongs into the empty cells there, in their
 * order, and an empty line too many is none. Undefined for another edit.
 */
export function filledForm(
  texts: readonly string[],
  next: readonly string[],
  rows: readonly Cell[][],
): Fate[] | undefined {
  const rowOf = new Map<number, Cell[]>()
  const closed = new Set<number>() // empty lines below words, and in cells that take none
  for (const row of rows) {
    for (const { start, end, isClosed } of row) {
      const hasWords = texts.slice(start, end).some(text => !isEmpty(text))
      for (let i = start; i < end; i++) {
        rowOf.set(i, row)
        if (isClosed || hasWords) closed.add(i)
      }
    }
  }
  const isOpen = (line: number) => rowOf.has(line) && !closed.has(line)

  const more = next.length - texts.length
  const shorter = Math.min(texts.length, next.length)
  let [start, end] = [0, texts.length]
  while (start < shorter && texts[start] === next[start]) start++
  while (end > start && end + more > start && texts[end - 1] === next[end + more - 1]) end--
  while (start > 0 && isEmpty(texts[start - 1])) start--
  while (end < texts.length && isEmpty(texts[end])) end++
  const now = next.slice(start, end + more)
  if (!texts.slice(start, end).some((_, i) => isOpen(start + i)) || now.some(isTable)) return undefined

  const fates = texts.map((text): Fate => ({ next: text, above: [], added: [] }))
  const gaps: Gap[] = []
  let [gap, place]: [Gap, number] = [{ above: start - 1, empty: [], lines: [] }, 0]
  for (let i = start; i < end; i++) {
    const [text = '', fate] = [texts[i], fates[i]]
    if (isEmpty(text)) {
      gap.empty.push(i)
      continue
    }
    const same = now.indexOf(text, place)
    const isLabel = /\p{L}/u.test(text) // a number is like any other
    const at = same < 0 && isLabel ? now.findIndex((line, i) => i >= place && isLike(text, line)) : same
    if (at < 0 || !fate) return undefined
    gaps.push({ ...gap, lines: now.slice(place, at) })
    fate.next = now[at]
    place = at + 1
    gap = { above: i, empty: [], lines: [] }
  }
  gaps.push({ ...gap, lines: now.slice(place) })

  for (const { above, empty, lines } of gaps) {
    const isForm = empty.some(isOpen)
    if (!isForm && lines.length !== empty.length && (above < 0 || rowOf.has(above))) return undefined
    for (const [end, take] of [
      [0, 'shift'],
      [-1, 'pop'],
    ] as const) {
      // Those beside a table stay there.
      while (isForm && !rowOf.has(empty.at(end) ?? 0) && lines.at(end) === '') {
        empty[take]()
        lines[take]()
      }
    }
    const words = isForm ? lines.slice(0, lines.findLastIndex(line => !isEmpty(line)) + 1) : lines
    const isHiding = isForm && empty.some((line, i) => closed.has(line) && !isEmpty(words[i]))
    const places = isHiding ? empty.filter(line => !closed.has(line)) : empty
    const last = places.at(-1) ?? above
    const row = rowOf.get(last) ?? []
    const missing = places.slice(lines.length)
    const areRows = missing.every(line => rowOf.get(line)?.every(({ start }) => missing.includes(start)) !== false)
    // It may be a line of another cell that went.
    if (!areRows && words.length === 0 && row.some(({ start, end }) => end > start + 1)) return undefined
    const isOneCell = isForm && places.length === 1 && !isEmpty(words[0])
    // Below cells that stay empty come new rows, or another text.
    const isBelow = isForm && lines.length > places.length && words.slice(0, places.length).every(isEmpty)
    const areNewRows = isBelow && isEmpty(lines.at(-1)) && (lines.length - places.length) % (row.length || 1) === 0
    if (isBelow && !areNewRows && words.length > 0) return undefined
    const rest = isOneCell ? [] : (areNewRows ? lines : words).slice(places.length)
    if ((!areRows && words.length > 0) || rest.length % (row.length || 1) > 0) throw unclearCells(texts, row)
    for (const line of empty) {
      const fate = fates[line]
      const at = places.indexOf(line)
      const isSpare = at < 0 && !rowOf.get(line)?.some(({ start, isClosed }) => start === line && isClosed)
      const isGone = isSpare || (areRows && missing.includes(line))
      if (fate) fate.next = isGone ? undefined : isOneCell && at === 0 ? words.join('\n') : (words[at] ?? '')
    }
    fates[last]?.added.push(...rest)
  }
  return fates
}

function unclearCells(texts: readonly string[], row: readonly Cell[]): ToolInputError {
  const cells = row.map(({ start, end }) => `“${texts.slice(start, end).join(' ').trim()}”`)
  return new ToolInputError(
    translate(
      '表格的这一行有 {0} 个单元格（{1}），和新文字的行数对不上，看不出哪一行该写进哪一格。每个单元格至少占一行，空单元格是一个空行。没有改动',
      row.length,
      cells.join(' | '),
    ),
  )
}

/**
 * Cells neither come nor go by single lines. An empty one whose line is missing takes one that the cell before it has too
 * many. Where nobody can tell which cell is meant, the edit is refused.
 */
export function keepCells(texts: readonly string[], fates: readonly Fate[], rows: readonly Cell[][]): void {
  const isGone = (row: readonly Cell[]) =>
    row.every(({ start, end }) => fates.slice(start, end).every(({ next }) => next === undefined))
  for (const [i, row] of rows.entries()) {
    if (isGone(row)) continue
    const cells = row.map(({ start, end }) => fates.slice(start, end))
    const lines = cells.flat()
    const start = row[0]?.start ?? 0
    const isChanged = lines.some(({ next }, i) => !isEmpty(next) && next !== texts[start + i])
    for (const [column, own] of cells.entries()) {
      const [first] = own
      if (!first || own.some(({ next, added }) => next !== undefined || added.length > 0)) continue
      const { start = 0, end = 0 } = row[column] ?? {}
      const spare = texts.slice(start, end).every(isEmpty) ? takeLast(cells[column - 1] ?? []) : undefined
      if (spare !== undefined) first.next = spare
      else if (isChanged) {
        const table = tableOf(rows, i)
        if (table.length === 1 || !table.every(one => one === row || isGone(one))) throw unclearCells(texts, row)
        // A text has come in the place of the whole table.
        const words = lines.flatMap(({ above, next, added }) => [
          ...above,
          ...(next === undefined ? [] : [next]),
          ...added,
        ])
        for (const fate of lines) Object.assign(fate, { above: [], next: undefined, added: [] })
        fates[table[0]?.[0]?.start ?? 0]?.above.push(...words)
        break
      }
    }
  }
}

/** Between tables stands a paragraph. */
function tableOf(rows: readonly Cell[][], place: number): readonly Cell[][] {
  const isBelow = (i: number) => rows[i - 1]?.at(-1)?.end === rows[i]?.[0]?.start
  let [start, end] = [place, place + 1]
  while (start > 0 && isBelow(start)) start--
  while (end < rows.length && isBelow(end)) end++
  return rows.slice(start, end)
}

/** The last line of a cell that keeps others. */
function takeLast(lines: readonly Fate[]): string | undefined {
  const left = lines.filter(({ next }) => next !== undefined)
  const last = left.at(-1)
  if (last?.added.length) return last.added.pop()
  if (!last || left.length < 2) return undefined
  const { next } = last
  last.next = undefined
  return next
}
