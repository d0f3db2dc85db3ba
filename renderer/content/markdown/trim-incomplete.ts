import { fencedPieces } from './fenced-code'
import { looksLikeInlineMath, mathEnvironments } from './math'

/**
 * Holds back the end of a growing text while it would show as something else than it is going to be: half a link, an
 * open formula, a dash that may become a list or a line.
 */
export function trimIncompleteMarkdown(text: string): string {
  const pieces = fencedPieces(text)
  const open = pieces.length % 2 === 0 ? pieces.at(-1) : undefined
  if (open !== undefined) {
    const hasBegun = open.includes('\n') // before that, its language is still being written
    return hasBegun ? text.replace(closingFence, '') : text.slice(0, -open.length).replace(/\n$/, '')
  }

  // Code, and the two backslashes that end a row of a formula: `\\[4pt]` opens nothing.
  const masked = pieces.map((piece, i) => (i % 2 === 1 ? blank(piece) : piece.replace(/\\\\/g, blank))).join('')
  if (odd(masked, /\$\$/g) && mayGoOn(masked, '$$')) return text.slice(0, masked.lastIndexOf('$$'))
  if (count(masked, /\\\[/g) > count(masked, /\\\]/g) && mayGoOn(masked, '\\[')) {
    return text.slice(0, masked.lastIndexOf('\\['))
  }
  const environment = masked.replace(inlineCode, blank).search(openEnvironment)
  const isOpen = environment >= 0 && mayGoOn(masked, '\\begin')
  return isOpen ? trimEnd(text.slice(0, environment), masked.slice(0, environment)) : trimEnd(text, masked)
}

/** `masked` is the text with its code blanked out, character for character. */
function trimEnd(text: string, masked: string): string {
  const table = masked.search(tableHead)
  if (table >= 0) return text.slice(0, table)
  const start = masked.lastIndexOf('\n') + 1
  return text.slice(0, start) + trimLine(text.slice(start), masked.slice(start).replace(inlineCode, blank))
}

function trimLine(line: string, masked: string): string {
  if (blockMark.test(line)) return ''
  if (count(masked, /\\\(/g) > count(masked, /\\\)/g)) return line.slice(0, masked.lastIndexOf('\\('))
  const link = masked.search(openLink)
  if (link >= 0) return line.slice(0, link)
  const dollars = masked.replace(/\\\$|\$\$/g, '  ')
  const dollar = dollars.lastIndexOf('$')
  // An amount of money goes on as text: the rest of the line must not wait for a second dollar.
  if (odd(dollars, /\$/g) && couldBeFormula(dollars.slice(dollar + 1))) return line.slice(0, dollar)
  if (odd(masked, /\*\*/g)) {
    const stars = masked.lastIndexOf('**')
    return line.slice(0, stars) + line.slice(stars + 2)
  }
  return line
}

const inlineCode = /`[^`\n]*`/g

/** The end of a code block that is half there. */
const closingFence = /\n[ \t>]*(?:`+|~+)$/

/** A line that so far holds nothing but the sign that begins a list, heading, quotation, table, rule or fence. */
const blockMark = /^\s*(?:[-=+_#>|`~]+|\*|\*{3,}|\d{1,3}[.)]?)\s*$/

/** The first row of a table: words between strokes until the row of dashes under it is complete. */
const tableHead = /(?<=^|\n)(?<!\|[^\n]*\n)[ \t]*\|[^\n]*(?:\n(?:[ \t]*\|[^\n]*)?)?$/

const openEnvironment = new RegExp(
  `\\\\begin\\{((?:${mathEnvironments})\\*?)\\}(?![\\s\\S]*\\\\end\\{\\1\\})|\\\\b[a-z]*(?:\\{[a-z]*\\*?)?$`,
)

const openLink = new RegExp(
  [
    /!?\[(?:\[[^\]]*\]|[^[\]])*\]\((?:[^)"]|"[^"]*")*(?:"[^"]*)?$/, // the address, or the title after it
    /!\[[^\]]*$/,
    /\[\[?[^\]\s]{0,6}\]{0,2}$/, // a citation, or the beginning of any link
  ]
    .map(pattern => pattern.source)
    .join('|'),
)

/** No formula goes over an empty line. What does was only a sign, and the text after it must show. */
function mayGoOn(text: string, opening: string): boolean {
  return !/\n[ \t]*\n/.test(text.slice(text.lastIndexOf(opening)).trimEnd())
}

function couldBeFormula(start: string): boolean {
  return start.trim() === '' || looksLikeInlineMath(start.trimEnd())
}

function count(text: string, pattern: RegExp): number {
  return text.match(pattern)?.length ?? 0
}

const odd = (text: string, pattern: RegExp) => count(text, pattern) % 2 === 1

const blank = (text: string) => ' '.repeat(text.length)
