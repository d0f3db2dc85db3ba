import { ellipsize } from '../../../shared/basics/values'
import { columnName } from '../../../shared/sheets/formula'
import { cellsText } from '../../../shared/sheets/references'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import type { OfficePackage } from '../../shell/disk/office-package'
import { addPictures } from './arrange/add-pictures'
import { holds } from './arrange/areas'
import { arrange } from './arrange/arrange'
import { growFilter } from './arrange/arrange-page'
import { colorRules, dropColorRule } from './arrange/color-rules'
import { notesOn } from './arrange/conditions'
import { fillValues } from './arrange/fill-values'
import { fitRows, growRows, makeRoom, mergedAreas } from './cells/cell-room'
import { cellOf } from './cells/cell-values'
import { formulaOf } from './formulas/cell-formulas'
import type { Spot } from './formulas/dependents'
import { renameSheet } from './formulas/rename-sheet'
import { refuseLostSheets, renewResults } from './formulas/results'
import { withResults } from './formulas/row-results'
import { renewTitles } from './formulas/table-titles'
import { rewriteRows, textRows } from './rows/rewrite-rows'
import { tidyRows } from './rows/tidy-rows'
import { type Piece, writtenPiece } from './rows/written-piece'
import { isRule, type SheetRule, type SheetWishes, sizedRows, takeRules } from './rules'
import { type Cell, type Row, storedText } from './sheet-xml'
import { type Sheet, WorkbookFile } from './workbook-file'
import { addTables } from './write-workbook'

interface Table {
  name: string
  lines: string[]
}

interface KnownTable extends Table {
  /** The colour rules that stand above its lines, and their markup. */
  rules: ReadonlyMap<string, string>
}

/** The user's own Excel file, of which only what a new text says is changed. */
export class WorkbookText {
  /** The sheets that the new text has changed or added. */
  readonly changed: Sheet[] = []
  /** Lines of a comparison, each with how it is read now that its formulas are reckoned: one for every row that has it. */
  readonly renewed = new Map<string, string[]>()

  /** Once it is known, as the file has places for empty rows from then on. */
  private rows: (Row | undefined)[] | undefined

  private constructor(
    private readonly book: WorkbookFile,
    private readonly tables: KnownTable[],
    readonly text: string,
  ) {}

  /**
   * `text` is what the model has read of it. Where the piece that it changes has rules, those of the file stand there, too.
   * Null for what is no Excel file.
   */
  static async open(bytes: Buffer, text: string, piece = ''): Promise<WorkbookText | null> {
    const book = await WorkbookFile.open(bytes)
    if (!book) return null
    const rules = book.sheets.map(sheet => colorRules(sheet, book))
    let sheet = 0
    const withRules = (name: string) => [name, ...(rules[sheet++]?.keys() ?? [])].join('\n')
    const whole = piece.split('\n').some(isRule) ? text.replace(/^--- (?:工作表：)?.* ---$/gm, withRules) : text
    const tables = tablesOf(whole).map(({ name, lines }, i) => {
      const shown = [...(rules[i] ?? [])].filter(([line]) => lines.includes(line))
      return { name, rules: new Map(shown), lines: lines.slice(shown.length) }
    })
    return book.sheets.length === tables.length ? new WorkbookText(book, tables, whole) : null
  }

  get note(): string {
    return this.book.notes.join('')
  }

  /**
   * "Gas" → "Gas\\nWater" means a row below that of "Gas", whose other cells stay where they are. Where the cells before
   * "Gas" are empty, a new row begins in its column, too. Answers the whole text, unless the piece is not found just once.
   */
  wholeRows(wanted: string, put: string): [old: string, next: string] {
    const piece = this.pieceOf(wanted, put)
    if (!piece) return [wanted, put]
    const { before, old, next, after } = piece
    const empty = !old.includes('\n') && /(?<=^|\n)\t+$/.exec(before)?.[0]
    const rows = empty ? next.replace(/\n(?=[^\t\n])/g, `\n${empty}`) : next
    const rest = next.startsWith(`${old}\n`) ? after.slice(0, `${after}\n`.indexOf('\n')) : ''
    return [this.text, before + (rest ? old + rest + rows.slice(old.length) : rows) + after.slice(rest.length)]
  }

