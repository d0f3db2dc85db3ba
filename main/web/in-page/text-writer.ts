import { lookUp } from '../../../shared/basics/look-up'
import { drawnText, lineOf } from './elements'
import type { Article } from './find-article'

/** A table with a cell longer than this is there for the layout. */
const longestCell = 300
const mostRows = 300
/** Where pieces of code stand in the text until it is done. */
const codePlaces = /\uE000(\d+)\uE001/g

/** Lines between a block and its surroundings. */
const breaks: Record<string, number> = {
  p: 2,
  ...Object.fromEntries(
    'div section article main header figure figcaption dl dt dd address details summary center'
      .split(' ')
      .map(name => [name, 1]),
  ),
}

interface Place {
  /** Depth of lists. */
  level: number
  /** The next number of an ordered list. */
  next: { number: number } | null
  /** Inside a table that is there for the layout, cells are blocks. */
  inLayout: boolean
}

/** Writes an article as Markdown-like text. */
export class TextWriter {
  private readonly pieces: string[] = []
  /** The last two letters written: they tell what has to stand before the next. */
  private end = ''
  /** The sign of a list item or a heading stands there, and its words belong on the same line, whatever wraps them. */
  private isAtMark = false
  /** Code keeps its blanks and empty lines, so it joins the text when that has been tidied. */
  private readonly code: string[] = []

  constructor(private readonly article: Article) {
    this.element(article.root, { level: 0, next: null, inLayout: false })
  }

  get text(): string {
    return this.pieces
      .join('')
      .replace(/[ \t]+\n/g, '\n')
      .replace(/\n[ \t]+(?=(.?))/g, (_, next) => (/[-\d|>]/.test(next) ? '\n ' : '\n')) // lists keep a sign of their depth
      .replace(/\n{3,}/g, '\n\n')
      .trim()
      .replace(codePlaces, (_, index) => this.code[index] ?? '')
  }

  private children(element: Element, place: Place): void {
    for (const node of childrenOf(element)) {
      if (this.article.leavesOut(node)) continue
      if (node instanceof Text) this.words(node.data)
      else if (node instanceof Element) this.element(node, place)
    }
  }

  private element(element: Element, place: Place): void {
    const name = element.localName
    const write = lookUp(this.kinds, name)
    const isCell = place.inLayout && /^(td|th|tr)$/.test(name)
    const lines = isCell ? 1 : lookUp(breaks, name)
    const tell = () => (isStruckOut(element) ? this.struckOut(element, place) : this.children(element, place))
    if (write) write(element, place)
    else if (lines) this.apart(lines, tell)
    else tell()
  }

  /** An old price must not be taken for the new one. */
  private struckOut(element: Element, place: Place): void {
    const start = this.pieces.length
    this.children(element, place)
    this.add(
      this.pieces
        .splice(start)
        .join('')
        .replace(/\S(?:[\s\S]*\S)?/, '~~$&~~'),
    )
  }

