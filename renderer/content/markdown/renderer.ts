import { type Links, Marked, type MarkedExtension, Renderer, type Token, type Tokens } from 'marked'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'
import { nestedCodeBlockHtml } from '../code/nested-code'
import { mediaHtml } from '../media/media-html'
import { escapeHtml } from '../texts/escape-html'
import { chineseExtensions } from './chinese'
import { linkToFile, pathInLink } from './links-to-files'
import { hiddenBar, mathExtensions } from './math'
import { windowsPaths } from './windows-paths'

/** Turns Markdown into HTML. What comes out still has to be cleaned; see `markdownNodes`. */
export const markdownRenderer = new Marked(
  { gfm: true, breaks: true },
  mathExtensions,
  chineseExtensions,
  windowsPaths,
  {
    tokenizer: {
      /** A citation stays one when the words it quotes hold quotation marks themselves. */
      link(src) {
        const [whole, mark, label, path] = linkToFile.exec(src) ?? []
        if (whole && label && path) {
          const tokens = this.lexer.inlineTokens(label)
          return { type: mark ? 'image' : 'link', raw: whole, text: label, href: path, title: null, tokens }
        }
        const [raw, text, href, title] = quotingCitation.exec(src) ?? []
        if (!raw || !text || !href || !title || !/(?<!\\)"/.test(title)) return false // as usual
        return { type: 'link', raw, text, href, title, tokens: this.lexer.inlineTokens(text) }
      },
    },
    renderer: {
      code: ({ text, lang }) => nestedCodeBlockHtml(text, languageWord(lang)),

      /** The model's own HTML shows as text, but for what Markdown can't say: a line break in a table, CO₂ and m². */
      html: ({ text }) => (/^<(?:br\s*\/?|\/?su[bp])>$/i.test(text.trim()) ? text : escapeHtml(text)),

      /** After a `<code>`, `<kbd>`, `<pre>` or `<script>` the lexer hands text over as if it were escaped already. */
      text(token) {
        return Renderer.prototype.text.call(this, token.type === 'text' ? { ...token, escaped: false } : token)
      },

      link({ href, title, tokens }) {
        const label = this.parser.parseInline(tokens)
        const words = this.parser.parseInline(tokens, this.parser.textRenderer)
        if (/^zivel-file:/i.test(href)) return mediaHtml(href, words)
        if (!/^(https?:|mailto:|#)/i.test(href)) return fileHtml(href, label)
        const onWeb = /^http/i.test(href)
        const quote = title ? ` ${onWeb ? 'data-quote' : 'title'}="${escapeHtml(title)}"` : ''
        const target = `href="${escapeHtml(href)}"${quote} target="_blank" rel="noreferrer"`
        const number = onWeb ? citationNumber(words) : null
        if (number) return `<a class="cite" ${target}>${number}</a>`
        const kind = onWeb ? mediaKindOf(href) : null
        const player = kind === 'video' || kind === 'audio' ? mediaHtml(href) : ''
        return `<a ${target}>${label}</a>${player}`
      },

      image({ href, text }) {
        return /^(https?:|zivel-file:|data:(image|video|audio)\/)/i.test(href)
          ? mediaHtml(href, text)
          : fileHtml(href, escapeHtml(text), ' data-picture')
      },

      table(token) {
        const table = Renderer.prototype.table.call(this, withNumbersRight(token)).replaceAll(hiddenBar, '|')
        return `<div class="table-wrap" tabindex="0">${table}</div>`
      },

      blockquote(token) {
        return Renderer.prototype.blockquote
          .call(this, token)
          .replace(noteMark, (all: string, start: string, mark: string, end?: string) => {
            const title = noteTitles[mark.toUpperCase()]
            return title ? `${start}<strong>${translate(title)}</strong>${end ?? '<br>'}` : all
          })
      },

      listitem(item) {
        const html = Renderer.prototype.listitem.call(this, item)
        return item.task ? html.replace('<li>', '<li class="task-item">') : html
      },

      checkbox: ({ checked }) =>
        `<span class="task${checked ? ' done' : ''}" role="img" aria-label="${checked ? '✓' : '○'}"></span>`,
    },
  } satisfies MarkedExtension,
)

/** `openFileNames` brings it to life, if there is such a file. */
function fileHtml(href: string, label: string, mark = ''): string {
  const path = escapeHtml(pathInLink(href) ?? '')
  return path ? `<span data-path="${path}" data-tip="${path}"${mark}>${label}</span>` : label
}

/** What some sites make coloured boxes of. */
const noteMark = /^(<blockquote>\s*<p>)\[!(\w+)\]\s*(?:<br>\s*)?(<\/p>)?/
const noteTitles: Record<string, string> = {
  ...{ NOTE: '说明@@note', TIP: '提示', IMPORTANT: '重要', WARNING: '注意', CAUTION: '小心' },
}

/** A citation with quoted words, which go no further than the next link. */
const quotingCitation = /^\[(\[?\d{1,3}\]?)\]\((https?:[^\s)]+)\s+"((?:(?!\]\()[^\n])*?)"\)/

/** The first word after the fence. */
export function languageWord(info = ''): string {
  return info.trim().split(/\s+/, 1)[0] ?? ''
}

/** Blocks of a text. `links` knows the targets that other parts of the text define. */
export function markdownBlocks(text: string, links: Links = {}): { tokens: Token[]; links: Links } {
  const lexer = new markdownRenderer.Lexer(markdownRenderer.defaults)
  Object.assign(lexer.tokens.links, links)
  try {
    const tokens = lexer.lex(text)
    return { tokens, links: tokens.links }
  } catch (error) {
    return { tokens: [plainBlock(text, error)], links }
  }
}

/** A model that repeats itself can open thousands of quotations or lists in each other: too deep to be read. */
function plainBlock(text: string, error: unknown): Tokens.Paragraph {
  if (!(error instanceof RangeError)) throw error
  return { type: 'paragraph', raw: text, text, tokens: [{ type: 'text', raw: text, text }] }
}

/** Blocks as HTML that still has to be cleaned. */
export function markdownHtml(tokens: Token[]): string {
  try {
    return markdownRenderer.parser(tokens)
  } catch (error) {
    return markdownRenderer.parser([plainBlock(tokens.map(({ raw }) => raw).join(''), error)])
  }
}

/** The number of a link that is a citation: "3", "[3]" or "³". */
export function citationNumber(label: string): string | null {
  const text = label
    .trim()
    .replace(/^\[\s*(.*?)\s*\]$/, '$1')
    .replace(/[⁰¹²³⁴⁵⁶⁷⁸⁹]/g, digit => String('⁰¹²³⁴⁵⁶⁷⁸⁹'.indexOf(digit)))
  return /^[0-9]{1,3}$/.test(text) ? text : null
}

/** Columns of figures stand right, as in a printed table, unless the table says otherwise. The first names the rows. */
function withNumbersRight(table: Tokens.Table): Tokens.Table {
  const align = table.align.map((side, column) => {
    return side ?? (column > 0 && areNumbers(table.rows.map(row => row[column]?.text ?? '')) ? 'right' : null)
  })
  const aligned = (cell: Tokens.TableCell, column: number) => ({ ...cell, align: align[column] ?? null })
  return { ...table, align, header: table.header.map(aligned), rows: table.rows.map(row => row.map(aligned)) }
}

/**
 * Whether the cells of a table column are figures, with their signs, units or per cents. A dash stands for a missing
 * one; an empty cell may be one that is still being written.
 */
function areNumbers(cells: readonly string[]): boolean {
  const texts = cells.map(cell => cell.replace(/\*\*|[$`]/g, '').trim())
  return texts.some(text => figure.test(text)) && texts.every(text => figure.test(text) || /^[-–—]?$/.test(text))
}

const figure =
  /^[≈~<>≤≥±+−-]?\s?[¥€£]?\d[\d,. ]*(?:(?:\\times|×)\s?10\^?\{?[−-]?\d+\}?)?\s?(?:[a-z%‰°/·²³µμ]{0,5}|\p{Script=Han}{1,2})$/iu
