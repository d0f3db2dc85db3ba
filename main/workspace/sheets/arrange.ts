import { el, escapeXml, wrap } from '../../../shared/office/write-xml'
import { type Area, columnName, columnOf, lastColumn, lastRow } from '../../../shared/sheets/formula'
import type { Reckoner } from '../../../shared/sheets/reckon'
import { cellsText, changeReferences, copiedFormula } from '../../../shared/sheets/references'
import { onOneRow } from '../../../shared/sheets/sheet-text'
import { CellError } from '../../../shared/sheets/values'
import { translate } from '../../../shared/texts/translate'
import { ellipsize } from '../../../shared/values'
import { ToolInputError } from '../tool-failure'
import { addChart } from './chart'
import { setWidth } from './fill-sheet'
import { renewResults } from './results'
import type { SheetPage, SheetRule, SheetWishes } from './rules'
import { type Cell, type SheetXml, setStyle, styleOf } from './sheet-xml'
import type { Sheet, WorkbookFile } from './workbook-file'
import { writeCell } from './written-cell'

/** Cells that get a look of their own at most. What is wider goes as far as the table does. */
const mostCells = 200_000

/** Gives a sheet what its rules ask for. */
export async function arrange(sheet: Sheet, { rules, page, charts }: SheetWishes, book: WorkbookFile): Promise<void> {
  for (const rule of rules) applyRule(rule, sheet, book)
  arrangePage(page, sheet, book)
  for (const chart of charts) await addChart(chart, sheet, book)
}

/** As far as the sheet has cells, where whole rows or columns are meant. */
function within(area: Area, { rows }: SheetXml): Area {
  const width = rows.reduce((most, { cells }) => cells.reduce((far, { column }) => Math.max(far, column), most), 0)
  const height = rows.reduce((most, { number }) => Math.max(most, number - 1), 0)
  return {
    ...area,
    right: area.right === lastColumn ? Math.max(area.left, width) : area.right,
    bottom: area.bottom === lastRow ? Math.max(area.top, height) : area.bottom,
  }
}

const mostNamed = 5

/** For which rows each condition holds for now: a model that has misread the sheet sees it here. */
export function notesOn({ rules }: SheetWishes, { name, xml }: Sheet, reckoner: Reckoner): string[] {
  const sheet = reckoner.sheets.find(sheet => sheet.name === name)
  return rules.flatMap(({ areas, condition }) => {
    const [area] = areas.map(area => within(area, xml))
    if (!condition || !area || !sheet) return []
    const rows = Array.from({ length: area.bottom - area.top + 1 }, (_, i) => i)
    const met = rows.filter(i => {
      const value = reckoner.valueOf(copiedFormula(condition, 0, i), sheet, area.left, area.top + i)
      return typeof value !== 'object' && typeof value !== 'string' && Boolean(value)
    })
    const names = met.slice(0, mostNamed).map(i => {
      const own = Array.from({ length: sheet.columns }, (_, column) => sheet.at(column, area.top + i))
      const name = own.find(value => typeof value === 'string' && value.trim())
      return typeof name === 'string' ? ellipsize(onOneRow(name), 30) : `row ${area.top + i + 1}`
    })
    const named = names.length > 0 ? `: ${names.join(', ')}${met.length > names.length ? ' …' : ''}` : ''
    return ` \`${cellsText(area)} if ${condition}\` is true in ${met.length} of ${rows.length} rows${named}.`
  })
}

