import { el } from '../../../../shared/office/write-xml'
import { areaOf, columnName, columnOf } from '../../../../shared/sheets/formula'
import { cellsText } from '../../../../shared/sheets/references'
import { lastFiltered, titlesOf } from '../rows/lists'
import type { SheetPage } from '../rules'
import { type Cell, isNumberCell, isTextCell, type Row, type SheetXml } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { meets } from './areas'

/** What holds for the whole sheet, on the screen and on paper. */
export function arrangePage(
  { freeze, filter, printArea, ...paper }: SheetPage,
  sheet: Sheet,
  book: WorkbookFile,
): void {
  if (freeze) {
    freezeAt(freeze, sheet.xml)
    repeatHead(sheet, book)
  }
  if (filter) addFilter(filter, sheet, book)
  if (printArea) book.setOwnName('_xlnm.Print_Area', sheet.name, printArea)
  if (paper.landscape !== undefined || paper.fit || paper.paper) setPaper(paper, sheet.xml)
}

/** What stands above and left of the cell stays in view. "3" means rows alone, "C" columns. */
function freezeAt(cell: string, xml: SheetXml): void {
  const [, letters = '', digits = ''] = /^([A-Z]*)(\d*)$/i.exec(cell) ?? []
  const [xSplit, ySplit] = [letters ? columnOf(letters.toUpperCase()) : 0, digits ? Number(digits) - 1 : 0]
  const activePane = xSplit ? (ySplit ? 'bottomRight' : 'topRight') : 'bottomLeft'
  const topLeftCell = `${columnName(xSplit)}${ySplit + 1}`
  const pane =
    xSplit || ySplit
      ? el('pane', { ...(xSplit && { xSplit }), ...(ySplit && { ySplit }), topLeftCell, activePane, state: 'frozen' })
      : ''
  const old = xml.element('sheetViews') ?? '<sheetViews><sheetView workbookViewId="0"/></sheetViews>'
  // Where the sheet was scrolled to would be the first row that stays.
  const views = old.replace(/<pane\s[^<>]*\/>|<selection\s[^<>]*\/>|\stopLeftCell="[^"]*"/g, '')
  xml.put(
    'sheetViews',
    views.replace(/(<sheetView\s[^<>]*?)(?:\/>|>)/, (all, start) =>
      all.endsWith('/>') ? `${start}>${pane}</sheetView>` : all + pane,
    ),
  )
}

/** The rows that stay in view stand on each page of a print, too, unless another list below has titles of its own. */
export function repeatHead({ name, xml }: Sheet, book: WorkbookFile): void {
  const rows = Number(/<pane\s[^<>]*ySplit="(\d+)"/.exec(xml.element('sheetViews') ?? '')?.[1] ?? 0)
  const filled = (number: number) => xml.findRow(number)?.cells.filter(({ inner }) => inner) ?? []
  const isOther = ({ number }: Row) =>
    number > rows + 1 &&
    filled(number - 1).length === 0 &&
    filled(number).length > 1 &&
    filled(number).every(isTextCell) &&
    filled(number + 1).some(isNumberCell)
  if (rows > 0 && !xml.rows.some(isOther)) book.repeatRows(name, `1:${rows}`)
}

/** `wanted`: "A1:C9", or any other word for the whole table. */
function addFilter(wanted: string, sheet: Sheet, book: WorkbookFile): void {
  const { xml, name } = sheet
  const head = titlesOf(xml) ?? xml.rows[0]
  const filled = (head?.cells ?? []).filter(({ inner }) => inner).map(({ column }) => column)
  if (filled.length === 0) return
  const own = /^[A-Z]+\d+:[A-Z]+\d+$/i.test(wanted) ? areaOf(wanted) : undefined
  const start = own ?? { left: Math.min(...filled), right: Math.max(...filled), top: (head?.number ?? 1) - 1 }
  const area = { ...start, bottom: lastFiltered(own, sheet, book) - 1 }
  // What Excel calls a table has its own, and a file with both is damaged for it.
  if (book.tables.some(table => table.sheet === name && meets(table.area, area))) return
  const range = cellsText(area)
  if (!xml.element('autoFilter')?.includes(`"${range}"`)) xml.put('autoFilter', el('autoFilter', { ref: range }))
  book.setOwnName('_xlnm._FilterDatabase', name, range, 1)
}

/** New titles right beside those of a filter belong to them. */
export function growFilter({ xml, name }: Sheet, written: ReadonlySet<Cell>, book: WorkbookFile): void {
  const filter = xml.element('autoFilter') ?? ''
  const [, ref] = /\sref="([^"]*)"/.exec(filter) ?? []
  if (!ref) return
  const area = areaOf(ref)
  const titles = xml.findRow(area.top + 1)?.cells.filter(cell => cell.inner && written.has(cell)) ?? []
  while (titles.some(({ column }) => column === area.right + 1)) area.right++
  const range = cellsText(area)
  if (range === ref) return
  xml.put('autoFilter', filter.replace(ref, range))
  book.setOwnName('_xlnm._FilterDatabase', name, range, 1)
}

/** Where no size is named, programs would take that of America. */
export const a4 = 9

export function setPaper({ landscape, paper, fit }: SheetPage, xml: SheetXml): void {
  const wanted = {
    ...(paper && { paperSize: paper }),
    ...(landscape !== undefined && { orientation: landscape ? 'landscape' : 'portrait' }),
    ...(fit && { scale: undefined, fitToWidth: 1, fitToHeight: fit === 'page' ? 1 : 0 }),
  }
  const old = xml.element('pageSetup')?.replace(/^<pageSetup|\/?>$|<\/pageSetup>/g, '') ?? ` paperSize="${a4}"`
  const kept = old.replace(/\s([\w:]+)="[^"]*"/g, (all, name) => (name in wanted ? '' : all))
  xml.put('pageSetup', el('pageSetup', wanted).replace('<pageSetup', `$&${kept}`))
  if (!fit) return
  const inner = xml.element('sheetPr') ?? '<sheetPr/>'
  const open = inner.replace(/\/>$/, '></sheetPr>').replace(/<pageSetUpPr[^<>]*\/>/, '')
  xml.put('sheetPr', open.replace('</sheetPr>', '<pageSetUpPr fitToPage="1"/></sheetPr>'))
}
