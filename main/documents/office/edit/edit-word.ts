import { edgeLines, edgesBegin, notesBegin } from '../../../../shared/basics/word-count'
import { readStyles } from '../../../../shared/office/word-styles'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { OfficePackage } from '../../../shell/disk/office-package'
import { Restyling, withMargins } from '../restyle/restyle-word'
import { takeOrders } from '../restyle/word-orders'
import { cleanWord } from './clean-word'
import { fatesOf, type Kept } from './line-fates'
import type { Revisions } from './revisions'
import { withFilledControls } from './word-controls'
import { WordPart } from './word-part'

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

  private constructor(
    private readonly file: OfficePackage,
    private readonly body: WordPart,
    private readonly besides: readonly Beside[],
    private readonly styles: string,
  ) {
    this.text = [body.text, ...besides.flatMap(({ title, lines }) => [title, ...lines])].join('\n')
  }

  /** Null for what is no Word file. */
  static async open(bytes: Buffer): Promise<WordText | null> {
    const file = await OfficePackage.open(bytes).catch(() => null)
    const main = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
    if (!file || !main) return null
    const links = await file.linksOf(main)
    const stylesPart = links.find(({ kind }) => kind === 'styles')?.part
    const styles = stylesPart ? await file.text(stylesPart) : ''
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
    )
  }

  /** `next` may also have lines that say how the file is to look. `revisions` show the changes in Word. */
  async rewrite(next: string, revisions?: Revisions, kept?: Kept): Promise<OfficePackage> {
    const { file, body } = this
    const beside = this.text.split('\n').length - body.lines.length
    const keptInBody = kept && { ...kept, below: kept.below - beside }
    const orders = takeOrders(next, this.text)
    const { text, looks, margins } = orders
    const [own = '', ...besides] = this.divided(text)
    const arranged = revisions ? body : body.arranged(own)
    const look = new Restyling(
      withFilledControls(arranged.withWords(own, revisions, keptInBody), body.xml),
      readStyles(this.styles),
      revisions,
    )
    for (const rule of looks) look.apply(rule)
    file.putXml(body.name, withMargins(`${look}`, margins))
    for (const [i, beside] of this.besides.entries()) {
      for (const [part, text] of withLines(beside, (besides[i] ?? '').split('\n'))) {
        if (text !== part.text) file.putXml(part.name, withFilledControls(part.withWords(text, revisions), part.xml))
      }
    }
    this.cleaned = await cleanWord(file, body.name, orders)
    this.text = text
    return file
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
