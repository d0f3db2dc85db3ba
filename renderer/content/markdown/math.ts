import { type MarkedExtension, Tokenizer } from 'marked'
import { escapeHtml } from '../escape-html'

/**
 * Brings the notations in which models write formulas into the one that the extensions below read: dollars. Code stays
 * as it is.
 */
export function normalizeMathDelimiters(text: string): string {
  if (!/\\[[(]|\\begin\{/.test(text)) return text
  // The odd pieces are the code.
  return text
    .split(codePieces)
    .map((piece, i) => (i % 2 === 1 ? piece : withDollars(piece)))
    .join('')
}

const codePieces = /(```[\s\S]*?(?:```|$)|~~~[\s\S]*?(?:~~~|$)|`[^`\n]+`)/

const mathEnvironments = 'equation|alignat|align|gather|multline|flalign|eqnarray'
const environment = new RegExp(`\\\\begin\\{((?:${mathEnvironments})\\*?)\\}[\\s\\S]*?\\\\end\\{\\1\\}`, 'g')

/** Two backslashes end a row of a formula, and may be followed by the gap to the next one: `\\[4pt]` begins nothing. */
function withDollars(text: string): string {
  const converted = text
    .replace(/\\\\|\\\[([\s\S]*?)\\\]/g, (all, tex?: string) => (tex === undefined ? all : display(tex)))
    .replace(/\\\\|\\\(([\s\S]*?)\\\)/g, (all, tex?: string) => (tex === undefined ? all : `$${tex.trim()}$`))
  return converted.replace(environment, (tex: string, _name, at: number) => {
    const inside = (converted.slice(0, at).split('$$').length - 1) % 2 === 1
    return inside ? tex : display(tex)
  })
}

function display(tex: string): string {
  return `\n$$\n${tex.trim()}\n$$\n`
}

/**
 * Formulas between dollars. They come out as their source in an element of class `math`; `typesetFormulas` sets them
 * once the page holds them, so they need no cleaning as foreign HTML does.
 */
export const mathExtensions: MarkedExtension = {
  tokenizer: {
    table(src) {
      const end = tableHead.test(src) ? src.search(/\n[ \t]*\n|$/) : 0
      const rows = src.slice(0, end)
      if (!rows.includes('$')) return false // as usual
      const table = Tokenizer.prototype.table.call(this, rows.replace(cellFormula, hideBars) + src.slice(end))
      return table && { ...table, raw: src.slice(0, table.raw.length) }
    },
  },
  extensions: [
    {
      name: 'blockMath',
      level: 'block',
      // Only where a line begins: a paragraph would be cut in two otherwise.
      start: src => indexOr(src.search(/^\$\$/m)),
      tokenizer(src) {
        const match = /^\$\$[ \t]*\n?([\s\S]+?)\n?[ \t]*\$\$[ \t]*(?:\n+|$)/.exec(src)
        return match ? { type: 'blockMath', raw: match[0], text: (match[1] ?? '').trim() } : undefined
      },
      renderer: token => `<div class="math math-block" tabindex="0">${escapeHtml(token.text)}</div>`,
    },
    {
      name: 'inlineMath',
      level: 'inline',
      start: src => indexOr(src.indexOf('$')),
      tokenizer(src) {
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

/** Stands for a bar inside a formula while a table is cut into its cells. */
export const formulaBar = '\ufdd0'

const tableHead = /^[^\n]*\|[^\n]*\n[ \t]*[|:-][-:| \t]*(?:\n|$)/
const cellFormula = /`[^`]*`|\\[\s\S]|\$(?![$\s])((?:\\[\s\S]|[^\\$\n])+?)(?<!\s)\$(?![$\d])/g

/** The bars of `P(A|B)` and `|x|` end no cell, the one in `$5|$x` does. */
function hideBars(piece: string, tex = ''): string {
  const bars = tex.match(bareBar)?.length ?? 0
  const isFormula = bars > 0 && looksLikeInlineMath(tex) && (bars % 2 === 0 || /[\\^_{}=()]/.test(tex))
  return isFormula ? piece.replace(bareBar, formulaBar) : piece
}

const bareBar = /(?<!\\)\|/g

const indexOr = (index: number) => (index < 0 ? undefined : index)

/** Two prices in one sentence are no formula, nor are words between two dollar signs. */
export function looksLikeInlineMath(content: string): boolean {
  const text = content.trim()
  if (text === '') return false
  if (/[\\^_{}=<>]/.test(text)) return true
  if (text !== content) return false
  if (/[\u3400-\u9fff\uff00-\uffef]/.test(text)) return false
  return !(/^\d/.test(text) && /\s/.test(text))
}
