import { edgeLines, edgesBegin, notesBegin } from '../../../../shared/basics/word-count'
import { lineRuns } from '../../../../shared/edits/line-runs'
import { textLines, textOf } from '../../../../shared/office/text-lines'
import { lineNumbers, withoutNumber } from '../../../../shared/office/word-lists'
import { readStyles } from '../../../../shared/office/word-styles'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { OfficePackage } from '../../../shell/disk/office-package'
import { Restyling, withMargins } from '../restyle/restyle-word'
import { takeOrders } from '../restyle/word-orders'
import { cleanWord } from './clean-word'
import { fatesOf, type Kept } from './line-fates'
import type { Revisions } from './revisions'
import { BoldWords, withoutStars } from './word-bold'
import { withFilledControls } from './word-controls'
import { titleStyles, WordPart } from './word-part'
import { type NewPicture, rewritePart } from './word-pictures'
import { withNewLists } from './word-restarts'
import { isTable, withCellsAsRead, withWholeTables } from './word-tables'

/** What stands beside a document's own text, and is read below it. */
interface Beside {
  title: string
  parts: WordPart[]
  lines: string[]
  /** Headers repeat each other. What they share is read and changed once. */
  isShared: boolean
}

/** The user's own Word file, of which only words are changed. */
export class WordText {
  text: string
  /** How the last edit has cleaned the file, by the lines that asked for it. */
  cleaned: ReadonlyMap<string, string> = new Map()
  /** Lines of the last edit that began with the number which Word writes before them, and what was written. */
  renumbered: ReadonlyMap<string, string> = new Map()

  /** Where the last edit reads otherwise than it was written: how it reads now. */
  readsAs = ''

  /** Whether the last edit has brought, taken or moved so much that nobody knows how the pages look now. */
  isUnseen = false

  private constructor(
    private readonly file: OfficePackage,
    private readonly body: WordPart,
    private readonly besides: readonly Beside[],
    private readonly styles: string,
    private readonly numbering: string,
  ) {
    this.text = [body.text, ...besides.flatMap(({ title, lines }) => [title, ...lines])].join('\n')
  }

  /** Null for what is no Word file. */
  static async open(bytes: Buffer): Promise<WordText | null> {
    const file = await OfficePackage.open(bytes).catch(() => null)
    const main = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
    if (!file || !main) return null
    const links = await file.linksOf(main)
    const textOfKind = async (kind: string) => {
      const part = links.find(link => link.kind === kind)?.part
      return part ? file.text(part) : ''
    }
    const [styles, numbering] = [await textOfKind('styles'), await textOfKind('numbering')]
    const beside = async (title: string, kinds: readonly string[], isShared: boolean): Promise<Beside> => {
      const names = kinds.flatMap(kind => links.filter(link => link.kind === kind).map(({ part }) => part))
      const parts = await Promise.all([...new Set(names)].map(name => WordPart.read(file, name, styles)))
      const lines = parts.flatMap(({ lines }) => lines.map(({ text }) => text).filter(text => text.trim()))
      return { title, parts, lines: isShared ? edgeLines(lines) : lines, isShared }
    }
    const besides = [
      await beside(notesBegin(), ['footnotes', 'endnotes'], false),
      await beside(edgesBegin(), ['header', 'footer'], true),
    ]
    const body = await WordPart.read(file, main, styles)
    if (!body.xml.includes('<w:')) return null // with other prefixes, new words would not be understood
    return new WordText(
      file,
      body,
      besides.filter(({ lines }) => lines.length > 0),
      styles,
      numbering,
    )
  }

