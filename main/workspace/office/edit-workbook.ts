/*
 * Carries an edited text view of an Excel file back into its cells, and keeps the XML around the
 * rows as it was. Opening pairs each worksheet with its table in the text; rewriting compares old
 * and new lines, and refuses what can't be laid onto cells. The rows of a changed sheet are
 * parsed, changed, reckoned again and stored, and then the other sheets that name it get new
 * results. The sheets share that stored XML, so each step starts from what the one before it left.
 * Cells are found by column and row, both from 0, as in "3 4" for D5.
 */
import { escapeXml } from '../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../shared/office/xml'
import { translate } from '../../../shared/texts/translate'
import { OfficePackage } from '../../shell/disk/office-package'
import { ToolInputError } from '../tool-failure'
import { type NumberAt, reckonedCells } from './formula'
import { cellOf, columnName } from './write-workbook'

interface Cell {
  /** From 0. */
  column: number
  /**
   * The raw text of the opening tag, still encoded, so that what this code doesn't look at is
   * written back unchanged.
   */
  attributes: string
  inner: string
}

interface Row {
  /** From 1. */
  number: number
  attributes: string
  cells: Cell[]
  /** How many lines of the text it has: a cell may have several. */
  lines: number
}

/**
 * The xml moves on with each change that is stored, while lines stay as they were at opening: they
 * are the old side of the comparison.
 */
interface Sheet {
  name: string
  part: string
  xml: string
  lines: string[]
}

/** The user's own Excel file, of which only cells are changed. */
export class WorkbookText {
  private constructor(
    private readonly file: OfficePackage,
    private readonly workbook: string,
    private readonly sheets: Sheet[],
    private readonly strings: string[],
    readonly text: string,
  ) {}

  /** `text` is what the model has read of it. Null for what is no Excel file. */
  static async open(bytes: Buffer, text: string): Promise<WorkbookText | null> {
    // A package that can't be opened ends as null, like one without a main part, and not as an
    // error.
    const file = await OfficePackage.open(bytes).catch(() => null)
    const workbook = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
    if (!file || !workbook) return null
    const links = await file.linksOf(workbook)
    const tabs = [...(await file.text(workbook)).matchAll(/<sheet\s([^<>]*)>/g)].flatMap(([, attributes = '']) => {
      // Tabs that lead to something other than a worksheet are dropped, as no table is paired with
      // them.
      const link = links.find(({ id }) => id === attributeOf(attributes, 'r:id'))
      return link?.kind === 'worksheet' ? [{ name: attributeOf(attributes, 'name') ?? '', part: link.part }] : []
    })
    const tables = tablesOf(text)
    // Tabs and tables are paired by their order, not by name. With another count there is no
    // telling which belongs to which.
    if (tabs.length !== tables.length) return null
    const sheets = await Promise.all(
      tabs.map(async (tab, i) => ({ ...tab, xml: await file.text(tab.part), lines: tables[i] ?? [] })),
    )
    const shared = links.find(({ kind }) => kind === 'sharedStrings')
    return new WorkbookText(file, workbook, sheets, shared ? stringsIn(await file.text(shared.part)) : [], text)
  }

  /**
   * Sheets whose lines are the same are not parsed at all. A text with more or fewer sheet heads
   * is refused before anything is changed.
   */
  async rewrite(text: string): Promise<OfficePackage> {
    const next = tablesOf(text)
    if (next.length !== this.sheets.length) throw new ToolInputError(onlyCells())
    this.sheets.forEach((sheet, i) => {
      const lines = next[i] ?? []
      if (lines.join('\n') !== sheet.lines.join('\n')) this.rewriteSheet(sheet, lines)
    })
    // What we can't reckon, Excel does when it opens the file.
    const xml = await this.file.text(this.workbook)
    // The old attribute has to go first: the same attribute twice on one element would make the
    // XML invalid.
    const plain = xml.replace(/\sfullCalcOnLoad="\w+"/, '')
    // Without a calcPr one is put in behind the defined names, or else behind the sheets, since
    // the schema wants it after both.
    const withCalc = plain.includes('<calcPr')
      ? plain
      : plain.replace(plain.includes('</definedNames>') ? '</definedNames>' : '</sheets>', '$&<calcPr/>')
    this.file.putXml(this.workbook, withCalc.replace('<calcPr', '<calcPr fullCalcOnLoad="1"'))
    return this.file
  }

