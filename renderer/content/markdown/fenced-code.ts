import { itemColumn } from './formula-lines'

/** The line of backticks or tildes with which code begins. */
export interface Fence {
  signs: string
  isQuoted: boolean
  /** Of the list item that it stands in. A line that begins before it is no longer in there. */
  column: number
  /** Farther in, the same signs belong to the code. */
  deepest: number
}

const opening = /^((?:[ \t>]|(?:[-*+]|\d{1,9}[.)])(?=[ \t]))*)(`{3,}(?=[^`]*$)|~{3,})/
const width = (margin: string) => margin.replaceAll('\t', '    ').length

/** Whether code begins in this line, which stands at a place in the text. */
export function fenceAt(line: string, text: string, place: number): Fence | null {
  const [, before = '', signs] = opening.exec(line) ?? []
  if (!signs) return null
  const [isQuoted, indent] = [before.includes('>'), width(before)]
  const item = isQuoted ? 0 : /\S/.test(before) ? indent : itemColumn(text, place, indent)
  const column = item > indent ? 0 : item
  return { signs, isQuoted, column, deepest: Math.max(indent, column + 3) }
}

/** Where a later line stands: it ends the code, or lies outside, as the quotation or list around it is over. */
export function placeOf(line: string, { signs, isQuoted, column, deepest }: Fence): 'inside' | 'end' | 'outside' {
  const [margin = ''] = /^[ \t>]*/.exec(line) ?? []
  const rest = line.slice(margin.length).trimEnd()
  if (isQuoted ? !margin.includes('>') : rest !== '' && width(margin) < column) return 'outside'
  const ends = rest.startsWith(signs) && /^(?:`+|~+)$/.test(rest) && width(margin) <= deepest
  return ends ? 'end' : 'inside'
}

/** Cuts a text where such code begins and ends: every second piece is code. If the last one is, it isn't finished. */
export function fencedPieces(text: string): string[] {
  const pieces: string[] = []
  let fence: Fence | null = null
  let start = 0
  for (let at = 0, end = 0; at < text.length; at = end) {
    end = text.indexOf('\n', at) + 1 || text.length
    const line = text.slice(at, end)
    const place: ReturnType<typeof placeOf> = fence ? placeOf(line, fence) : 'outside'
    const next: Fence | null = place === 'outside' ? fenceAt(line, text, at) : place === 'inside' ? fence : null
    if (next !== fence) {
      const border = place === 'end' ? end : at
      pieces.push(text.slice(start, border), ...(fence && next ? [''] : []))
      start = border
    }
    fence = next
  }
  return [...pieces, text.slice(start)]
}
