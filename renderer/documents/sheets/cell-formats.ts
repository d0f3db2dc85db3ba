/*
 * Turns the style sheet of a workbook into one record for each `cellXfs` entry, so that a cell's
 * style number is an index into the result. Fonts and format codes are gathered first, because the
 * entries refer to them by number.
 */
import { allInside, attributeOf, childOf, elementsOf, parseXml } from '../../../shared/office/xml'
import { usualFormats } from '../../../shared/sheets/cell-looks'
import { type NumberFormat, numberFormat } from '../../../shared/sheets/number-text'

/** What the style of a cell says of its value. */
export interface CellFormat extends NumberFormat {
  struckOut: boolean
}

/** The formats that a cell names by their place in the list. */
export function cellFormats(xml: string): CellFormat[] {
  const styles = childOf(parseXml(xml), 'styleSheet')
  const fonts = elementsOf(childOf(styles, 'fonts')).map(font => {
    const strike = childOf(font, 'strike')
    // A strike element without `val` counts as struck out; 0 or false turns it off.
    return strike !== undefined && !/^(0|false)$/.test(attributeOf(strike.attributes, 'val') ?? '')
  })
  const codes = new Map(
    allInside(childOf(styles, 'numFmts'), 'numFmt').map(({ attributes }) => [
      Number(attributeOf(attributes, 'numFmtId')),
      attributeOf(attributes, 'formatCode') ?? '',
    ]),
  )
  return elementsOf(childOf(styles, 'cellXfs')).map(({ attributes }) => {
    const id = Number(attributeOf(attributes, 'numFmtId'))
    return {
      struckOut: fonts[Number(attributeOf(attributes, 'fontId'))] ?? false,
      ...numberFormat(codes.get(id) ?? usualFormats[id]),
    }
  })
}
