/*
 * Applies the wishes for a sheet in passes whose order matters: looks, merged cells, choices and
 * page breaks first, then sizes, page settings and charts. Areas count rows and columns from 0,
 * while rows in the sheet count from 1, hence the many steps of one. Looks go to single cells,
 * whereas most other settings are elements of the sheet that are read as text, changed and put
 * back.
 */
import { el, elementPattern, escapeXml, wrap } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { type Area, areaOf, lastColumn } from '../../../../shared/sheets/formula'
import { cellsText, copiedFormula } from '../../../../shared/sheets/references'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { makeRoom, setWidth, widenFor } from '../cells/cell-room'
import type { Look, Styles } from '../cells/styles'
import type { SheetRule, SheetWishes } from '../rules'
import { type Cell, type SheetXml, setRowHeight, setStyle, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { addChart } from './add-chart'
import { meets, mostCells, outside, within } from './areas'
import { arrangePage } from './arrange-page'

/** Gives a sheet what its rules ask for, but for values: `fillValues` has written them before. */
export async function arrange(sheet: Sheet, { rules, page, charts }: SheetWishes, book: WorkbookFile): Promise<void> {
  for (const rule of rules) applyRule(rule, sheet, book)
  // A second pass, since the looks of any rule may widen columns or raise rows, and would
  // otherwise override a size set by an earlier rule.
  for (const rule of rules) setSizes(rule, sheet.xml)
  arrangePage(page, sheet, book)
  // Without borders, the grid shouldn't appear on paper either.
  const printed = rules.some(({ look }) => look.border?.style === 'none') && sheet.xml.element('printOptions')
  if (printed) sheet.xml.put('printOptions', printed.replace(/\sgridLines="[^"]*"/, ''))
  for (const chart of charts) await addChart(chart, sheet, book)
}

function applyRule(rule: SheetRule, sheet: Sheet, book: WorkbookFile): void {
  const { condition, value, look, merge, choices, beginsPage } = rule
  const { xml } = sheet
  const areas = rule.areas.map(area => within(area, xml))
  // A rule with both a condition and a value gets no look here.
  if (Object.keys(look).length > 0) {
    if (!condition) {
      if (look.size && !merge) for (const area of areas) widenFor(look.size, area, sheet, book)
      setLook(look, areas, sheet, book)
    } else if (value === undefined) addConditionalLook(condition, look, areas, xml, book.styles)
  }
  // Undefined leaves merged cells as they are, false splits them and true merges. Page breaks
  // below work alike.
  if (merge !== undefined) mergeCells(areas, merge, sheet, book)
  if (choices) offerChoices(choices, areas, xml)
  if (beginsPage !== undefined) breakPages(areas, beginsPage, xml)
}

function setLook(look: Look, areas: readonly Area[], sheet: Sheet, book: WorkbookFile): void {
  const { xml } = sheet
  const { styles } = book
  // All areas of the rule share this allowance: A1:J20000 uses up its 200,000 cells, and an area
  // after it gets no look.
  let left = mostCells
  for (const { left: from, right, top, bottom } of areas) {
    for (let number = top + 1; number <= bottom + 1; number++) {
      const row = xml.rowAt(number)
      const cells = new Map(row.cells.map(cell => [cell.column, cell]))
      for (let column = from; column <= right && left-- > 0; column++) {
        // A look needs a cell to carry it, so an empty one is added where the row has none.
        const cell: Cell = cells.get(column) ?? { column, attributes: '', inner: '' }
        if (!cells.has(column)) row.cells.push(cell)
        setStyle(cell, styles.with(styleOf(cell), look))
        // A format can make the shown value longer, as with more decimals.
        if (look.format) makeRoom(sheet, cell, book)
      }
    }
  }
}

/** Excel gives it to the cells for which the condition is true at any time. */
function addConditionalLook(
  condition: string,
  look: Look,
  areas: readonly Area[],
  xml: SheetXml,
  styles: Styles,
): void {
  // In Excel the lower number wins, so a new rule yields to older ones: beside 1 and 4 it gets 5.
  const priority = Math.max(0, ...[...xml.rest.matchAll(/\spriority="(\d+)"/g)].map(([, place]) => Number(place))) + 1
  const rule = el(
    'cfRule',
    { type: 'expression', dxfId: styles.rule(look), priority },
    wrap('formula', escapeXml(condition)),
  )
  xml.add('conditionalFormatting', el('conditionalFormatting', { sqref: rangeOf(areas) }, rule))
}

const rangeOf = (areas: readonly Area[]) => areas.map(cellsText).join(' ')

/** What is asked for counts more than what letters need. */
function setSizes({ areas, width, height }: SheetRule, xml: SheetXml): void {
  for (const { left, right, top, bottom } of width || height ? areas.map(area => within(area, xml)) : []) {
    if (width) for (let column = left; column <= right; column++) setWidth(xml, column, width)
    for (let number = top + 1; height && number <= bottom + 1; number++) setRowHeight(xml.rowAt(number), height)
  }
}

/** Excel takes a file in which merged cells meet for a damaged one: a new piece takes the place of those that it meets. */
function mergeCells(areas: readonly Area[], isOne: boolean, { name, xml }: Sheet, { tables }: WorkbookFile): void {
  // Checked before anything changes. Splitting is let through.
  if (isOne && tables.some(table => table.sheet === name && areas.some(area => meets(area, table.area))))
    throw new ToolInputError(translate('Excel 的表格区域里不能合并单元格'))
  for (const area of areas) {
    // One cell alone can't be merged, and a merged piece that it lies in stays.
    if (isOne && area.left === area.right && area.top === area.bottom) continue
    const old = xml.element('mergeCells') ?? ''
    // Touching is enough: merging B2:C3 removes an older A1:B2 entirely.
    const left = old.replace(/<mergeCell\s[^<>]*?ref="([^"]*)"[^<>]*?(?:\/>|><\/mergeCell>)/g, (all, cells) =>
      meets(areaOf(cells), area) ? '' : all,
    )
    if (old) xml.put('mergeCells', left.includes('<mergeCell ') ? left : '')
    if (isOne) addToList(xml, 'mergeCells', el('mergeCell', { ref: cellsText(area) }))
  }
}