  /**
   * An edit in the words of the file: without the numbers that Word writes itself, which the model has read before the
   * lines, and without the stars and tables of Markdown.
   */
  inOwnWords(written: string, next: string): [old: string, next: string] {
    if (this.text.includes(written)) return [written, next]
    const old = withoutStars(written)
    if (old === next && old !== written) throw new ToolInputError(translate('加粗的字在 Word 文件里不能这样改回普通字'))
    const cells = withCellsAsRead(old, next)
    if (this.text.includes(cells[0])) return cells
    const { lines } = this.body
    const numbers = lineNumbers(lines, this.styles, this.numbering)
    const quoted = new Set<string>()
    const plain = old.split('\n').map(line => {
      for (const [i, number] of numbers.entries()) {
        const words = withoutNumber(line, number)
        const [start = ''] = /^[\p{L}\p{N}]*/u.exec(words ?? '') ?? []
        if (words === undefined || !lines[i]?.text.startsWith(start)) continue
        quoted.add(number)
        return words
      }
      return line
    })
    const withoutQuoted = (line: string) =>
      [...quoted].map(number => withoutNumber(line, number)).find(words => words !== undefined) ?? line
    const own = [plain.join('\n'), next.split('\n').map(withoutQuoted).join('\n')] as const
    if (this.text.includes(own[0])) return [...own]
    // Of LibreOffice's own files, the model has read rows with tabs between their cells.
    const asCells = (text: string) =>
      text.replace(/.*\t.*/g, row => (this.text.includes(row) ? row : row.replaceAll('\t', '\n')))
    return [asCells(own[0]), asCells(own[1])]
  }

  /** `wished` may also have lines that say how the file is to look. `revisions` show the changes in Word. */
  async rewrite(wished: string, revisions?: Revisions, kept?: Kept, pictures: NewPicture[] = []) {
    const { file, body } = this
    const next = pictures.reduce((text, { mark, sign }) => text.replaceAll(mark, sign), wished)
    const beside = this.text.split('\n').length - body.lines.length
    const keptInBody = kept && { ...kept, below: kept.below - beside }
    const orders = takeOrders(
      withWholeTables(next, kept ?? { above: 0, below: this.text.split('\n').length }),
      this.text,
    )
    const { text, looks, margins } = orders
    const [asked = '', ...besides] = this.divided(text)
    // A form feed on a line of its own speaks of the next one.
    const bold = new BoldWords(asked.replace(/^\f\n(?=[\s\S])/gm, '\f'), this.text)
    const own = bold.text
    const arranged = revisions ? body : body.arranged(own)
    const write = (text: string) => {
      const { styles, numbering, renumbered } = this
      const typed = new Map([...renumbered].map(([typed, words]) => [words, typed]))
      const written = arranged.withWords(text, revisions, keptInBody)
      return withNewLists(written, { styles, numbering, titles: titleStyles(styles), typed, revisions })
    }
    this.renumbered = new Map()
    const written = write(own)
    this.renumbered = this.doublyNumbered(written)
    const single = own
      .split('\n')
      .map(line => line.replace(/[^\f]+/, words => this.renumbered.get(words) ?? words))
      .join('\n')
    const made = this.renumbered.size > 0 ? write(single) : written
    const filled = withFilledControls(made.xml, body.xml)
    if (own !== body.text && filled === body.xml) {
      throw new ToolInputError(
        translate('Word 文件会和现在一样，没有改动：空单元格也占一行，去不掉；列表的编号由 Word 自己写'),
      )
    }
    this.readsAs = changedReading(single, filled, revisions !== undefined)
    const look = new Restyling(bold.markedIn(filled, single, revisions), readStyles(this.styles), revisions)
    for (const rule of looks) look.apply(rule)
    const whole = withMargins(`${look}`, margins)
    this.isUnseen = changedLooks(body.xml, whole) > fewLooks || pictures.length > 0
    await rewritePart(whole, pictures, arranged, file)
    const lists = (await file.linksOf(body.name)).find(({ kind }) => kind === 'numbering')?.part
    if (lists && made.numbering !== this.numbering) file.putXml(lists, made.numbering)
    for (const [i, beside] of this.besides.entries()) {
      for (const [part, text] of withLines(beside, (besides[i] ?? '').split('\n'))) {
        if (text === part.text) continue
        const bold = new BoldWords(text, this.text)
        const filled = withFilledControls(part.withWords(bold.text, revisions), part.xml)
        await rewritePart(bold.markedIn(filled, bold.text, revisions), pictures, part, file)
      }
    }
    this.cleaned = await cleanWord(file, body.name, orders)
    this.text = single + text.slice(asked.length)
    return file
  }

