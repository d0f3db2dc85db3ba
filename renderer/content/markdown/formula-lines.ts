/**
 * A formula on lines of its own, between double dollars, for a place in a text. In a list or quotation these lines stay
 * inside: else the steps of a calculation would fall apart after the first formula.
 */
export function formulaLines(tex: string, text: string, from: number, to: number): string {
  const head = lineUpTo(text, from)
  if (/^\s*\|/.test(head)) return `$\\displaystyle ${tex.trim().replace(/\s*\n\s*/g, ' ')}$` // in a table
  const start = /^(?:[ >]|(?:[-*+]|\d{1,9}[.)])(?= ))*/.exec(head)?.[0] ?? ''
  const margin = /\S/.test(start) ? start.replace(/[^>]/g, ' ') : ' '.repeat(itemColumn(text, from, start.length))
  if (margin === '' && start.length > 3 && start !== head) return text.slice(from, to) // in code, set in by blanks
  const own = margin.includes('>') ? /^[ \t>]+/ : /^[ \t]+/
  const inner = tex.trim().split('\n')
  const isAlone = start === head && start.length - margin.length < 4 // farther in, it would be code
  const lead = isAlone ? margin.slice(start.length) : `\n${margin}`
  const end = text.indexOf('\n', to)
  const goesOn = text.slice(to, end < 0 ? undefined : end).trim() !== ''
  return lead + ['$$', ...inner.map(line => line.replace(own, '')), '$$', ...(goesOn ? [''] : [])].join(`\n${margin}`)
}

/** The part of a line that stands before a place. */
function lineUpTo(text: string, place: number): string {
  return text.slice(text.lastIndexOf('\n', place - 1) + 1, place).replaceAll('\t', '    ')
}

/** No list item has more text than this above a formula. */
const longestItem = 5000

/** Where the words of the list item begin that a line with this indent belongs to; 0 outside of lists. */
export function itemColumn(text: string, from: number, indent: number): number {
  let end = text.lastIndexOf('\n', from - 1)
  while (indent > 0 && end > 0 && end > from - longestItem) {
    const line = lineUpTo(text, end)
    const [item, outside] = /^( *)(?:[-*+]|\d{1,9}[.)]) +(?=\S)/.exec(line) ?? []
    if (item !== undefined && outside !== undefined && outside.length < indent) return item.length
    if (item === undefined && /^\S/.test(line)) return 0
    end = text.lastIndexOf('\n', end - 1)
  }
  return 0
}