/**
 * A break's id is the row above it. An area from A5 has top 4, so the page ends after row 4. Above
 * the first row there is nothing to break. Only the top of each area counts.
 */
function breakPages(areas: readonly Area[], isBegun: boolean, xml: SheetXml): void {
  const old = [...(xml.element('rowBreaks') ?? '').matchAll(/<brk\s[^<>]*?\bid="(\d+)"/g)].map(([, id]) => Number(id))
  const rows = new Set(old)
  for (const { top } of areas) rows[isBegun && top > 0 ? 'add' : 'delete'](top)
  // Sorted as numbers, because the default order would put 10 before 9.
  const breaks = [...rows].sort((a, b) => a - b).map(id => el('brk', { id, max: lastColumn, man: 1 }))
  const counts = { count: rows.size, manualBreakCount: rows.size }
  xml.put('rowBreaks', rows.size > 0 ? el('rowBreaks', counts, ...breaks) : '')
}

function offerChoices(choices: string, areas: readonly Area[], xml: SheetXml): void {
  // This has to come first, or it would cut the new list out again.
  clearChoices(xml, areas)
  addToList(xml, 'dataValidations', validation(choices, rangeOf(areas)))
}

/** A cell has one list to choose from. */
function clearChoices(xml: SheetXml, areas: readonly Area[]): void {
  const old = xml.element('dataValidations')
  if (!old) return
  const next = old.replace(elementPattern('dataValidation'), (all, _, attributes) => {
    const own = (attributeOf(attributes, 'sqref') ?? '').split(/\s+/).filter(Boolean).map(areaOf)
    // Each area is cut out in turn: A1:A9 without A3:A4 leaves A1:A2 and A5:A9.
    const left = areas.reduce((rest, area) => rest.flatMap(one => outside(one, area)), own)
    const [first, start] = [own[0], left[0]]
    if (!first || !start) return ''
    // Its formulas speak of the first cell.
    return all
      .replace(/\ssqref="[^"]*"/, () => ` sqref="${left.map(cellsText).join(' ')}"`)
      .replace(/(<formula[12]>)([^<]*)/g, (_, name, formula) => {
        // If A1:A9 loses A1:A3, it now starts at A4, so its formula moves by 0 columns and 3 rows.
        // Entities are decoded before and escaped again after.
        const moved = copiedFormula(decodeEntities(formula), start.left - first.left, start.top - first.top)
        return name + escapeXml(moved)
      })
  })
  xml.put('dataValidations', next)
}

/** Letters of a list that stands in the rule itself. */
const mostChoices = 255

/** "a, b", or the cells that hold the choices: "=Lists!A2:A9". */
function validation(choices: string, sqref: string): string {
  const isRange = /^=|^\$?[A-Z]{1,3}\$?\d+:|!/.test(choices)
  // Chinese commas separate, too, but Excel gets plain ones: "a， b、c" becomes "a,b,c".
  const texts = choices
    .split(/\s*[,，、]\s*/)
    .filter(Boolean)
    .join(',')
  // The limit is for the joined text with its commas, not for one choice. Ranges are exempt.
  if (!isRange && texts.length > mostChoices) {
    const told = translate('可选的内容太多，Excel 放不下。请把它们写在一列格子里，再用 list: =表名!A2:A99')
    throw new ToolInputError(told)
  }
  const formula = isRange ? choices.replace(/^=/, '') : `"${texts.replaceAll('"', '""')}"`
  return el(
    'dataValidation',
    { type: 'list', allowBlank: 1, showInputMessage: 1, showErrorMessage: 1, sqref },
    wrap('formula1', escapeXml(formula)),
  )
}

function addToList(xml: SheetXml, list: string, ...items: string[]): void {
  // Only the items are kept. The old opening tag goes, and with it a count that the new items
  // would make wrong.
  const old = xml.element(list)?.replace(/^<[^<>]*>|<\/\w+>$/g, '') ?? ''
  xml.put(list, wrap(list, old, ...items))
}
