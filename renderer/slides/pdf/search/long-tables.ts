// A table may go on over several pages.
import { type Area, around, heightOf, isMostlyIn, overlapOf, widthOf } from './boxes'
import { isContinuing } from './captions'
import type { Page } from './page'
import type { Piece } from './pieces'

/** What the next page (`step` 1) or the one before (-1) has of a table. */
export function restOfTable(area: Area, page: Page, other: Page, step: number): Piece | undefined {
  return ruledRest(area, page, other, step) ?? (step < 0 ? rowsBefore(area, page, other) : undefined)
}

/** A table may go on at the top of the next page, or have begun at the foot of the one before, which may say so. */
function ruledRest(area: Area, page: Page, other: Page, step: number): Piece | undefined {
  const goesOn = (one: Area, from: Area) => (step > 0 ? one.y0 > from.y1 + 2 : one.y1 < from.y0 - 2)
  if (besidesNotes(page).some(one => goesOn(one, area))) return undefined
  const isTold = (step > 0 ? page : other).lines.some(isContinuing)
  const edge = withColumns(other.pieces.filter(({ drawn }) => drawn))
    .sort((a, b) => step * (a.y0 - b.y0))
    // In a book, left and right pages have other margins.
    .find(piece => isTold || Math.abs(widthOf(piece) - widthOf(area)) < 8)
  const whole = edge && (step < 0 ? withLastRows(edge, other) : withFirstRow(edge, other))
  const isBefore = (one: Area) => whole && one !== edge && (step > 0 ? one.y1 < whole.y0 + 2 : one.y0 > whole.y1 - 2)
  const isTable = whole && (hasRow(whole.lines) || hasRules(whole, other) || heightOf(whole) > 0.5 * other.h) // or a box with a note
  const isBegun = isTable && (whole.y1 > 0.8 * other.h || other.lines.some(isContinuing))
  return (step < 0 && !isBegun) || besidesNotes(other).some(isBefore) ? undefined : whole
}

/** Cells at the foot of the page before that stand where those of the table do, which begins its page. */
function rowsBefore(area: Area, page: Page, before: Page): Piece | undefined {
  if (besidesNotes(page).some(({ y1 }) => y1 < area.y0)) return undefined
  const edges = page.lines.filter(line => isMostlyIn(line, area)).map(({ x0 }) => x0)
  const rows: Piece[] = []
  for (const cell of before.pieces.toSorted((a, b) => b.y1 - a.y1)) {
    const isNext = rows.length === 0 || around(rows).y0 - cell.y1 < before.bodySize
    if (cell.drawn || !isNext || !edges.some(x0 => Math.abs(x0 - cell.x0) < 1)) break
    rows.push(cell)
  }
  const [last] = rows
  if (!last || !hasRow(rows) || last.y1 < 0.8 * before.h || [...before.borders].some(({ y1 }) => y1 > last.y1))
    return undefined
  return { ...last, ...around(rows) }
}

/** Each column may have a ground of its own. */
function withColumns(drawn: readonly Piece[]): Piece[] {
  return drawn.map(piece => {
    const columns = drawn.filter(({ y0, y1 }) => Math.abs(y0 - piece.y0) < 1 && Math.abs(y1 - piece.y1) < 1)
    return { ...piece, ...around(columns), lines: columns.flatMap(({ lines }) => lines) }
  })
}

/** The names of the columns may stand over the first rule. */
function withFirstRow(table: Piece, { pieces, bodySize }: Page): Piece {
  const isOver = ({ y0, y1 }: Area) => y1 < table.y0 + 3 && table.y0 - y0 < 1.5 * bodySize
  const isWithin = ({ x0, x1 }: Area) => x0 > table.x0 - 3 && x1 < table.x1 + 3
  const names = pieces.filter(
    piece => !piece.drawn && isOver(piece) && isWithin(piece) && !piece.lines.some(isContinuing),
  )
  return { ...table, ...around([table, ...names]) }
}

/** No rule need stand under the rows at the foot of a page. Their cells stand under those before. */
function withLastRows(table: Piece, { pieces, bodySize }: Page): Piece {
  const rows: Piece[] = []
  for (const cell of pieces.toSorted((a, b) => a.y0 - b.y0)) {
    const { y1 } = around([table, ...rows])
    const isUnder = !cell.drawn && cell.y0 > table.y1 - 2 && cell.y0 - y1 < 1.5 * bodySize
    if (isUnder && table.lines.some(({ x0 }) => Math.abs(x0 - cell.x0) < 2)) rows.push(cell)
  }
  return hasRow(rows) ? { ...table, ...around([table, ...rows]) } : table
}

/** Whether two cells stand side by side. */
export const hasRow = (cells: readonly Area[]) => cells.some(({ y0 }, i) => Math.abs(y0 - (cells[i - 1]?.y0 ?? 0)) < 3)

/** A table of one column has a rule between each two of its rows. */
function hasRules(table: Piece, { drawings }: Page): boolean {
  const isRule = (one: Area) => heightOf(one) < 3 && overlapOf(one, table) > 0.9 * widthOf(table)
  const rules = drawings.filter(one => isRule(one) && one.y0 > table.y0 + 3 && one.y1 < table.y1 - 3)
  return table.lines.length > 2 && new Set(rules.map(({ y0 }) => Math.round(y0 / 3))).size >= table.lines.length - 1
}

/** All but the words that a table goes on, and ornaments in the head or foot. */
function besidesNotes(page: Page): Area[] {
  const { borders, pieces, h } = page
  const notes = page.lines.filter(isContinuing)
  const isNote = (one: Area) => notes.some(note => isMostlyIn(one, note))
  const isOrnament = (one: Area) =>
    one.y1 < 0.1 * h || (one.y0 > 0.88 * h && 'drawn' in one && page.lines.every(line => !isMostlyIn(line, one)))
  return [...borders, ...pieces].filter(one => !isNote(one) && !isOrnament(one))
}
