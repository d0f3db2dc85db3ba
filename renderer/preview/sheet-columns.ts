const narrowest = 64
const widest = 320
/** Left and right of a text, with the line at its side. */
export const cellPadding = 22
/** Rows that are looked at for the widths. The rest follows them. */
const sampleRows = 300

/** Of a letter in the file's own widths. */
const letterWidth = 8

/**
 * The columns' widths in px: their `own`, else so that most texts fit. There are as many columns as the longest row has
 * cells.
 */
export function columnWidths(rows: string[][], own: readonly number[] = []): number[] {
  const count = rows.reduce((most, row) => Math.max(most, row.length), 0)
  const widths = new Array<number>(count).fill(narrowest)
  for (const row of rows.slice(0, sampleRows)) {
    for (const [column, text] of row.entries()) {
      widths[column] = Math.min(widest, Math.max(widths[column] ?? 0, textWidth(text) + cellPadding))
    }
  }
  return widths.map((width, column) => (own[column] ?? 0) * letterWidth || width)
}

/** About as wide as the text will be: measuring thousands of cells would take longer than drawing them. */
export function textWidth(text: string, most = widest): number {
  let width = 0
  for (let i = 0; i < text.length && width < most; i++) width += text.charCodeAt(i) < 0x2e80 ? 8 : 13
  return Math.ceil(width)
}

/** Where each column begins, and at last where they end. */
export function placesOf(widths: number[]): number[] {
  let place = 0
  return [0, ...widths.map(width => (place += width))]
}

export interface Span {
  from: number
  to: number
}

/** The columns that have a part between two places. */
export function visibleSpan(places: number[], left: number, right: number): Span {
  const from = Math.max(0, places.findIndex(place => place > left) - 1)
  const beyond = places.findIndex(place => place >= right)
  return { from, to: beyond < 0 ? places.length - 1 : beyond }
}