  private readonly kinds: Record<string, (element: Element, place: Place) => void> = {
    ...Object.fromEntries(
      [1, 2, 3, 4, 5, 6].map(level => [
        `h${level}`,
        (element: Element, place: Place) => this.apart(2, () => this.marked(`${'#'.repeat(level)} `, element, place)),
      ]),
    ),
    br: () => this.add('\n'),
    hr: () => this.break(2),
    pre: element => {
      const text = drawnText(element).replace(/\n+$/, '')
      this.apart(2, () => this.add(`\uE000${this.code.push(`\`\`\`\n${text}\n\`\`\``) - 1}\uE001`))
    },
    ul: (element, place) => this.list(element, place, null),
    ol: (element, place) => this.list(element, place, { number: 1 }),
    li: (element, place) => {
      const mark = place.next ? `${place.next.number++}. ` : '- '
      this.apart(1, () => this.marked('  '.repeat(Math.max(0, place.level - 1)) + mark, element, place))
    },
    table: (element, place) => this.table(element, place),
    blockquote: (element, place) => {
      this.break(2)
      const start = this.pieces.length
      this.children(element, place)
      const quote = this.pieces.splice(start).join('')
      for (const [, at = ''] of quote.matchAll(codePlaces)) {
        this.code[Number(at)] = this.code[Number(at)]?.replaceAll('\n', '\n> ') ?? ''
      }
      this.add(quote.replace(/^(?=.*\S)/gm, '> '))
      this.break(2)
    },
    img: element => {
      const alt = element.getAttribute('alt')?.trim() ?? ''
      if (alt.length > 3 && alt.length < 160) this.words(` [image: ${alt}] `)
    },
  }

  private marked(mark: string, element: Element, place: Place): void {
    this.add(mark)
    this.isAtMark = true
    this.children(element, place)
    this.isAtMark = false
  }

  private list(element: Element, place: Place, next: Place['next']): void {
    this.break(1)
    this.children(element, { ...place, level: place.level + 1, next })
    this.break(1)
  }

  private table(table: Element, place: Place): void {
    const cells = [...table.querySelectorAll('td, th')]
    if (table.querySelector('table') || cells.some(cell => lineOf(cell).length > longestCell)) {
      this.apart(1, () => this.children(table, { ...place, inLayout: true }))
      return
    }
    const rows = [...table.querySelectorAll('tr')]
      .slice(0, mostRows)
      .map(row => [...row.children].filter(cell => cell instanceof HTMLTableCellElement))
    const texts = textsInColumns(rows).filter((_, i) => rows[i]?.length)
    const hasHead = rows.find(row => row.length > 0)?.some(cell => cell.matches('th'))
    this.break(2)
    for (const [i, row] of texts.entries()) {
      this.add(`| ${row.join(' | ')} |\n`)
      if (i === 0 && hasHead) this.add(`|${' --- |'.repeat(row.length)}\n`)
    }
    this.break(2)
  }

  private apart(lines: number, write: () => void): void {
    if (!this.isAtMark) this.break(lines)
    write()
    if (!this.isAtMark) this.break(lines)
  }

  private break(lines: number): void {
    while (this.end && !this.end.endsWith('\n'.repeat(lines))) this.add('\n')
  }

  private words(text: string): void {
    const words = text.replace(/\s+/g, ' ')
    this.add(/\S$/.test(this.end) ? words : words.trimStart())
  }

  private add(text: string): void {
    if (!text) return
    this.isAtMark = false
    this.pieces.push(text)
    this.end = (this.end + text).slice(-2)
  }
}

/** What is drawn inside an element, also when it has built itself apart from the page's own elements. */
function childrenOf(element: Element): Iterable<Node> {
  if (element instanceof HTMLSlotElement) return element.assignedNodes({ flatten: true })
  return (element.shadowRoot ?? element).childNodes
}

/** Some cells claim far more columns than there are. */
const widestCell = 20

/** Each text in the column where it is seen. A cell that reaches down says it in all of its rows. */
function textsInColumns(rows: HTMLTableCellElement[][]): string[][] {
  const reaching = new Map<number, { text: string; rows: number }>()
  return rows.map(cells => {
    const texts: string[] = []
    const passReaching = () => {
      for (let above = reaching.get(texts.length); above; above = reaching.get(texts.length)) {
        if (--above.rows === 0) reaching.delete(texts.length)
        texts.push(above.text)
      }
    }
    for (const cell of cells) {
      passReaching()
      for (let i = 0; i < Math.min(cell.colSpan, widestCell); i++) {
        const text = i === 0 ? cellText(cell) : ''
        if (cell.rowSpan !== 1) reaching.set(texts.length, { text, rows: cell.rowSpan - 1 }) // 0 is down to the end
        texts.push(text)
      }
    }
    passReaching()
    return texts
  })
}

const isStruckOut = (element: Element) => getComputedStyle(element).textDecorationLine.includes('line-through')

function cellText(cell: Element): string {
  const old = [cell, ...cell.querySelectorAll('*')].filter(isStruckOut).map(lineOf).filter(Boolean)
  return old.reduce((all, text) => all.replace(text, () => `~~${text}~~`), lineOf(cell)).replaceAll('|', '/')
}
