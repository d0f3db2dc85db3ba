/*
 * Fills a cell's XML from typed text or from a reckoned result. Typed text becomes a string, a
 * number or a formula, and the cell's style is changed only where its present format doesn't suit
 * the new value.
 */
import { escapeXml } from '../../../shared/office/write-xml'
import { isArrayFormula } from '../../../shared/sheets/evaluate'
import { columnName, parseFormula } from '../../../shared/sheets/formula'
import { withNewLines } from '../../../shared/sheets/sheet-text'
import type { Scalar } from '../../../shared/sheets/values'
import { cellOf, isTime, timeFormat } from './cell-values'
import { type Cell, type Row, setStyle, setText, setType, styleOf } from './sheet-xml'
import type { Styles } from './styles'

/** Puts a text into a cell as if it were typed there. `isName`: digits stay a text, as for telephones. */
export function writeCell(
  cell: Cell,
  { number }: Pick<Row, 'number'>,
  text: string,
  styles: Styles,
  isName = false,
  formatAt: (column: number, row: number) => string | undefined = () => undefined,
): void {
  const own = styles.formatOf(styleOf(cell))
  // A leading "=" makes a formula even in a name column or a text cell.
  const { format, value, isFormula } = (isName || own === '@') && !text.startsWith('=') ? { value: text } : cellOf(text)
  if (!format) {
    setText(cell, withNewLines(value))
    return
  }
  setType(cell, undefined)
  if (!isFormula) {
    cell.inner = `<v>${value}</v>`
    // The cell's own format is kept if it and the typed one are both times or both not. A General
    // cell also takes on any format but plain digits: "0.00" leaves it General, while a date
    // replaces it.
    const isFitting = isTime(own) === isTime(format) && (own !== 'General' || /^0(?:\.0*)?$/.test(format))
    if (!isFitting)
      setStyle(cell, styles.with(styleOf(cell), { format: /^0(?:\.0*)?$/.test(format) ? 'General' : format }))
    return
  }
  const node = parseFormula(value)
  const place = `${columnName(cell.column)}${number}`
  // A formula that cannot be parsed is still written, as an ordinary one.
  cell.inner = `<f${node && isArrayFormula(node) ? ` t="array" ref="${place}"` : ''}>${escapeXml(value)}</f>`
  const time = node ? timeFormat(node, formatAt) : undefined
  if (time && !isTime(own)) setStyle(cell, styles.with(styleOf(cell), { format: time }))
}

/** What a formula came to, without the formula. */
export function writeResult(cell: Cell, result: Scalar): void {
  if (typeof result === 'number' || typeof result === 'boolean') {
    setType(cell, typeof result === 'boolean' ? 'b' : undefined)
    // Fifteen digits drop the noise of binary fractions: 0.1+0.2 is stored as 0.3. True becomes 1.
    cell.inner = `<v>${Number(Number(result).toPrecision(15))}</v>`
  } else setText(cell, String(result ?? ''))
}
