/*
 * Turns the edited text of a sheet, one line per row with tabs between cells, into changes of its
 * cells. rewriteRows pairs the old lines with rows through textRows, then has a RowWriter move
 * columns, remove rows, sort the kept ones and at last walk the new lines, rewriting kept rows and
 * adding runs of new ones. Each step builds on the row numbers and column layout that the one
 * before has left. The writer gathers touched cells in one set for the answer, and mends formulas
 * that reckon from row to row where rows come or go.
 */
import { ellipsize } from '../../../../shared/basics/values'
import { type Area, columnName } from '../../../../shared/sheets/formula'
import { changeReferences, copiedFormula, rangesIn } from '../../../../shared/sheets/references'
import { isTextNumber, linesBetween, looksLikeDate, withoutTextMark } from '../../../../shared/sheets/sheet-text'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { lettersIn, setWidth, widest, widthOf } from '../cells/cell-room'
import { addCell, farthest, joinDates, ownFormat } from '../cells/new-cell'
import { keepRuns, runsOf } from '../cells/rich-text'
import { writeCell } from '../cells/written-cell'
import { formulaOf, formulaXml, rewordFormula } from '../formulas/cell-formulas'
import { type Cell, isNumberCell, isTextCell, type Row, setStyle, setType, storedText, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { columnPlan, inColumns } from './column-plan'
import { isNumber, sumsUp } from './lists'
import { moveCells } from './move-cells'
import { originsOf } from './row-plan'
import { sortRows } from './sort-rows'

/**
 * Has a sheet say what its new lines do. Answers the cells that others may hang on; null where nothing has changed.
 * `unwritten` gets what was meant for cells that keep their formulas, and `lines` those beside the rows,
 * with the sign that they have in a comparison.
 */
export async function rewriteRows(
  book: WorkbookFile,
  sheet: Sheet,
  old: readonly string[],
  next: readonly string[],
  unwritten: Map<Cell, string>,
  lines: Map<Row, string>,
): Promise<Set<Cell> | null> {
  let known = textRows(sheet, old)
  let texts = [...next]
  // Blank lines at the end count as new rows only as far as the sheet had lines before.
  while (texts.length > known.length && !texts.at(-1)?.trim()) texts.pop()
  while (texts.at(-1) === '' && known.at(-1)?.text) texts.pop() // a last line that went without its line break
  const writer = new RowWriter(book, sheet, unwritten, lines)
  const plan = columnPlan(
    known.map(({ text }) => text),
    texts,
    (line, column) => known[line]?.row.cells.some(cell => cell.column === column && cell.inner.includes('<f')) === true,
  )
  // With columns [0, 2] the last one was 2, which is not below the count of 2, so an old one is
  // missing. The broken formulas are noted before anything moves, so that those broken earlier are
  // not blamed on this change.
  const isLess = plan && (plan.columns.at(-1) ?? 0) >= plan.columns.length
  const broken = isLess && brokenFormulas(book)
  if (plan) {
    const { columns, written } = plan
    const others = texts.filter((_, i) => !written.has(i))
    refuseLost(others, columns)
    await writer.moveColumns(
      columns,
      texts.filter((_, i) => written.has(i)),
    )
    // From here on both sides have the same columns. Lines already written in the new layout stay
    // as they are, and the rest are brought into it, so that lines can be compared cell by cell.
    known = known.map(({ row, text }) => ({ row, text: inColumns(text, columns) }))
    texts = texts.map((text, i) => (written.has(i) ? text : inColumns(text, columns)))
  }
  const origins = originsOf(
    known.map(({ text }) => text),
    texts,
  )
  // Lines that no new line comes from lose their rows first. The rest can then be sorted among the
  // places that remain.
  await writer.remove(known.filter((_, i) => !origins.includes(i)).map(({ row }) => row))
  const kept = await writer.sort(origins.flatMap(origin => known[origin]?.row ?? []))
  let place = 0
  // With origins [0, -1, -1, 1], the first kept row is changed, the two new lines are added
  // together between the kept rows 0 and 1, and then the second kept row is changed. Adding a run
  // at once lets add see its sums and blank lines.
  for (let i = 0; i < texts.length; ) {
    const origin = origins[i] ?? -1
    if (origin >= 0) {
      const row = kept[place++]
      if (row) writer.change(row, cellsOf(known[origin]?.text), cellsOf(texts[i]))
      i++
      continue
    }
    const end = origins.findIndex((one, at) => at > i && one >= 0)
    const added = texts.slice(i, end < 0 ? undefined : end)
    await writer.add(added.map(cellsOf), kept[place - 1], kept[place])
    i += added.length
  }
  // Cells are compared as objects, so a formula that was broken before is left out even if its
  // address has changed since.
  const lost = broken ? [...brokenFormulas(book)].flatMap(([cell, place]) => (broken.has(cell) ? [] : place)) : []
  if (lost.length > 0) {
    const cells = lost.slice(0, 5).join(translate('、'))
    throw new ToolInputError(translate('这一列不能去掉，还有公式要用它：{0}。请先改公式', cells))
  }
  // Rows can go without a formula being touched, so fewer lines count as a change even when the
  // set is empty.
  return writer.changed.size > 0 || texts.length < known.length ? writer.changed : null
}

const cellsOf = (text = '') => text.split('\t')
const isBlank = (row: readonly string[]) => row.every(text => !text.trim())
/**
 * True only for a range within one row that names no sheet. The area counts from 0 and the row
 * from 1: B5 has bottom 4 and belongs to row 5.
 */
const isIn = ({ sheet, top, bottom }: Area, row: Row | undefined) =>
  !sheet && top === bottom && bottom + 1 === row?.number
/**
 * Lets spaces, plus and minus through but no point or comma: 555-0100 passes, 1.5 does not.
 */
const isDigits = (text: string) => /^[\d\s+-]+$/.test(text)

/** A column goes only with all that it holds. `lines`: those that nobody has written without it. */
function refuseLost(lines: readonly string[], columns: readonly number[]): void {
  // With columns [0, 2], old column 1 is looked at, and the first line that still has something in
  // it stops the change.
  for (let column = 0; column < (columns.at(-1) ?? 0); column++) {
    const left = columns.includes(column) ? undefined : lines.find(line => line.split('\t')[column]?.trim())
    if (left === undefined) continue
    const text = ellipsize(left.split('\t')[column] ?? '', 50)
    throw new ToolInputError(
      translate('{0} 列还有别的内容（{1}），不能去掉。只清空格子时，请保留制表符', columnName(column), text),
    )
  }
}

/** The formulas that speak of cells that are gone, each with its place. */
function brokenFormulas({ sheets }: WorkbookFile): Map<Cell, string> {
  // The cell itself is the key, which lets rewriteRows compare the state before and after. The
  // place, such as Sheet1!C7, is for the message.
  const places = sheets.flatMap(({ name, xml }) =>
    xml.rows.flatMap(({ number, cells }) =>
      cells
        .filter(cell => formulaOf(cell)?.text.includes('#REF!'))
        .map(cell => [cell, `${name}!${columnName(cell.column)}${number}`] as const),
    ),
  )
  return new Map(places)
}

/** The rows of the sheet beside the lines that the model has read of them. */
export function textRows({ xml }: Sheet, old: readonly string[]): { row: Row; text: string }[] {
  const known: { row: Row; text: string }[] = []
  let above = 0
  // Goes over a copy, because rowAt is asked for rows of the gaps meanwhile. The sort after the
  // loop puts the list back in order.
  for (const row of [...xml.rows]) {
    // Rows that the sheet does not store still had lines in the text, so they are fetched here.
    // Otherwise the lines after a gap would be paired with the wrong rows.
    const empty = linesBetween(above, row.number).map((text, i) => ({ row: xml.rowAt(above + i + 1), text }))
    if (known.length + empty.length >= old.length) break
    known.push(...empty, { row, text: old[known.length + empty.length] ?? '' })
    above = row.number
  }
  xml.rows.sort((a, b) => a.number - b.number)
  // Lines and rows that do not pair up one to one would send texts to wrong cells, so this stops.
  // Old text without content is let through.
  if (known.length !== old.length && old.join('')) {
    throw new ToolInputError(translate('这个表格不能这样改，请用户在 Excel 里改'))
  }
  return known
}

export class RowWriter {
  readonly changed = new Set<Cell>()
  /** Those of new columns. */
  private readonly fresh = new Set<Cell>()

  constructor(
    private readonly book: WorkbookFile,
    private readonly sheet: Sheet,
    private readonly unwritten = new Map<Cell, string>(),
    private readonly lines = new Map<Row, string>(),
  ) {}

  /** `columns`: for each, which of the old ones it was; -1 for a new one, with the room that `texts` need in it. */
  async moveColumns(columns: readonly number[], texts: readonly string[]): Promise<void> {
    const { book, sheet } = this
    // Columns [0, -1, 1] give one move, at 1 with count 1. Columns [0, 2] give at 1 with count -1.
    // New columns at the very end need no move, as nothing stands to their right.
    const moves: { at: number; count: number }[] = []
    let [at, added] = [0, 0]
    for (const from of columns) {
      if (from >= 0 && (added > 0 || from > at)) moves.push({ at, count: added || at - from })
      ;[at, added] = from < 0 ? [at, added + 1] : [from + 1, 0]
    }
    // From the last one on, the others are still where they were.
    for (const move of moves.reverse())
      this.take(await moveCells(book, sheet, { sheet: sheet.name, ...move, isColumn: true }))
    for (const [column, from] of columns.entries()) {
      if (from >= 0) continue
      // A new column looks like its left neighbour, which may itself be new and already filled.
      // The first one takes after the nearest old column to its right.
      const beside = column > 0 ? column - 1 : columns.findIndex(from => from >= 0)
      for (const row of sheet.xml.rows) {
        const like = row.cells.find(cell => cell.column === beside)
        if (!like) continue
        const cell: Cell = { column, attributes: '', inner: '' }
        setStyle(cell, styleOf(like))
        row.cells.push(cell)
        // Lets change give the cell a format of its own once a text is written, in place of the
        // borrowed one.
        this.fresh.add(cell)
        this.changed.add(cell)
      }
      const letters = texts
        .map(text => cellsOf(text)[column] ?? '')
        .map(text => (text.startsWith('=') ? 0 : lettersIn(text)))
      // Two more than the longest text, up to the widest allowed, and no narrower than the
      // neighbour. Formulas count as 0, since their text says nothing of the result's length.
      const room = Math.min(widest, Math.max(0, ...letters) + 2)
      setWidth(sheet.xml, column, Math.max(widthOf(sheet.xml, beside).width, room))
    }
  }

  async remove(rows: readonly Row[]): Promise<void> {
    // From the bottom up, so that removing one block leaves the numbers of the rows still to go as
    // they are.
    const left = [...rows].sort((a, b) => b.number - a.number)
    for (let last = left.shift(); last; last = left.shift()) {
      let first = last
      // Joins neighbours into one block: of rows 3, 5 and 6, first 5 and 6 go together, then 3.
      while (left[0]?.number === first.number - 1) first = left.shift() ?? first
      const count = last.number - first.number + 1
      const below = this.sheet.xml.findRow(last.number + 1)
      const above = this.sheet.xml.findRow(first.number - 1)
      // All of this happens before moveCells, while the formulas still speak of the rows that go.
      // Afterwards those references would have no cell left.
      const runsOn = this.columnsAlike(below, this.sheet.xml.findRow(last.number + 2))
      // When rows 5 and 6 go, a balance D7 of D6+C7 becomes D4+C7. If row 5 began the balance with
      // =C5 and goes alone, row 6 takes over that opening formula as =C6. The last test does the
      // same for columns that reckon upwards.
      for (const { column } of first.cells) {
        if (this.needs(first, column, above)) this.reckonFrom(below, column, last, above)
        else if (below && runsOn.includes(column) && this.needs(below, column, last))
          this.copyFormulas([column], first, first, [below])
        if (this.needs(last, column, below)) this.reckonFrom(above, column, first, below)
      }
      const move = { sheet: this.sheet.name, at: first.number - 1, count: -count }
      this.take(await moveCells(this.book, this.sheet, move))
    }
  }

  /** Answers the rows as they stand then. The columns in `beside` stay as they are. */
  async sort(order: readonly Row[], beside: ReadonlySet<number> = new Set()): Promise<Row[]> {
    const inPlace = [...order].sort((a, b) => a.number - b.number)
    // Only the stretch between the first and the last row out of place is sorted. For the order 2,
    // 4, 3, 5 start is 1 and end is 3, so just rows 4 and 3 are handed on.
    const start = order.findIndex((row, i) => row !== inPlace[i])
    if (start < 0) return inPlace
    const end = order.length - [...order].reverse().findIndex((row, i) => row !== inPlace[order.length - 1 - i])
    const numbers = inPlace.map(({ number }) => number)
    await sortRows(this.book, this.sheet, order.slice(start, end), beside)
    // The rows are fetched anew by the numbers noted before sorting, so the answer runs from top
    // to bottom.
    const sorted = numbers.map(number => this.sheet.xml.rowAt(number))
    for (const { cells } of sorted.slice(start, end)) for (const cell of cells) this.changed.add(cell)
    return sorted
  }

  async add(rows: readonly string[][], above: Row | undefined, below: Row | undefined): Promise<void> {
    // The place counts from 0, so the number of the row above is already that of the first new
    // one.
    const at = above?.number ?? (below ? below.number - 1 : 0)
    // With nothing below, lines may go into rows that are empty or hold just formulas prepared
    // there. Those rows are then filled and not pushed down.
    const isFree =
      !below &&
      rows.every((_, i) =>
        (this.sheet.xml.findRow(at + i + 1)?.cells ?? []).every(({ inner }) => !inner || inner.includes('<f')),
      )
    // Formulas go on where the rows on both sides reckon alike. If they do not, the two rows above
    // decide.
    const runsOn = this.columnsAlike(above, below)
    const twoAbove = above && this.sheet.xml.findRow(above.number - 1)
    const alike = runsOn.length > 0 ? runsOn : this.columnsAlike(twoAbove, above)
    // Right below the titles, only the rows further down tell. There, one cell is a remark.
    const isLikeBelow = alike.length === 0 && this.likeness(below, rows[0]) > 1
    const source = isLikeBelow ? below : above
    const reckoning = isLikeBelow ? this.columnsAlike(below, below && this.sheet.xml.findRow(below.number + 1)) : alike
    // A copy from before the move, since moveCells may reword the formulas of the source.
    // copyFormulas needs both states.
    const before = source && { ...source, cells: source.cells.map(cell => ({ ...cell })) }
    // Of five lines where the last is a sum and the fourth is blank, three go on with the list
    // above and two are put in apart. If the first line is a sum, the first move has nothing to do
    // and is skipped.
    const sums = rows.findIndex((row, i) => sumsUp(row, at + i))
    /** So many are more of what stands above. */
    const more = sums < 0 ? rows.length : rows.findLastIndex((row, i) => i < sums && !isBlank(row)) + 1
    for (const move of [
      { at, count: more },
      { at: at + more, count: rows.length - more, isApart: true },
    ]) {
      if (move.count === 0) continue
      this.take(await moveCells(this.book, this.sheet, { sheet: this.sheet.name, ...move, ...(isFree && { isFree }) }))
    }
    // Below the titles, the new lines should look like the data and not like the titles, so the
    // row below is the model.
    const isFirst = above === this.sheet.xml.rows.find(({ cells }) => cells.length > 1)
    const like = below && (isFirst || this.likeness(below, rows[0]) > this.likeness(above, rows[0])) ? below : above
    const next = rows.findIndex((row, i) => i > 0 && !isBlank(row) && isBlank(rows[i - 1] ?? []))
    /** Behind an empty row something else begins, which looks like nothing above. */
    const own = next < 0 ? rows.length : rows.findLastIndex((row, i) => i < next && !isBlank(row)) + 1
    const made = rows.map((texts, i) => {
      const row = this.sheet.xml.rowAt(at + i + 1)
      if (i >= own) {
        this.change(row, [], texts)
        return row
      }
      // New lines should be visible and belong to no folded group, even if the row they take after
      // is hidden.
      if (!row.attributes)
        row.attributes = (like?.attributes ?? '').replace(/\s(?:hidden|collapsed|outlineLevel)="[^"]*"/g, '')
      // Only the look is taken over. The type in the copied attributes told of the other cell's
      // content, so it is cleared before a text is written.
      for (const { column, attributes } of like?.cells ?? []) {
        if (row.cells.some(cell => cell.column === column)) continue
        const cell: Cell = { column, attributes, inner: '' }
        setType(cell, undefined)
        row.cells.push(cell)
      }
      this.change(row, [], texts)
      return row
    })
    if (!source || !before) return
    const fresh = rows.slice(0, more)
    // Formulas fill a column where the new lines leave it empty or give plain numbers, which then
    // give way. One word in it keeps the formulas out of that column.
    const isOpen = (column: number) => fresh.every(texts => !texts[column] || isNumber(texts[column] ?? ''))
    const columns = reckoning.filter(isOpen)
    this.copyFormulas(columns, before, source, made.slice(0, more))
    const [first, last] = [made[0], made[more - 1]]
    for (const column of columns) {
      // With one row put in below row 5, the new D6 reads D5+C6. The old row 6, now 7, still
      // speaks of D5 and has to go on from D6. The next line does this for columns that reckon
      // upwards.
      if (this.needs(first, column, above)) this.reckonFrom(below, column, above, last)
      if (this.needs(last, column, below)) this.reckonFrom(above, column, below, first)
    }
  }

  /** A formula only makes place for another one. */
  change(row: Row, before: readonly string[], after: readonly string[]): void {
    const line = after.join('\t')
    this.lines.set(row, `${line === before.join('\t') ? ' ' : '+'}${line}`)
    // Runs to the longer of the two, so cells that the new line no longer has count as empty and
    // are cleared.
    for (let column = 0; column < Math.max(before.length, after.length); column++) {
      const [old, text] = [before[column], after[column]].map(cell => (cell ?? '').replace(/^~~([\s\S]*)~~$/, '$1'))
      if (text === undefined || text === old) continue
      const cell = row.cells.find(cell => cell.column === column) ?? addCell(column, row, this.sheet, this.book)
      // A value does not replace a formula. It is noted in unwritten if it says something, and the
      // cell stays as it was.
      if (cell.inner.includes('<f') && !text.startsWith('=')) {
        if (text.trim()) this.unwritten.set(cell, text)
        continue
      }
      // Read before writeCell replaces the content, so that keepRuns can work with them
      // afterwards.
      const runs = runsOf(cell, this.book.richTexts)
      if (this.fresh.has(cell)) ownFormat(cell, text, this.book)
      // Taking the text mark off a value asks for a number, so the neighbours are not consulted
      // then.
      const isFreed = text !== old && text === withoutTextMark(old ?? '')
      const isDate = joinDates(cell, row, text, this.sheet, this.book)
      const isName = !isFreed && !isDate && isDigits(text) && this.holdsNames(cell, row)
      // A cell formatted as text would go on as text, so the format is lifted once the value is no
      // longer meant to be one.
      if (isTextNumber(old ?? '') && !isTextNumber(text) && !isName && this.book.styles.formatOf(styleOf(cell)) === '@')
        setStyle(cell, this.book.styles.with(styleOf(cell), { format: 'General' }))
      writeCell(cell, row, text, this.sheet, this.book, isName)
      keepRuns(cell, runs)
      this.changed.add(cell)
    }
  }

  /**
   * Whether digits are a text here, as in telephones. The cells above and below tell, then what they were, and then the
   * nearest of the column. A title only goes on as it was.
   */
  private holdsNames(cell: Cell, row: Row): boolean {
    const cellAt = (number: number) =>
      this.sheet.xml.findRow(number)?.cells.find(({ column }) => column === cell.column)
    const isTitle = (number: number) => !cellAt(number - 1)?.inner
    const first = isTitle(row.number) ? 0 : 1
    for (let i = 0; i < farthest; i++) {
      // Usually the order is 1, 0, 2, 3: the neighbours, the cell itself, then further off. For a
      // title it is 0, 1, 2, so that what it was comes first.
      const far = i < 2 ? Math.abs(first - i) : i
      for (const number of [row.number + far, row.number - far]) {
        const near = cellAt(number)
        if (!near?.inner || near.inner.includes('<f')) continue
        // The first number met settles it. Texts of digits speak for names, but a title does so
        // only for itself, since a heading such as 2024 says nothing of the cells under it.
        if (isNumberCell(near)) return false
        const tells = near === cell || !isTitle(number)
        if (tells && isTextCell(near) && isDigits(storedText(near, this.book.strings))) return true
      }
    }
    return false
  }

  private take(cells: Iterable<Cell>): void {
    for (const cell of cells) this.changed.add(cell)
  }

  /** Whether its cells hold what such texts are: numbers or words. */
  private likeness(row: Row | undefined, texts: readonly string[] = []): number {
    // A row with "Ann" and 7 scores 2 against the texts "Bob" and "9". The titles "Name" and
    // "Count" score 0, one match and one miss. Empty cells and texts do not count.
    return (row?.cells ?? []).reduce((sum, cell) => {
      const text = texts[cell.column]
      if (!cell.inner || !text) return sum
      return sum + (isTextCell(cell) === !(isNumber(text) || looksLikeDate(text) || text.startsWith('=')) ? 1 : -1)
    }, 0)
  }

  /** Whether the formula of a row speaks of a cell in another row. */
  private needs(row: Row | undefined, column: number, other: Row | undefined): boolean {
    const cell = row?.cells.find(cell => cell.column === column)
    const areas = rangesIn((cell && formulaOf(cell)?.text) ?? '')
    return areas.some(area => isIn(area, other))
  }

  /** A running balance goes on, and so does what stands below it: what was taken from one row is now taken from another. */
  private reckonFrom(row: Row | undefined, column: number, old: Row | undefined, next: Row | undefined): void {
    const cell = row?.cells.find(cell => cell.column === column)
    const formula = cell && formulaOf(cell)
    if (!formula || !next) return
    const [top, bottom] = [next.number - 1, next.number - 1]
    // With row 6 as old and row 4 as next, D6+C7 becomes D4+C7. What "$" holds to its row stays,
    // and so do ranges over several rows.
    const text = changeReferences(formula.text, (area, cells) =>
      isIn(area, old) && !/\$\d/.test(cells) ? { ...area, top, bottom } : area,
    )
    if (text === formula.text) return
    rewordFormula(cell, { ...formula, text })
    this.changed.add(cell)
  }

  /** Where both rows reckon in the same way. */
  private columnsAlike(one: Row | undefined, other: Row | undefined): number[] {
    if (!one || !other || ![one, other].every(({ cells }) => cells.some(({ inner }) => inner.includes('<f')))) return []
    return one.cells.flatMap(cell => {
      const text = formulaOf(cell)?.text
      const beside = other.cells.find(({ column }) => column === cell.column)
      // D4+C5 in row 5, copied one row down, reads D5+C6. If row 6 says just that, the column
      // reckons alike.
      const isSame = text && beside && copiedFormula(text, 0, other.number - one.number) === formulaOf(beside)?.text
      return isSame ? [cell.column] : []
    })
  }

  /**
   * Each of the rows reckons with its own cells, as the source did `before` rows came in between. What "$" holds fast is
   * where it went since.
   */
  private copyFormulas(columns: readonly number[], before: Row, source: Row, to: readonly Row[]): void {
    for (const column of columns) {
      const [old, now] = [before, source].map(({ cells }) => cells.find(cell => cell.column === column))
      const formula = now && formulaOf(now)
      if (!old || !formula) continue
      // Both states of the formula have the same ranges in the same order, so taking them off one
      // by one pairs them. Each range must take one off, even if it is not used.
      const areas = rangesIn(formulaOf(old)?.text ?? '')
      // Say B5*F$20 stands in row 5 and two rows put in below it have made that F$22. Ranges
      // without "$" come from the old state, the others from the new one, and the copy for row 6
      // reads B6*F$22.
      const text = changeReferences(formula.text, (area, cells) => {
        const own = areas.shift()
        return own && !/\$\d/.test(cells) ? own : area
      })
      for (const row of to) {
        const cell = row.cells.find(cell => cell.column === column) ?? { ...old, inner: '' }
        if (!row.cells.includes(cell)) row.cells.push(cell)
        setType(cell, undefined)
        // An array formula is given to each row as a block of its one cell, so that the copies do
        // not overlap.
        const array = formula.array && { array: `${columnName(column)}${row.number}` }
        cell.inner = formulaXml({ text: copiedFormula(text, 0, row.number - before.number), ...array })
        this.changed.add(cell)
      }
    }
  }
}