  private rewriteSheet(sheet: Sheet, given: string[]): void {
    const { lines: old } = sheet
    // Lines that are gone count as empty ones. If 3 lines became 2, the third row is compared with
    // an empty line and its cells are emptied.
    const next = [...given, ...Array(Math.max(0, old.length - given.length)).fill('')]
    const [start = '', data = '', end = ''] = partsOf(sheet)
    const rows = rowsIn(data, this.strings)
    // Rows keep their places when the old lines still end in the same line at the same place. From
    // a, b to a, b, c nothing moves; from a, b to a, x, b the second line is now x, so b has
    // moved.
    const isMoved = given.length < old.length || (given.length > old.length && given[old.length - 1] !== old.at(-1))
    // What follows takes other places, and every formula that speaks of it would have to know.
    if (!start || (isMoved && data.includes('<f'))) throw new ToolInputError(onlyCells())
    const names = namesIn(rows, this.strings)
    let at = 0
    const changes = new Set<string>()
    let last: Row | undefined
    for (const row of rows) {
      // Rows past the end of the text are left as they are.
      if (at >= old.length) break
      // A row is put together from its lines before it is cut at the tabs, because a cell may hold
      // line breaks: "Two", then "lines", a tab and "1" are two cells, not three.
      const [before, after] = [old, next].map(lines =>
        lines
          .slice(at, at + row.lines)
          .join('\n')
          .split('\t'),
      )
      for (const place of changeRow(row, before ?? [], after ?? [], names)) changes.add(place)
      at += row.lines
      last = row
    }
    // The rows have to use up the old lines exactly, or text and XML don't fit together. Nothing
    // has been stored at this point, so the sheet's XML is still the old one.
    if (at !== old.length) throw new ToolInputError(onlyCells())
    for (const line of next.slice(old.length)) {
      const number: number = (last?.number ?? 0) + 1
      // The file may already have a row of that number past the text's end. It is used then, so
      // that no number comes twice.
      const row = rows.find(row => row.number === number) ?? {
        number,
        attributes: `r="${number}"`,
        cells: [],
        lines: 1,
      }
      if (!rows.includes(row)) rows.push(row)
      for (const place of changeRow(row, [], line.split('\t'), names, last)) changes.add(place)
      last = row
    }
    if (changes.size === 0) throw new ToolInputError(translate('这些格子里是公式，会自己算出来。要换公式，请写 =…'))
    // This writes results into the cells, so it has to come before the rows are turned into XML.
    // The other sheets then draw on the same new numbers.
    const numberAt = reckon(rows, changes)
    this.put(sheet, start + rows.map(rowXml).join('') + end)
    for (const other of this.sheets) if (other !== sheet) this.renew(other, sheet.name, numberAt)
  }

  /** What a sheet reckons with the cells of the changed one has new results, too. */
  private renew(sheet: Sheet, changed: string, numberAt: NumberAt): void {
    const [start = '', data = '', end = ''] = partsOf(sheet)
    // A quoted sheet name ends in an apostrophe before the exclamation mark, hence two ways to
    // look for it. A longer name with the same end is caught as well; the exact comparison follows
    // below.
    const isMeant = ({ inner }: Cell) =>
      [`${changed}!`, `${changed}'!`].some(name => decodeEntities(inner).includes(name))
    if (!isMeant({ column: 0, attributes: '', inner: data })) return
    const rows = rowsIn(data, this.strings)
    const places = rows.flatMap(row => row.cells.filter(isMeant).map(cell => placeOf(cell, row)))
    // Single cells of a named sheet, not ranges: what is followed by a colon is left alone.
    const cellThere = /('?)([^'!(),*/+^&=<>-]+)\1!\$?([A-Z]{1,3})\$?(\d+)(?![\d:])/g
    reckon(rows, new Set(places), formula =>
      formula.replace(cellThere, (written, _, name, column, row) => {
        // With 331 in D5, Bills!D5*2 becomes 331*2. An empty cell (null) counts as 0; where no
        // number is known, the reference stays as it is written.
        const number = name.trim() === changed ? numberAt(columnOf(column) ?? 0, row - 1) : undefined
        return number === undefined ? written : String(number ?? 0)
      }),
    )
    this.put(sheet, start + rows.map(rowXml).join('') + end)
  }

  /**
   * The sheet has to keep the new XML too: a later step may change the same sheet again and would
   * otherwise undo this one.
   */
  private put(sheet: Sheet, xml: string): void {
    sheet.xml = xml
    this.file.putXml(sheet.part, xml)
  }
}

