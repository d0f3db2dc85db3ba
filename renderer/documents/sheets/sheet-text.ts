/** More empty rows than these are told in one line. */
const mostEmpty = 50

/** What stands for rows that a file leaves out: in a sheet's text, the place of a line is the number of its row. */
export function linesBetween(above: number, below: number): string[] {
  const count = Math.max(0, below - above - 1)
  return count > mostEmpty ? [`(rows ${above + 1} to ${below - 1} are empty)`] : Array.from({ length: count }, () => '')
}

/** Each row has one line, and a tab would begin the next cell. */
export const onOneRow = (cell: string) => cell.replace(/\r\n?|\n/g, '↵').replaceAll('\t', ' ')

/** As Excel stores a truth, and as its files show it to everybody. */
export const truthText = (isTrue: boolean) => (isTrue ? 'TRUE' : 'FALSE')

/** Excel writes signs that XML has no place for as "_x000D_", and the first sign of a text that looks so. */
export const decodedText = (text: string) =>
  text.includes('_x')
    ? text.replace(/_x([\dA-F]{4})_/gi, (_, code) => {
        const number = Number.parseInt(code, 16)
        return number < 32 && !/[\t\n\r]/.test(String.fromCharCode(number)) ? '' : String.fromCharCode(number)
      })
    : text