  /** The rows beside the lines of the text. Names of sheets, their rules and the lines between them are none. */
  rowsOfLines(): (Row | undefined)[] {
    this.rows ??= this.book.sheets.flatMap((sheet, i) => {
      const { lines = [], rules } = this.tables[i] ?? {}
      const above = ['', ...(rules?.keys() ?? [])].map(() => undefined) // its name and rules
      return [...above, ...textRows(sheet, lines).map(({ row }) => row), undefined]
    })
    return this.rows
  }

  private pieceOf(old: string, next: string): Piece | null {
    const [before = '', after, ...others] = this.text.split(old)
    if (after !== undefined) return others.length > 0 ? null : { before, old, next, after }
    const rows = this.rowsOfLines()
    const lines = this.text.split('\n').map((text, i) => ({
      cells: text.split('\t'),
      formulas: new Map(
        rows[i]?.cells.flatMap(cell => {
          const formula = formulaOf(cell)
          return formula ? [[cell.column, `=${formula.text}`]] : []
        }),
      ),
    }))
    return writtenPiece(lines, old, next)
  }

  async rewrite(text: string, pictures: WorkbookFile['pictures'] = []): Promise<OfficePackage> {
    const { book, tables } = this
    book.pictures = pictures
    const next = tablesOf(text)
    const isNew = ({ name }: Table) => next.length > tables.length && !tables.some(old => old.name === name)
    const kept = next.filter(table => !isNew(table))
    if (kept.length !== tables.length) throw new ToolInputError(translate('工作表不能这样删除，请用户在 Excel 里删'))
    const changed = new Set<Cell>()
    const unwritten = new Map<Cell, string>()
    const written = new Map<Row, string>()
    const arranged = new Map<Sheet, SheetWishes>()
    let isChanged = kept.length < next.length
    for (const [i, sheet] of [...book.sheets].entries()) {
      const [old, table] = [tables[i], kept[i]]
      if (!old || !table) continue
      const lines = table.lines.filter(line => !old.rules.has(line))
      const gone = [...old.rules].filter(([line]) => !table.lines.includes(line))
      if (table.name === old.name && lines.join('\n') === old.lines.join('\n') && gone.length === 0) continue
      const before = new Map(sheet.xml.rows.flatMap(({ cells }) => cells.map(cell => [cell, cell.inner])))
      for (const [, markup] of gone) dropColorRule(sheet, markup)
      const { rows, wishes } = takeRules(lines, new Set(old.lines))
      let cells: ReadonlySet<Cell> | null = null
      if (rows.join('\n') !== old.lines.join('\n')) {
        cells = await rewriteRows(book, sheet, old.lines, rows, unwritten, written)
        for (const cell of cells ?? []) changed.add(cell)
        if (cells) {
          isChanged = true
          growFilter(sheet, cells, book)
          await renewPivots(book)
        }
      }
      for (const cell of fillValues(sheet, wishes, book)) changed.add(cell)
      for (const cell of await tidyRows(book, sheet, wishes)) changed.add(cell)
      await arrange(sheet, wishes, book)
      refuseHidden(sheet, new Set([...(cells ?? [])].filter(cell => cell.inner && cell.inner !== before.get(cell))))
      const resized = wishes.rules.filter(
        ({ look, condition, height }) => height === 'auto' || (!condition && (look.size || look.wrap !== undefined)),
      )
      fitRows(sheet, book, areasOf(resized))
      growRows(sheet, book, before, sizedRows(wishes))
      await addPictures(sheet, book, sizedRows(wishes))
      arranged.set(sheet, wishes)
      this.changed.push(sheet)
      if (table.name !== old.name) await renameSheet(book, sheet, table.name)
      if (rows.length < lines.length || table.name !== old.name || gone.length > 0) isChanged = true
    }
    if (!isChanged) {
      throw new ToolInputError(
        unwritten.size > 0
          ? translate('这些格子里是公式，会自己算出来。要换公式，请写 =…')
          : translate('表格里已经是这些内容，没有什么要改'),
      )
    }
    await renewTitles(book, changed)
    const reckoner = renewResults(book, spotsOf(changed, book))
    for (const [row, line] of written) {
      const same = this.renewed.get(line) ?? []
      this.renewed.set(line, same)
      same.push(withResults(line.slice(1), row, book))
    }
    if (unwritten.size > 0) book.notes.push(...noteOnFormulas(unwritten, book))
    for (const sheet of book.sheets) {
      for (const cell of sheet.xml.rows.flatMap(({ cells }) => cells))
        if (changed.has(cell)) makeRoom(sheet, cell, book)
    }
    for (const [sheet, wishes] of arranged) book.notes.push(...notesOn(wishes, sheet, reckoner))
    const old = [...book.sheets]
    const added = next.filter(isNew).map(({ name, lines }) => `--- ${name} ---\n${lines.join('\n')}`)
    const fresh = added.length > 0 ? await addTables(added.join('\n'), book) : []
    this.changed.push(...fresh)
    book.sortSheets(next.flatMap(table => (isNew(table) ? fresh : old).shift() ?? []))
    refuseLostSheets(book, changed)
    return book.finish()
  }
}

