/** More empty rows than these are told in one line. */
const mostEmpty = 50

/** What stands for rows that a file leaves out: in a sheet's text, the place of a line is the number of its row. */
export function linesBetween(above: number, below: number): string[] {
  const count = Math.max(0, below - above - 1)
  return count > mostEmpty ? [`(rows ${above + 1} to ${below - 1} are empty)`] : Array.from({ length: count }, () => '')
}

/** Stands for a new line in a cell, as each row has one line. */
const newLine = '↵'

/** A tab would begin the next cell. */
export const onOneRow = (cell: string) => cell.replace(/\r\n?|\n/g, newLine).replaceAll('\t', ' ')

export const withNewLines = (cell: string) => cell.replaceAll(newLine, '\n')

/** Excel writes signs that XML has no place for as "_x000D_", and the first sign of a text that looks so. */
export const decodedText = (text: string) =>
  text.includes('_x')
    ? text.replace(/_x([\dA-F]{4})_/gi, (_, code) => {
        const number = Number.parseInt(code, 16)
        return number < 32 && !/[\t\n\r]/.test(String.fromCharCode(number)) ? '' : String.fromCharCode(number)
      })
    : text

export const encodedText = (text: string) => text.replace(/_(?=x[\dA-F]{4}_)/gi, '_x005F_')

const date = String.raw`(?:\d{4}[-/.年][01]?\d[-/.月][0-3]?\d日?|[0-3]?\d[-/.][0-3]?\d[-/.]\d{4})(?:[ T]\d{1,2}:\d\d(?::\d\d)?)?`
const dateAlone = new RegExp(`^${date}$`)

/** In the way of whatever country. */
export const looksLikeDate = (text: string) => dateAlone.test(text)

const plainNumber = /^-?\d+(?:\.\d+)?$/

/** A number or date that is kept as text reads as one types it into Excel: '31. */
export const withTextMark = (text: string) => (plainNumber.test(text) || looksLikeDate(text) ? `'${text}` : text)

const textNumber = new RegExp(String.raw`(?<=^|\t)'(?:-?\d[\d.]*|${date})(?=\t|$)`, 'm')

export const isTextNumber = (cell: string) => textNumber.exec(cell)?.[0] === cell

export const withoutTextMark = (cell: string) => (isTextNumber(cell) ? cell.slice(1) : cell)

/** What a model should know of such numbers in a sheet's text, if there are any. */
export function noteOnTextNumbers(text: string): string {
  const [found] = textNumber.exec(text) ?? []
  return found
    ? `${found} is a ${looksLikeDate(found.slice(1)) ? 'date' : 'number'} kept as text, which formulas skip`
    : ''
}