function applyRule(
  { areas, condition, look, width, height, merge, choices }: SheetRule,
  { xml }: Sheet,
  { styles }: WorkbookFile,
): void {
  const bounded = areas.map(area => within(area, xml))
  const range = bounded.map(cellsText).join(' ')
  if (condition) {
    const priority = (xml.rest.match(/<cfRule\s/g)?.length ?? 0) + 1
    const rule = el(
      'cfRule',
      { type: 'expression', dxfId: styles.rule(look), priority },
      wrap('formula', escapeXml(condition)),
    )
    xml.add('conditionalFormatting', el('conditionalFormatting', { sqref: range }, rule))
  } else if (Object.keys(look).length > 0) {
    let left = mostCells
    for (const { left: from, right, top, bottom } of bounded) {
      for (let number = top + 1; number <= bottom + 1; number++) {
        const row = xml.rowAt(number)
        const cells = new Map(row.cells.map(cell => [cell.column, cell]))
        for (let column = from; column <= right && left-- > 0; column++) {
          const cell: Cell = cells.get(column) ?? { column, attributes: '', inner: '' }
          if (!cells.has(column)) row.cells.push(cell)
          setStyle(cell, styles.with(styleOf(cell), look))
        }
      }
    }
  }
  if (merge) addToList(xml, 'mergeCells', ...bounded.map(area => el('mergeCell', { ref: cellsText(area) })))
  if (choices) addToList(xml, 'dataValidations', validation(choices, range))
  for (const { left, right, top, bottom } of bounded) {
    if (width) for (let column = left; column <= right; column++) setWidth(xml, column, width)
    for (let number = top + 1; height && number <= bottom + 1; number++) {
      const row = xml.rowAt(number)
      row.attributes = `${row.attributes.replace(/\s(?:ht|customHeight)="[^"]*"/g, '')} ht="${height}" customHeight="1"`
    }
  }
}

function addToList(xml: SheetXml, list: string, ...items: string[]): void {
  const old = xml.element(list)?.replace(/^<[^<>]*>|<\/[^<>]*>$/g, '') ?? ''
  xml.put(list, wrap(list, old, ...items))
}

/** "a, b", or the cells that hold the choices: "=Lists!A2:A9". */
function validation(choices: string, sqref: string): string {
  const isRange = /^=|^\$?[A-Z]{1,3}\$?\d+:|!/.test(choices)
  const texts = choices
    .split(/\s*[,，、]\s*/)
    .filter(Boolean)
    .join(',')
  const formula = isRange ? choices.replace(/^=/, '') : `"${texts.replaceAll('"', '""')}"`
  return el(
    'dataValidation',
    { type: 'list', allowBlank: 1, showInputMessage: 1, showErrorMessage: 1, sqref },
    wrap('formula1', escapeXml(formula)),
  )
}

function arrangePage({ freeze, filter, landscape, fit }: SheetPage, { xml, name }: Sheet, book: WorkbookFile): void {
  if (freeze) {
    const [, letters = '', digits = ''] = /^([A-Z]*)(\d*)$/i.exec(freeze) ?? []
    const [xSplit, ySplit] = [letters ? columnOf(letters.toUpperCase()) : 0, digits ? Number(digits) - 1 : 0]
    const activePane = xSplit ? (ySplit ? 'bottomRight' : 'topRight') : 'bottomLeft'
    const topLeftCell = `${columnName(xSplit)}${ySplit + 1}`
    const pane =
      xSplit || ySplit
        ? el('pane', { ...(xSplit && { xSplit }), ...(ySplit && { ySplit }), topLeftCell, activePane, state: 'frozen' })
        : ''
    if (!xml.element('sheetViews')) xml.put('sheetViews', '<sheetViews><sheetView workbookViewId="0"/></sheetViews>')
    const views = (xml.element('sheetViews') ?? '').replace(/<pane\s[^<>]*\/>|<selection\s[^<>]*\/>/g, '')
    xml.put(
      'sheetViews',
      views.replace(/(<sheetView\s[^<>]*?)(?:\/>|>)/, (all, start) =>
        all.endsWith('/>') ? `${start}>${pane}</sheetView>` : all + pane,
      ),
    )
  }
  if (filter) {
    const head = xml.rows.find(({ cells }) => cells.filter(({ inner }) => inner).length > 1) ?? xml.rows[0]
    const filled = (head?.cells ?? []).filter(({ inner }) => inner).map(({ column }) => column)
    const whole = {
      left: Math.min(...filled),
      right: Math.max(...filled),
      top: (head?.number ?? 1) - 1,
      bottom: lastRow,
    }
    const range = filter.includes(':') ? filter.toUpperCase() : cellsText(within(whole, xml))
    if (filled.length > 0) {
      xml.put('autoFilter', el('autoFilter', { ref: range }))
      book.hideName('_xlnm._FilterDatabase', name, range)
    }
  }
  if (landscape !== undefined || fit) {
    const old =
      xml
        .element('pageSetup')
        ?.replace(/^<pageSetup|\/?>$|<\/pageSetup>|\s(?:orientation|fitTo\w+|scale)="[^"]*"/g, '') ?? ' paperSize="9"'
    const fitting = fit ? ` fitToWidth="1" fitToHeight="${fit === 'page' ? 1 : 0}"` : ''
    const way = landscape === undefined ? '' : ` orientation="${landscape ? 'landscape' : 'portrait'}"`
    xml.put('pageSetup', `<pageSetup${old}${way}${fitting}/>`)
  }
  if (fit) {
    const inner = xml.element('sheetPr') ?? '<sheetPr/>'
    const open = inner.replace(/\/>$/, '></sheetPr>').replace(/<pageSetUpPr[^<>]*\/>/, '')
    xml.put('sheetPr', open.replace('</sheetPr>', '<pageSetUpPr fitToPage="1"/></sheetPr>'))
  }
}