  /** New lines that begin with their own number would show it twice. */
  private doublyNumbered({ xml, numbering }: { xml: string; numbering: string }): Map<string, string> {
    const known = new Set(this.body.lines.map(({ text }) => text))
    const lines = numbering ? textLines(xml, 'w') : []
    const numbers = lineNumbers(lines, this.styles, numbering)
    return new Map(
      lines.flatMap(({ pieces }, i) => {
        const text = textOf(pieces)
        const words = withoutNumber(text, numbers[i])
        return words === undefined || known.has(text) ? [] : [[text, words]]
      }),
    )
  }

  /** A new text: that of the body, then what stands beside it. */
  private divided(text: string): string[] {
    const texts: string[] = []
    let rest = text
    for (const { title } of this.besides.toReversed()) {
      const at = `${rest}\n`.lastIndexOf(`\n${title}\n`)
      if (at < 0) throw new ToolInputError(translate('要留着这一行，只改它下面的文字：{0}', title))
      texts.unshift(rest.slice(at + title.length + 2))
      rest = rest.slice(0, at)
    }
    return [rest, ...texts]
  }
}

/** Lines that read otherwise than they were asked for, and those around them. Empty ones stay to be seen with `track`. */
function changedReading(asked: string, xml: string, isTracked: boolean): string {
  if (isTable(asked)) return ''
  const counts = (line: string) => !isTracked || line.trim() !== ''
  const wished = asked
    .replace(/(?<=[^\n])\f/g, '\n')
    .replaceAll('\f', '')
    .trimEnd()
    .split('\n')
    .filter(counts)
  const read = textLines(xml, 'w').map(({ pieces }) => textOf(pieces))
  const now = read.join('\n').trimEnd().split('\n').filter(counts)
  let [start, end] = [0, 0]
  const shorter = Math.min(wished.length, now.length)
  while (start < shorter && wished[start] === now[start]) start++
  if (start === wished.length && start === now.length) return ''
  while (end < shorter - start && wished.at(-1 - end) === now.at(-1 - end)) end++
  let [from, to] = [start - 2, now.length - end]
  while (from > 0 && !now[from]?.trim()) from--
  while (to < now.length && !now[to]?.trim()) to++
  return now.slice(Math.max(0, from), Math.min(to + 1, start + mostLines)).join('\n')
}

/** The model is told so many at most. */
const mostLines = 30

/** Even the smallest table has more paragraphs. */
const fewLooks = 4

/** How many paragraphs come, go or look different. Their words don't count. */
function changedLooks(before: string, after: string): number {
  const looksOf = (xml: string) => xml.replace(/<w:t(?:\s[^<>]*)?>[^<]*/g, '').split('</w:p>')
  return lineRuns(looksOf(before), looksOf(after)).reduce((sum, { t, count }) => sum + (t === ' ' ? 0 : count), 0)
}

/** The text that each part gets. A line that goes leaves its paragraph: a header or a note needs one. */
function withLines({ parts, lines, isShared }: Omit<Beside, 'title'>, next: readonly string[]): [WordPart, string][] {
  const texts = fatesOf(lines, next).map(({ next = '', above, added }) => [...above, next, ...added].join('\n'))
  const places = new Map(lines.map((text, i) => [text, i]))
  let at = 0
  return parts.map(part => {
    const now = part.lines.map(({ text }) => {
      const i = isShared ? places.get(text) : text.trim() ? at++ : undefined
      return i === undefined ? text : texts[i]
    })
    return [part, now.join('\n')]
  })
}
