import { type MarkedExtension, Tokenizer } from 'marked'
import { escapeHtml } from '../texts/escape-html'
import { fencedPieces } from './fenced-code'
import { formulaLines } from './formula-lines'

/**
 * Brings the notations in which models write formulas into the one that the extensions below read: dollars. Code stays
 * as it is.
 */
export function normalizeMathDelimiters(text: string): string {
  if (!/\\[[(]|\\begin\{/.test(text)) return text
  let at = 0
  const pieces = fencedPieces(text).flatMap((piece, i) =>
    i % 2 === 1 ? piece : piece.split(codeInLine).filter(isPiece),
  )
  const changed = pieces.map((piece, i) => {
    at += piece.length
    return i % 2 === 1 ? piece : withDollars(piece, text, at - piece.length) // the odd pieces are the code
  })
  return changed.join('')
}

const codeInLine = /((?<![`\\])(`+)(?!`)[^\n]*?[^`\n]\2(?!`))/
/** Each piece of code is followed by its first signs. */
const isPiece = (_: string, i: number) => i % 3 !== 2

export const mathEnvironments = 'equation|alignat|align|gather|multline|flalign|eqnarray'
/**
 * What stands on lines of its own, with the full stop after it. Two backslashes end a row of a formula, and may be
 * followed by the gap to the next one: `\\[4pt]` begins nothing.
 */
const shownFormula = new RegExp(
  [
    '\\\\\\\\',
    '\\\\\\[([\\s\\S]*?)\\\\\\](?:([.,;])(?=[ \\t]*(?:\\n|$)))?',
    `\\\\begin\\{((?:${mathEnvironments})\\*?)\\}[\\s\\S]*?\\\\end\\{\\3\\}`,
  ].join('|'),
  'g',
)

/** `piece` stands in the text from `start` on. */
function withDollars(piece: string, text: string, start: number): string {
  return piece
    .replace(shownFormula, (all, tex: string | undefined, stop = '', environment: string | undefined, at: number) => {
      const isInside = () => piece.slice(0, at).split('$$').length % 2 === 0
      if (tex === undefined && (!environment || isInside())) return all
      return formulaLines(tex === undefined ? all : tex.trimEnd() + stop, text, start + at, start + at + all.length)
    })
    .replace(/\\\\|https?:\/\/[!-~]+|\\\(([\s\S]*?)\\\)/g, (all, tex?: string) =>
      tex?.trim() ? formulaEdge + tex.replace(/\s*\n\s*/g, ' ') + formulaEdge : all,
    )
}

/** Stands for `\(` and `\)`. Between dollars, `3x 2` could be two prices. */
const formulaEdge = '\ufdd1'

/** Code and HTML have no formulas, but not all of them is known before the text is read. */
function asWritten<Token extends { text: string }>(token: Token | undefined): Token | undefined {
  return token && { ...token, text: token.text.replace(/\ufdd1([^\ufdd1]*)\ufdd1/g, '\\($1\\)') }
}

/**
 * Formulas between dollars. They come out as their source in an element of class `math`; `typesetFormulas` sets them
 * once the page holds them, so they need no cleaning as foreign HTML does.
 */
export const mathExtensions: MarkedExtension = {
  tokenizer: {
    code(src) {
      return asWritten(Tokenizer.prototype.code.call(this, src))
    },
    codespan(src) {
      return asWritten(Tokenizer.prototype.codespan.call(this, src))
    },
    html(src) {
      return asWritten(Tokenizer.prototype.html.call(this, src))
    },
    tag(src) {
      return asWritten(Tokenizer.prototype.tag.call(this, src))
    },
    table(src) {
      const columns = tableHead.exec(src)?.[1]
      if (!columns) return false // as usual
      const end = src.search(/\n[ \t]*\n|$/)
      const rows = src.slice(0, end).split('\n')
      const mended = rows.map(row => (cellCount(row) > cellCount(columns) ? hideBars(row) : row)).join('\n')
      const table = Tokenizer.prototype.table.call(this, mended + src.slice(end))
      return table && { ...table, raw: src.slice(0, table.raw.length) }
    },
  },
  extensions: [
    {
      name: 'blockMath',
      level: 'block',
      // Only where a line begins: a paragraph would be cut in two otherwise.
      start: src => indexOr(src.search(/^ {0,3}\$\$/m)),
      tokenizer(src) {
        const match = /^ {0,3}\$\$[ \t]*\n?([\s\S]+?)\n?[ \t]*\$\$[ \t]*(?:\n+|$)/.exec(src)
        return match ? { type: 'blockMath', raw: match[0], text: (match[1] ?? '').trim() } : undefined
      },
      renderer: token => `<div class="math math-block" tabindex="0">${escapeHtml(token.text)}</div>`,
    },
    {
      name: 'inlineMath',
      level: 'inline',
      start: src => indexOr(src.search(/[$\ufdd1]/)),
      tokenizer(src) {
        const told = /^\ufdd1([^\ufdd1]+)\ufdd1/.exec(src)
        if (told) return { type: 'inlineMath', raw: told[0], text: (told[1] ?? '').trim(), display: false }
        const shown = /^\$\$([^$]+)\$\$/.exec(src)
        if (shown) return { type: 'inlineMath', raw: shown[0], text: (shown[1] ?? '').trim(), display: true }
        const inline = /^\$(?!\$)((?:\\[\s\S]|[^\\$\n])+?)\$(?![$\d])/.exec(src)
        if (!inline || !looksLikeInlineMath(inline[1] ?? '')) return undefined
        return { type: 'inlineMath', raw: inline[0], text: (inline[1] ?? '').trim(), display: false }
      },
      renderer: token =>
        `<span ${token.display ? 'class="math math-display" tabindex="0"' : 'class="math"'}>${escapeHtml(token.text)}</span>`,
    },
  ],
}

const tableHead = /^(?=[^\n]*\|)[^\n]*\n([ \t]*[|:-][-:| \t]*)(?:\n|$)/
const bar = /(?<!\\)\|/g

function cellCount(row: string): number {
  return row
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
    .split(bar).length
}

/** Stands for a bar inside code or a formula while a table is cut into its cells. */
export const hiddenBar = '\ufdd0'

const cellSpan = /`[^`]+`|\ufdd1[^\ufdd1]+\ufdd1|\\[\s\S]|\$(?![$\s])((?:\\[\s\S]|[^\\$])+?)(?<!\s)\$(?![$\d])/g

/** A row has too many cells when the bars of `ps | grep x` or of P(A|B) count too. Models forget to escape them. */
function hideBars(row: string): string {
  return row.replace(cellSpan, (span, tex?: string) =>
    span.startsWith('\\') || (tex && !looksLikeInlineMath(tex)) ? span : span.replace(bar, hiddenBar),
  )
}

const indexOr = (index: number) => (index < 0 ? undefined : index)

/** Two prices in one sentence are no formula, nor are words between two dollar signs. */
export function looksLikeInlineMath(content: string): boolean {
  const text = content.trim()
  if (text === '') return false
  if (/[\\^_{}=<>]/.test(text)) return true
  if (/[\u3400-\u9fff\uff00-\uffef]/.test(text)) return false
  const hasWords = /[a-z]{2}/i.test(text)
  if (text !== content) return hasWords ? /^\s[a-z]{2}\s$/i.test(content) : inGaps.test(content)
  return !/^[,;]\s/.test(text) && !(hasWords && /^\d/.test(text) && /\s/.test(text))
}

/** As in "$ n $" and "$ 3, 4 $". Many write prices so: what stands in "5 $ - 10 $" or "5 $ a 10 $" begins otherwise. */
const inGaps = /^\s(?![a-z] \d)(?:[a-z\d(]|-\S)(?:.*[a-z\d)])?\s$/i