/** Of merged cells, only the first is seen. */
function refuseHidden({ xml }: Sheet, written: ReadonlySet<Cell>): void {
  const merged = written.size > 0 ? mergedAreas(xml) : []
  for (const { number, cells } of merged.length > 0 ? xml.rows : []) {
    for (const cell of cells) {
      const place = { column: cell.column, row: number - 1 }
      const around = written.has(cell) && merged.find(area => holds(area, place))
      if (!around || (around.left === place.column && around.top === place.row)) continue
      const [name, area] = [`${columnName(place.column)}${number}`, cellsText(around)]
      throw new ToolInputError(translate('{0} 在合并的 {1} 里，写了也看不见。先拆开：{1} {merge: none}', name, area))
    }
  }
}

const areasOf = (rules: readonly SheetRule[]) => rules.flatMap(({ areas }) => areas)

/** The lines of each sheet, as `read_file` shows them. */
function tablesOf(text: string): Table[] {
  const [, ...parts] = text.split(/^--- (?:工作表：)?(.*) ---\n/m)
  return parts.flatMap((lines, i) => {
    if (i % 2 === 0) return []
    return { name: parts[i - 1] ?? '', lines: (i < parts.length - 1 ? lines.replace(/\n\n$/, '') : lines).split('\n') }
  })
}

/** Pivot tables show a copy of their data, which Excel takes anew when it opens the file. */
async function renewPivots({ file, notes }: WorkbookFile): Promise<void> {
  for (const part of file.names.filter(name => /\/pivotCacheDefinition\d*\.xml$/i.test(name))) {
    const xml = await file.text(part)
    if (!/<(?:\w+:)?worksheetSource\s/.test(xml) || /<[^<>]*\srefreshOnLoad="(?:1|true)"/.test(xml)) continue
    const plain = xml.replace(/\srefreshOnLoad="\w*"/, '')
    file.putXml(part, plain.replace(/<(?:\w+:)?pivotCacheDefinition(?=\s)/, '$& refreshOnLoad="1"'))
    if (!notes.includes(noteOnPivots)) notes.push(noteOnPivots)
  }
}

const noteOnPivots = ' Its pivot tables take in changes of their data when Excel opens the file.'

/** Values that were written for formulas: one that its formula comes to needs no word, any other would be lost without. */
function noteOnFormulas(unwritten: ReadonlyMap<Cell, string>, { sheets, strings }: WorkbookFile): string[] {
  const lost = sheets.flatMap(({ xml }) =>
    xml.rows.flatMap(({ number, cells }) =>
      cells.flatMap(cell => {
        const [text, result] = [unwritten.get(cell), storedText(cell, strings)]
        if (text === undefined || !result) return []
        const { value } = cellOf(text)
        const isResult = value === result || Math.abs(Number(value) - Number(result)) <= Math.abs(Number(result)) / 100
        return isResult ? [] : `${columnName(cell.column)}${number} (${ellipsize(text, 50)})`
      }),
    ),
  )
  const more = lost.length > 5 ? ` and ${lost.length - 5} more` : ''
  return lost.length > 0
    ? [
        ` Not written, since these cells keep their formulas: ${lost.slice(0, 5).join(', ')}${more}. =… replaces a formula.`,
      ]
    : []
}

function spotsOf(cells: ReadonlySet<Cell>, { sheets }: WorkbookFile): Spot[] {
  return sheets.flatMap(({ name, xml }) =>
    xml.rows.flatMap(row =>
      row.cells.flatMap(cell =>
        cells.has(cell.filledBy ?? cell) ? { sheet: name, column: cell.column, row: row.number - 1 } : [],
      ),
    ),
  )
}
