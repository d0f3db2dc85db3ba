// How people write in a house's tables: over the columns, at the start of each row, in its sums, and where figures stand.

import { commonest } from '../../../../../shared/basics/commonest'
import type { TableLook } from '../../../../../shared/slides/house/table-look'
import { holdChanges, holdsAmounts, isShortFigure, sayWords } from '../../../../../shared/slides/table-columns'
import { colorChild, type TemplatePalette } from '../../drawing/colors'
import { textOf } from '../../drawing/text'
import { attribute, child, descendants, flag } from '../../nodes'

interface CellWords {
  text: string
  bold: boolean
  color?: string
  face?: string
  align: string | null | undefined
}

type WordsLook = Pick<
  TableLook,
  | 'onHead'
  | 'headFace'
  | 'nameFace'
  | 'names'
  | 'hasCodes'
  | 'strong'
  | 'onTotal'
  | 'ends'
  | 'hasChangesLast'
  | 'ink'
  | 'hasBoldNames'
  | 'hasBoldTotal'
  | 'centred'
>

export function wordsOf(table: Element[][], pal: TemplatePalette): WordsLook {
  const [head = [], ...rows] = table.map(cells => cells.map(cell => wordsIn(cell, pal)))
  const last = told(rows.at(-1) ?? [])
  const sums = rows.filter(row => isBold(told(row)))
  const isTotal = isBold(last) && 2 * sums.length < rows.length
  const body = isTotal ? rows.filter(row => !sums.includes(row)) : rows
  const [names, inner] = [told(body.flatMap(row => row.slice(0, 1))), told(body.flatMap(row => row.slice(1)))]
  const ends = told(body.flatMap(row => (row.length > 2 ? row.slice(-1) : [])))
  const usual = commonest([...inner, ...names], ({ color }) => color)[0]?.color
  const colorOf = (cells: CellWords[], least = 1) => {
    const alike = commonest(cells, ({ color }) => color)
    return alike[0]?.color !== usual && alike.length >= least * cells.length ? alike[0]?.color : undefined
  }
  const picked = inner.filter(({ bold }) => bold)
  const look: WordsLook = {
    onHead: colorOf(told(head)),
    headFace: faceOf(told(head), inner),
    names: colorOf(names),
    hasCodes: !sayWords(names.map(({ text }) => text)),
    // Symbols are in that of formulas.
    nameFace: sayWords(names.map(({ text }) => text)) ? faceOf(names, inner) : undefined,
    strong: picked.length < inner.length ? colorOf(picked) : undefined,
    // In the column that counts, it may have another.
    onTotal: isTotal ? colorOf(last, 0.6) : undefined,
    ends: ends.length > 2 && holdsAmounts(ends.map(({ text }) => text)) ? colorOf(ends) : undefined,
    hasChangesLast: holdChanges(ends.map(({ text }) => text)),
    ink: usual,
    hasBoldNames: rows.length > 1 && isBold(names) && !body.some(([, next]) => next?.bold),
    hasBoldTotal: isTotal,
    centred: centredIn([head, ...rows]),
  }
  return Object.fromEntries(Object.entries(look).filter(([, value]) => value))
}

function wordsIn(cell: Element, pal: TemplatePalette): CellWords {
  const run = descendants(cell, 'r').find(one => textOf(one).trim())
  const look = child(run, 'rPr')
  return {
    text: descendants(cell, 'r').map(textOf).join('').trim(),
    bold: flag(look, 'b') === true,
    color: colorChild(child(look, 'solidFill'), pal)?.c,
    face: attribute(child(look, 'latin'), 'typeface') ?? undefined,
    align: attribute(child(cell, 'txBody', 'p', 'pPr'), 'algn'),
  }
}

/** Those that say something. */
const told = (cells: CellWords[]) => cells.filter(({ text }) => text)

/** That of all these cells and of no other one. */
function faceOf(cells: CellWords[], others: CellWords[]): string | undefined {
  const [face, ...more] = new Set(cells.map(({ face }) => face))
  return more.length === 0 && others.every(other => other.face !== face) ? face : undefined
}

const isBold = (cells: CellWords[]) => cells.length > 0 && cells.every(({ bold }) => bold)

/** Most of them, as numbers that are compared do. */
export function endsFigures(table: Element): boolean {
  const cells = descendants(table, 'tc').filter(cell => /^\W*\d/.test(cell.textContent?.trim() ?? ''))
  const atEnd = cells.filter(cell => attribute(child(cell, 'txBody', 'p', 'pPr'), 'algn') === 'r')
  return 2 * atEnd.length > cells.length
}

/** Bars for what is done when lie on it: its rows say only what they are for. One may hold further dates. */
export function isSchedule(table: Element): boolean {
  const [, ...rows] = descendants(table, 'tr').map(row => descendants(row, 'tc'))
  const bare = rows.filter(cells => cells.length > 2 && cells.filter(cell => cell.textContent?.trim()).length < 2)
  return bare.length > 1 && bare.length > rows.length - 2
}

const isCentred = ({ align }: CellWords) => align === 'ctr'

function centredIn(rows: CellWords[][]): TableLook['centred'] {
  const all = told(rows.flat())
  if (all.length > 5 && all.every(isCentred)) return 'all'
  // Ticks stand in the middle wherever words begin and figures end, and so does a price among them.
  const isOfTicks = (cells: CellWords[]) =>
    2 * cells.filter(({ text }) => !/[\p{L}\p{N}]/u.test(text)).length > cells.length
  const columns = (rows[0] ?? []).map((_, column) => {
    const cells = told(rows.slice(1).flatMap(row => row[column] ?? []))
    return isOfTicks(cells) ? [] : cells
  })
  // What begins a row is its name.
  const [, ...others] = columns
  const besideNames = others.flat()
  if (others.length > 1 && besideNames.length > 5 && besideNames.every(isCentred)) return 'besideNames'
  const figures = columns.slice(1).filter(cells => cells.length > 0 && holdsAmounts(cells.map(({ text }) => text)))
  const cells = figures.flat()
  if (cells.length > 5 && cells.every(({ align }) => !align || align === 'l')) return 'none'
  if (cells.length < 3 || cells.filter(isCentred).length <= 0.8 * cells.length) return undefined
  return cells.every(({ text }) => isShortFigure(text)) ? 'shortFigures' : 'figures'
}