/** Its rows, and what stands before and after them. */
const partsOf = ({ xml }: Sheet) => /^([\s\S]*?<sheetData>)([\s\S]*)(<\/sheetData>[\s\S]*)$/.exec(xml)?.slice(1) ?? []

const onlyCells = () => translate('Excel 文件里只能改格子里的内容，或者在表的最后加新行')

/** The lines of each sheet, as `read_file` shows them. */
function tablesOf(text: string): string[][] {
  const [, ...parts] = text.split(/^--- 工作表：.* ---\n/m)
  // The blank line between two sheets is no part of the first one. An empty sheet still gives one
  // empty line.
  return parts.map((part, i) => (i < parts.length - 1 ? part.replace(/\n\n$/, '') : part).split('\n'))
}

function stringsIn(xml: string): string[] {
  // Cells point to these by position, so an empty entry takes a place, too. The match stops at the
  // next opening tag, so a long run of unclosed ones doesn't send each try to the end of the file.
  return [...xml.matchAll(/<si(?:\/>|>((?:(?!<si>)[\s\S])*?)<\/si>)/g)].map(([, inner = '']) => wordsIn(inner))
}

/** How they are spoken is left out. */
function wordsIn(xml: string): string {
  const texts = xml.replace(/<rPh\b(?:(?!<rPh\b)[\s\S])*?<\/rPh>/g, '').matchAll(/<t(?:\s[^<>]*)?>([^<]*)<\/t>/g)
  return decodeEntities([...texts].map(([, text]) => text).join(''))
}

function rowsIn(data: string, strings: readonly string[]): Row[] {
  let number = 0
  return [...data.matchAll(/<row\b([^<>]*?)(?:\/>|>((?:(?!<row\b)[\s\S])*?)<\/row>)/g)].map(
    ([, attributes = '', inner = '']) => {
      // A row without a number follows the one before it, and cells below do the same with
      // columns.
      number = Number(attributeOf(attributes, 'r')) || number + 1
      let column = -1
      const cells = [...inner.matchAll(/<c\b([^<>]*?)(?:\/>|>((?:(?!<c\b)[\s\S])*?)<\/c>)/g)].map(
        ([, attributes = '', inner = '']) => {
          column = columnOf(attributeOf(attributes, 'r') ?? '') ?? column + 1
          return { column, attributes, inner }
        },
      )
      // Cells stand side by side with tabs between them, so breaks add up: a cell of 2 lines and
      // one of 3 give 1 + 1 + 2 = 4 lines.
      const breaks = cells.map(cell => textOf(cell, strings).split('\n').length - 1)
      return { number, attributes, cells, lines: 1 + breaks.reduce((sum, count) => sum + count, 0) }
    },
  )
}

function textOf({ attributes, inner }: Cell, strings: readonly string[]): string {
  const value = decodeEntities(/<v(?:\s[^<>]*)?>([^<]*)<\/v>/.exec(inner)?.[1] ?? '')
  const type = attributeOf(attributes, 't')
  return type === 's' ? (strings[Number(value)] ?? '') : type === 'inlineStr' ? wordsIn(inner) : value
}