/** Writes the values that rules give to whole ranges. Answers their cells. */
export function fillValues(sheet: Sheet, { rules }: SheetWishes, book: WorkbookFile): Set<Cell> {
  const { xml } = sheet
  const { styles } = book
  const changed = new Set<Cell>()
  let left = mostCells
  for (const { areas, value } of rules) {
    for (const area of value === undefined ? [] : areas.map(area => within(area, xml))) {
      const results = value?.startsWith('=') ? resultsIn(value.slice(1), area, sheet, book) : null
      for (let row = area.top; row <= area.bottom; row++) {
        const target = xml.rowAt(row + 1)
        for (let column = area.left; column <= area.right && left-- > 0; column++) {
          const cell: Cell = target.cells.find(cell => cell.column === column) ?? { column, attributes: '', inner: '' }
          if (!target.cells.includes(cell)) {
            const above = xml.rows.find(({ number }) => number === row)?.cells.find(cell => cell.column === column)
            const beside = target.cells.find(cell => cell.column === column - 1)
            if (above && row > area.top) setStyle(cell, styleOf(above))
            else if (beside && styleOf(beside)) setStyle(cell, styles.with(styleOf(beside), { format: 'General' }))
            target.cells.push(cell)
          }
          const formula = value?.startsWith('=')
            ? `=${copiedFormula(value.slice(1), column - area.left, row - area.top)}`
            : (value ?? '')
          writeCell(cell, target, results?.[row - area.top]?.[column - area.left] ?? formula, styles)
          changed.add(cell)
        }
      }
    }
  }
  return changed
}

/**
 * "10 % on all prices" names the very cells that it is to change. No program can reckon that there, so it is done here, with
 * what stands in them. Null for all other formulas.
 */
function resultsIn(formula: string, area: Area, { name }: Sheet, book: WorkbookFile): string[][] | null {
  let isOwn = false
  changeReferences(formula, other => {
    const isHere = other.sheet === undefined || other.sheet.toLowerCase() === name.toLowerCase()
    const [column, row] = [area.left, area.top]
    isOwn ||= isHere && other.left <= column && column <= other.right && other.top <= row && row <= other.bottom
    return other
  })
  if (!isOwn) return null
  const reckoner = renewResults(book, [])
  const sheet = reckoner.sheets.find(sheet => sheet.name === name)
  const places = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i)
  return places(area.top, area.bottom).map(row =>
    places(area.left, area.right).map(column => {
      const copied = copiedFormula(formula, column - area.left, row - area.top)
      const result = sheet && reckoner.valueOf(copied, sheet, column, row)
      if (result === undefined || result instanceof CellError) {
        throw new ToolInputError(translate('{0}：公式用到了自己的格子，算不出来', `${columnName(column)}${row + 1}`))
      }
      return String(result ?? '')
    }),
  )
}
