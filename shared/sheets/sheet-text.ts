/** More empty rows than these are told in one line. */
const mostEmpty = 50

/** What stands for rows that a file leaves out: in a sheet's text, the place of a line is the number of its row. */
export function linesBetween(above: number, below: number): string[] {
  const count = Math.max(0, below - above - 1)
  return count > mostEmpty ? [`(rows ${above + 1} to ${below - 1} are empty)`] : Array.from({ length: count }, () => '')
}

/** Stands for a new line in a cell, as each row has one line. */
const newLine = '↵'

export const onOneRow = (cell: string) => cell.replace(/\r?\n/g, newLine)

export const withNewLines = (cell: string) => cell.replaceAll(newLine, '\n')