function columnOf(reference: string): number | undefined {
  const name = /^[A-Z]+/.exec(reference)?.[0]
  // Letters are digits of base 26 that start at 1: AB is 1 * 26 + 2 = 28, less 1 gives 27.
  return name === undefined ? undefined : [...name].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

/** Columns whose digits are kept as texts: telephones, say. */
function namesIn(rows: readonly Row[], strings: readonly string[]): Set<number> {
  const texts = rows.flatMap(row => row.cells.filter(cell => /\bt="(?:s|inlineStr)"/.test(cell.attributes)))
  // One text of digits is enough to mark its whole column.
  return new Set(texts.flatMap(cell => (/^[\d\s+-]+$/.test(textOf(cell, strings)) ? [cell.column] : [])))
}

/** Answers which cells have changed. A formula only makes place for another one. `above`: a new row looks like it. */
function changeRow(row: Row, before: string[], after: string[], names: ReadonlySet<number>, above?: Row): string[] {
  const changes: string[] = []
  // Goes on to the longer of the two, so that cells missing from a shortened line are emptied.
  for (let column = 0; column < Math.max(before.length, after.length); column++) {
    const text = (after[column] ?? '').replace(/^~~([\s\S]*)~~$/, '$1')
    if (text === (before[column] ?? '').replace(/^~~([\s\S]*)~~$/, '$1')) continue
    const old = row.cells.find(cell => cell.column === column)
    // A text without = leaves the formula standing, and so does an empty one.
    if (old?.inner.includes('<f') && !text.startsWith('=')) continue
    const style = attributeOf((old ?? above?.cells.find(cell => cell.column === column))?.attributes ?? '', 's')
    // Only place and style are written again. The old type goes, as it may not fit the new
    // content.
    const place = `r="${columnName(column)}${row.number}"${style ? ` s="${style}"` : ''}`
    const isName = names.has(column) && /^[\d\s+-]+$/.test(text)
    const { format, value, isFormula } = isName ? { value: text } : cellOf(text)
    const cell: Cell = { column, attributes: place, inner: '' }
    if (isFormula) cell.inner = `<f>${escapeXml(value)}</f>`
    else if (format) cell.inner = `<v>${value}</v>`
    else if (text) {
      cell.attributes += ' t="inlineStr"'
      cell.inner = `<is><t xml:space="preserve">${escapeXml(text)}</t></is>`
    }
    // Excel expects the cells of a row in the order of their columns.
    row.cells = [...row.cells.filter(cell => cell !== old), cell].sort((a, b) => a.column - b.column)
    changes.push(placeOf(cell, row))
  }
  return changes
}

function rowXml({ attributes, cells }: Row): string {
  const written = cells.map(({ attributes, inner }) => `<c ${attributes.trim()}>${inner}</c>`)
  return `<row ${attributes.trim()}>${written.join('')}</row>`
}

/**
 * Phones, previews and the model see only the results that are in the file. Those that hang on `changed` cells and that
 * we can't find are taken out: better none than an old one.
 */
function reckon(rows: readonly Row[], changed: ReadonlySet<string>, filled = (formula: string) => formula): NumberAt {
  const cells = new Map<string, Cell>(rows.flatMap(row => row.cells.map(cell => [placeOf(cell, row), cell] as const)))
  const formulas = formulasIn(rows)
  const stale = dependentsOf(changed, rows, formulas)
  const storedIn = (cell: Cell | undefined) => /<v(?:\s[^<>]*)?>([^<]*)<\/v>/.exec(cell?.inner ?? '')
  // A type that is neither absent nor n, such as a shared string or an error, gives no number.
  const isText = ({ attributes }: Cell) => !['n', undefined].includes(attributeOf(attributes, 't'))
  // The first function tells what a cell holds: null for empty, a string for a formula, undefined
  // for text, or else its number. The second gives the result stored in the file, and NaN where
  // that is stale.
  const numberAt = reckonedCells(
    (column, row) => {
      const cell = cells.get(`${column} ${row}`)
      if (!cell?.inner) return null
      const formula = formulas.get(cell)
      return formula ? filled(formula) : isText(cell) ? undefined : Number(storedIn(cell)?.[1])
    },
    (column, row) => {
      const cell = cells.get(`${column} ${row}`)
      return !cell || stale.has(`${column} ${row}`) || isText(cell) ? Number.NaN : Number(storedIn(cell)?.[1])
    },
  )
  for (const row of rows) {
    for (const cell of row.cells) {
      if (!formulas.has(cell) || !stale.has(placeOf(cell, row))) continue
      const result = numberAt(cell.column, row.number - 1)
      const isKnown = typeof result === 'number' && Number.isFinite(result)
      // The result goes behind the formula, where the schema wants it. If it isn't known, the
      // formula stands alone.
      cell.inner = cell.inner.replace(storedIn(cell)?.[0] ?? '', '') + (isKnown ? `<v>${result}</v>` : '')
      // The type may have said that the old result was a text or an error, which a number is not.
      cell.attributes = cell.attributes.replace(/\st="\w+"/, '')
    }
  }
  return numberAt
}

const placeOf = ({ column }: Cell, { number }: Row) => `${column} ${number - 1}`

/** With the changed cells themselves. */
function dependentsOf(changed: ReadonlySet<string>, rows: readonly Row[], formulas: Map<Cell, string>): Set<string> {
  const found = new Set(changed)
  const waiting = rows.flatMap(row =>
    row.cells.flatMap(cell => {
      const formula = formulas.get(cell)
      return formula ? [{ place: placeOf(cell, row), areas: areasIn(formula) }] : []
    }),
  )
  // Changed cells with plain values are missing from this answer, which does no harm: new results
  // are written for formulas alone.
  if (waiting.length * rows.length > mostCompared) return new Set(waiting.map(({ place }) => place))
  // Each round looks just for what hangs on the cells found in the last one. A place that was
  // found is not taken again, so formulas that run in a circle come to an end.
  for (let fresh = [...changed]; fresh.length > 0; ) {
    const points = fresh.map(place => place.split(' ').map(Number))
    fresh = []
    for (const { place, areas } of waiting) {
      const isHit = ([left, top, right, bottom]: number[]) =>
        points.some(([x = 0, y = 0]) => x >= (left ?? 0) && x <= (right ?? 0) && y >= (top ?? 0) && y <= (bottom ?? 0))
      if (found.has(place) || !areas.some(isHit)) continue
      found.add(place)
      fresh.push(place)
    }
  }
  return found
}

/** More takes too long: then all may be stale. */
const mostCompared = 5_000_000

/** "B2:C9" and "B:B" as left, top, right, bottom. */
function areasIn(formula: string): number[][] {
  // Quoted texts are taken out, as "A1" in them is no cell. Names of sheets are not looked at:
  // Bills!D5 counts as D5 here too, which marks too much rather than too little.
  const named = formula
    .replace(/"[^"]*"/g, '')
    .matchAll(/(?<![\w.])\$?([A-Z]{1,3})\$?(\d*)(?::\$?([A-Z]{1,3})\$?(\d*))?(?![\w(])/g)
  // B2:C9 gives 1, 1, 2, 8, and D5 alone gives 3, 4, 3, 4. B:B has no rows, so it runs from 0
  // without end.
  return [...named].map(([, left = '', top, right = left, bottom = top]) => [
    ...[columnOf(left) ?? 0, Number(top || 1) - 1],
    ...[columnOf(right) ?? 0, bottom ? Number(bottom) - 1 : Number.POSITIVE_INFINITY],
  ])
}

/** Where a column reckons alike, only its first cell says how. */
function formulasIn(rows: readonly Row[]): Map<Cell, string> {
  const formulas = new Map<Cell, string>()
  const first = new Map<string, { formula: string; column: number; row: number }>()
  for (const { number: row, cells } of rows) {
    for (const cell of cells) {
      const [, attributes = '', text = ''] = /<f\b([^>]*?)(?:\/>|>([^<]*)<\/f>)/.exec(cell.inner) ?? []
      const group = attributeOf(attributes, 'si') ?? ''
      const shared = first.get(group)
      if (text) formulas.set(cell, decodeEntities(text))
      else if (shared) formulas.set(cell, moved(shared.formula, cell.column - shared.column, row - shared.row))
      // Followers find the formula with the place it was written for, so it has to come before
      // them in the rows. SUM(B2:C2) in D2 is one row up from D3, which makes it SUM(B3:C3) there.
      if (text && group) first.set(group, { formula: decodeEntities(text), column: cell.column, row })
    }
  }
  return formulas
}

function moved(formula: string, right: number, down: number): string {
  // Parts behind a dollar sign stay: one to the right and one down, $B2 becomes $B3 and B$2
  // becomes C$2.
  return formula.replace(/(\$?)\b([A-Z]{1,3})(\$?)(\d+)\b(?!\()/g, (_, fixed, name, still, row) => {
    const column = fixed ? name : columnName((columnOf(name) ?? 0) + right)
    return column + (still ? row : Number(row) + down)
  })
}
