import type { TextItem } from 'pdfjs-dist/types/src/display/api'

export type Word = Pick<TextItem, 'str' | 'transform' | 'width' | 'height' | 'hasEOL'>

interface Span {
  left: number
  right: number
}

/** Words with no more than a space between them. */
interface Cell<Item = Word> extends Span {
  words: [Item, ...Item[]]
  base: number
  size: number
}

interface Line<Item = Word> extends Span {
  cells: Cell<Item>[]
  first: Cell<Item>
}

export const leftOf = ({ transform }: Word): number => transform[4] ?? 0
export const baseOf = ({ transform }: Word): number => transform[5] ?? 0
export const isLevel = (line: Word[]): boolean => line.every(({ transform: [along = 0, up] }) => !up && along >= 0)

/** A page with more is a map or a plan, and would take long. */
const mostWords = 5000

/**
 * Spreadsheets draw cells like "45天" after all those that are only Chinese or only digits, and forms their values after
 * all labels. A page with such cells is read row by row. Any other keeps its order, which has columns of text one by one.
 */
export function withWholeRows<Item extends Word>(lines: Item[][]): Item[][] {
  if (lines.flat().length > mostWords) return lines
  const drawn = lines.filter(isLevel).flatMap(lineOf)
  const late = drawn.reduce((sum, line, i) => sum + isLate(line, drawn.slice(0, i)), 0)
  return late > 0 ? [...rowsOf(drawn.flatMap(({ cells }) => cells)), ...lines.filter(line => !isLevel(line))] : lines
}

function lineOf<Item extends Word>(words: Item[]): Line<Item>[] {
  const cells = cellsOf(words)
  const [first] = cells
  if (!first) return []
  const left = Math.min(...cells.map(({ left }) => left))
  return [{ cells, first, left, right: Math.max(...cells.map(({ right }) => right)) }]
}

function cellsOf<Item extends Word>(line: Item[]): Cell<Item>[] {
  const cells: Cell<Item>[] = []
  let blanks: Item[] = []
  for (const word of line) {
    const [left, size] = [leftOf(word), word.height]
    const last = cells.at(-1)
    if (!word.str.trim()) blanks.push(word)
    else {
      if (last && left > last.left && left - last.right < size) {
        last.words.push(...blanks, word)
        last.right = Math.max(last.right, left + word.width)
      } else cells.push({ words: [word], left, right: left + word.width, base: baseOf(word), size })
      blanks = []
    }
  }
  return cells
}

const isOver = (one: Span, other: Span) => one.left < other.right && other.left < one.right

/** Whether they stand no further apart than this part of their size: a line's fonts may differ a little in height. */
const isLevelWith = (one: Cell, other: Cell, most = 0.3) =>
  Math.abs(one.base - other.base) < most * Math.max(one.size, other.size)

/** 1 for cells of a row below which others are drawn already, -1 for a line of the next column of text, else 0. */
function isLate({ cells }: Line, drawn: Line[]): number {
  const isBeside = (line: Line, most?: number) =>
    line.cells.some(one => cells.some(other => isLevelWith(one, other, most)))
  const isAbove = ({ first }: Line, next: Line) =>
    next.first.base < first.base - first.size / 2 && next.left < first.right
  const at = drawn.findLastIndex((line, i) => isBeside(line, 0.7) && drawn.slice(i).some(next => isAbove(line, next)))
  const row = drawn[at]
  if (!row || row.cells.some(one => cells.some(other => isOver(one, other)))) return 0
  const reaches = (line: Line) => cells.some(cell => isOver(cell, line))
  if (!isBeside(row)) return reaches(row) ? 0 : -1
  // The last cell of a row stands beyond it, but below the table's head.
  const plain = drawn.findLastIndex((line, i) => i <= at && line.cells.length < 2)
  return drawn.slice(plain + 1, at + 1).some(reaches) ? 1 : -1
}

function rowsOf<Item extends Word>(cells: Cell<Item>[]): Item[][] {
  const rows: Cell<Item>[][] = []
  for (const cell of cells.toSorted((a, b) => b.base - a.base)) {
    const row = rows.at(-1)
    if (row?.[0] && isLevelWith(row[0], cell)) row.push(cell)
    else rows.push([cell])
  }
  return rows.map(row => {
    const words = row.toSorted((a, b) => a.left - b.left).flatMap(({ words }) => [{ ...words[0], str: ' ' }, ...words])
    return words.slice(1).map((word, i) => ({ ...word, hasEOL: i === words.length - 2 }))
  })
}
