import { attributeOf, childOf, textInside, type XmlElement } from '../../../shared/office/xml'
import { luminance } from '../../../shared/slides/colors'
import { shownIn } from './shown'
import { numberOf, valueIn } from './styles'

export interface Cell {
  element: XmlElement
  /** Where the cell begins, counted in columns of the whole table. */
  column: number
  span: number
  /** The cell is the lower part of the one above. */
  goesOn: boolean
}

export function cellsOf(row: XmlElement): Cell[] {
  let column = 0
  return shownIn(row, 'w:tc').map(element => {
    const properties = childOf(element, 'w:tcPr')
    const merge = childOf(properties, 'w:vMerge')
    const span = numberOf(childOf(properties, 'w:gridSpan')) ?? 1
    const cell = { element, column, span, goesOn: merge !== undefined && valueIn(merge) !== 'restart' }
    column += span
    return cell
  })
}

/** In letters, with what stands around those of each column. */
const paperWidth = 80
const cellPadding = 3

/** Whether no word has to be broken for the columns to fit on the paper. Chinese may break anywhere. */
export function hasRoomForWords(rows: Cell[][]): boolean {
  const widths: number[] = []
  for (const { element, column } of rows.flat()) {
    for (const word of textInside(element).split(/[\s\u2e80-\uffff]+/)) {
      widths[column] = Math.max(widths[column] ?? 0, word.length + cellPadding)
    }
  }
  return widths.reduce((sum, width) => sum + width, 0) <= paperWidth
}

/** How many rows a cell takes, its own one included. */
export function heightOf({ column }: Cell, top: number, rows: Cell[][]): number {
  let end = top + 1
  while (rows[end]?.some(cell => cell.goesOn && cell.column === column)) end++
  return end - top
}

/** Without lines of the table's own, a cell has only those that it names. */
export function cellLook({ element }: Cell, whole: number, hasLines: boolean): string {
  const properties = childOf(element, 'w:tcPr')
  const read = (name: string, ...path: string[]) => {
    const found = childOf(properties, ...path)
    return found && attributeOf(found.attributes, name)
  }
  const width = Number(read('w:w', 'w:tcW'))
  const fill = read('w:fill', 'w:shd') ?? ''
  const isFilled = /^[\da-f]{6}$/i.test(fill)
  const lines = ['top', 'right', 'bottom', 'left'].map(side => {
    const color = read('w:color', 'w:tcBorders', `w:${side}`) ?? ''
    return /^[\da-f]{6}$/i.test(color) && `border-${side}:1px solid #${color}`
  })
  return [
    width > 0 && whole > 0 && `width:${Math.round((width / whole) * 100)}%`,
    isFilled && `background:#${fill}`,
    isFilled && luminance(fill) < 0.2 && 'color:#fff',
    !hasLines && 'border:0',
    ...lines,
  ]
    .filter(Boolean)
    .join(';')
}
