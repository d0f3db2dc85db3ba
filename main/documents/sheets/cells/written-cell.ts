import { ellipsize } from '../../../../shared/basics/values'
import { columnName, lastColumn, lastRow, parseFormula } from '../../../../shared/sheets/formula'
import { isTextNumber, withNewLines, withoutTextMark } from '../../../../shared/sheets/sheet-text'
import { type Scalar, truthText } from '../../../../shared/sheets/values'
import { plainNumber } from '../../../../shared/tables/numbers'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { formulaOf, formulaXml } from '../formulas/cell-formulas'
import { type Cell, type Row, setStyle, setText, setType, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { cellOf, formulaFormat, isTime, type WrittenCell } from './cell-values'
import { dateFormatNear } from './new-cell'
import { datesIn } from './written-dates'

/** As Excel has it. It takes a file with more for a damaged one. */
const longest = 32_767

/** Some workbooks count days from there. */
const daysTo1904 = 1462

/** LibreOffice shows a truth as 1 or 0 where other cells follow it. Other numbers look as usual. */
const truthFormat = '[=1]"TRUE";[=0]"FALSE";General'

/** In capitals: "True" may be a word. */
const isTruth = (text: string) => text === truthText(true) || text === truthText(false)

/** "3.5.2026" and "1.234,50 €" are a day and an amount where the cell has the look of one. `own` is its format. */
function asMeant(text: string, own: string): string {
  const typed = text.trim()
  if (/^0+$/.test(own) && /^\d{1,15}$/.test(typed)) return String(Number(typed)) // a postcode, which is a number there
  if (own === 'General' || typed.startsWith('=') || cellOf(typed).format) return text
  return (isTime(own) ? datesIn([typed], own).read(typed)?.iso : plainNumber(typed, 'either')) ?? text
}

/** Puts a text into a cell as if it were typed there. With `isName`, digits stay a text, as for telephones. */
export function writeCell(cell: Cell, row: Row, text: string, sheet: Sheet, book: WorkbookFile, isName = false): void {
  const { number } = row
  const { xml } = sheet
  if (cell.column > lastColumn || number - 1 > lastRow)
    throw new ToolInputError(translate('Excel 的表格最多 {0} 行、{1} 列', lastRow + 1, lastColumn + 1))
  refuseSplit(cell, text)
  const { styles } = book
  const cellAt = (column: number, row: number) => xml.findRow(row + 1)?.cells.find(one => one.column === column)
  const own = styles.formatOf(styleOf(cell))
  const written =
    (isName || own === '@' || isTextNumber(text)) && !text.startsWith('=')
      ? { value: withoutTextMark(text) }
      : cellOf(asMeant(text, own), text.startsWith('=') ? book.names : undefined)
  const { format, value, isFormula, isArray }: WrittenCell = written
  if (!isFormula && isTruth(value) && own !== '@') {
    const above = cellAt(cell.column, number - 2)
    const format = above && /\st="b"/.test(above.attributes) ? styles.formatOf(styleOf(above)) : truthFormat
    if (own === 'General' && !cell.inner) setStyle(cell, styles.with(styleOf(cell), { format }))
    setType(cell, 'b')
    cell.inner = `<v>${Number(value === truthText(true))}</v>`
    return
  }
  if (!format) {
    const text = withNewLines(value)
    if (text.length > longest)
      throw new ToolInputError(translate('一个格子最多放 {0} 个字：{1}', longest, ellipsize(text, 50)))
    setText(cell, text)
    return
  }
  setType(cell, undefined)
  if (!isFormula) {
    const isDay = format.includes('y')
    cell.inner = `<v>${isDay && book.since1904 ? Number(value) - daysTo1904 : value}</v>`
    const isFitting = isTime(own) === isTime(format) && (own !== 'General' || /^0(?:\.0*)?$/.test(format))
    if (!isFitting)
      setStyle(
        cell,
        styles.with(styleOf(cell), { format: /^0(?:\.0*)?$/.test(format) ? 'General' : book.withOwnDays(format) }),
      )
    return
  }
  const node = parseFormula(value)
  const place = `${columnName(cell.column)}${number}`
  const array = formulaOf(cell)?.array ?? (isArray ? place : undefined)
  cell.inner = formulaXml({ text: value, ...(array && { array }) })
  const formatAt = (column: number, row: number) => {
    const found = cellAt(column, row)
    return found && styles.formatOf(styleOf(found))
  }
  const isMean = node?.kind === 'call' && /^(?:AVERAGE|MEDIAN)/.test(node.name) // a third has no end
  const usual = (node && formulaFormat(node, formatAt)) ?? (isMean ? '0.00##' : undefined)
  const isDay = usual?.includes('y') && !usual.includes('h')
  const looks = (isDay && dateFormatNear(cell.column, row, sheet, book)) || (usual && book.withOwnDays(usual))
  if (looks && (own === 'General' || (isTime(looks) && !isTime(own))))
    setStyle(cell, styles.with(styleOf(cell), { format: looks }))
}

function refuseSplit(cell: Cell, text: string): void {
  if (!cell.filledBy || (cell.filledBy === cell && text.startsWith('='))) return
  const { array = '' } = formulaOf(cell.filledBy) ?? {}
  throw new ToolInputError(translate('{0} 是一个数组公式，只能在第一格里改整个公式', array))
}

/** What a formula came to, without the formula. */
export function writeResult(cell: Cell, result: Scalar): void {
  refuseSplit(cell, '')
  if (typeof result === 'number' || typeof result === 'boolean') {
    setType(cell, typeof result === 'boolean' ? 'b' : undefined)
    cell.inner = `<v>${Number(Number(result).toPrecision(15))}</v>`
  } else setText(cell, String(result ?? ''))
}
