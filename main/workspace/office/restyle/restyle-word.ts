/*
 * Rewrites the look of words and paragraphs directly in the XML string of a Word document. Each
 * pass scans that string into paragraphs and runs that remember their offsets, works out new
 * markup for their settings, and splices the changes in together. `apply` picks paragraphs by
 * kind, while `mark` puts looks on character ranges of the file's text. The string is the shared
 * state: both methods replace it at their end, so offsets taken before a call, such as the pieces
 * handed to `mark`, no longer fit after it.
 */
import type { WordStyle, WordStyles } from '../../../../shared/office/word-styles'
import { elementsIn } from '../../../../shared/office/write-xml'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../tool-failure'
import type { Revisions } from '../edit/revisions'
import { type Change, changed, type Piece, textOf } from '../edit/text-pieces'
import { wordMarkup } from '../edit/word-paragraphs'
import type { Look } from './wished-look'
import { type Properties, type Settings, settingsAt, withProperties } from './word-properties'
import type { Marked, WordRule } from './word-wishes'

interface Run {
  settings: Settings
  /** How much stands in it. */
  length: number
}

interface Paragraph {
  start: number
  /**
   * Holds the end of the opening tag at first, and moves behind the closing tag once the scan
   * meets it.
   */
  end: number
  settings: Settings
  style: WordStyle
  runs: Run[]
  isInTable: boolean
}

/**
 * The lookahead demands a space, slash or bracket after the name, so `<w:pPr>` and `<w:rPr>` don't
 * count as paragraphs or runs.
 */
const tags = /<(\/?)w:(p|r|tbl|txbxContent)(?=[\s/>])[^<>]*>/g
/**
 * A run with nothing but settings. Settings that contain an older `<w:rPr>` inside don't match, so
 * such a run stays.
 */
const emptyRun = /<w:r(?:\s[^<>]*)?>(?:<w:rPr>(?:<(?!\/?w:rPr\b)[^<>]*>)*<\/w:rPr>)?<\/w:r>/g
const titleName = /^(?:heading|title|subtitle|标题|副标题)/i
/** So many times the usual size, a text is a title. */
const larger = 1.15
/** So many lines away, a line may stand that is looked for. */
const farthest = 200
/** What would hide the look of a title's style. */
const plain: Properties = { sz: null, szCs: null, b: null, bCs: null, color: null, rFonts: null }

const noneOf = (kinds: string) =>
  translate('这个文件里没有 {0}。请给那些文字本身加上 <b> 或 <span style="…"> 这样的标签，全文用 body', kinds)

type Sizes = (old: number) => number

/**
 * In half-points, and at least 2. With `times` 1.2 and `plus` 0, an old 24 gives 28.8, so 29; with
 * `times` 0 and `plus` 32, the old size no longer matters.
 */
const sizesOf = ({ size }: Look): Sizes | undefined =>
  size && (old => Math.max(2, Math.round(old * size.times) + size.plus))
const isInList = ({ xml }: Settings, { list }: WordStyle) => Boolean(list) || /<w:numPr\b/.test(xml)
/**
 * A run's own `<w:b w:val="0"/>` beats a bold style, which is why the style counts only if the run
 * has no such element.
 */
const isBold = (settings: string, style: WordStyle) =>
  /<w:b(?:\s+w:val="(?:1|true|on)")?\s*\/>/.test(settings) || (style.bold === true && !/<w:b /.test(settings))
const valueIn = (xml: string, name: string) => new RegExp(`<w:${name} w:val="([^"]*)"`).exec(xml)?.[1]

/** Gives the words and paragraphs of the user's own Word file another look. */
export class Restyling {
  constructor(
    private xml: string,
    private readonly styles: WordStyles,
    private readonly revisions?: Revisions,
  ) {}

  toString(): string {
    return this.xml
  }

  /** Direct looks that stand in the way go; others stay. */
  apply({ kinds, look }: WordRule): void {
    const paragraphs = this.paragraphs()
    const usual = this.usualSize(paragraphs)
    // The set keeps document order; `isOf` relies on that when it takes the first entry as the
    // main title.
    const titles = new Set(paragraphs.filter(one => this.isTitle(one, usual)))
    const found = paragraphs.filter(one => kinds.some(kind => isOf(kind, one, titles)))
    // Paragraphs without runs don't count as a find, so a rule that meets only empty lines fails
    // with a message instead of changing nothing.
    if (!found.some(({ runs }) => runs.length > 0)) {
      throw new ToolInputError(noneOf(kinds.join(', ')))
    }
    const isForBody = kinds.includes('body')
    // One absolute size for the whole text would flatten its titles, so this case weighs each old
    // size against the usual one.
    const isFixed = isForBody && look.size?.times === 0
    const sizes = isFixed ? this.sizesBeside(look.size?.plus ?? 0, usual, paragraphs) : sizesOf(look)
    const isForAll = isForBody || kinds.includes('p')
    const changes = found.flatMap(paragraph => {
      // Runs get the unreduced look, because `fittingLook` leaves out paragraph settings only.
      const fitting = isForAll ? fittingLook(look, paragraph, !titles.has(paragraph) && !paragraph.isInTable) : look
      const runs = paragraph.runs.map(({ settings }) => this.textLook(settings, look, paragraph, sizes))
      return [this.paragraphLook(paragraph, fitting, true, sizes), ...runs]
    })
    // The offsets belong to the XML as it was scanned, so nothing may be written before the last
    // change is worked out.
    this.xml = changed(this.xml, changes)
  }

  /** `text` is what the file says now, and `lines` where it stands. */
  mark(
    text: string,
    marked: readonly Marked[],
    lines: readonly Piece[][],
    pictures: ReadonlyMap<Marked, string>,
  ): void {
    if (marked.length === 0) return
    const paragraphs = this.paragraphs()
    const changes = new Map<Paragraph | number, Change>()
    let [at, place] = [0, 0]
    // `at` walks through the file's lines and `place` through the characters of `text`. A line
    // that isn't found leaves `at` where it was, so the next one searches from the same spot.
    for (const line of text.split('\n')) {
      // Paragraphs that go are still there when the changes are tracked.
      const near = lines.slice(at, at + farthest).findIndex(pieces => textOf(pieces) === line)
      at += near + 1
      let from = place
      // The one more is for the line break: after a first line of 2 characters, the second starts
      // at 3.
      place += line.length + 1
      const own = marked.filter(({ start, end }) => start < place && end >= from)
      if (near < 0 || own.length === 0) continue
      for (const piece of lines[at - 1] ?? []) {
        // Stricter than the choice for the line: a mark has to share at least one character with
        // the piece.
        const parts = own.filter(({ start, end }) => start < from + piece.text.length && end > from)
        // Paragraphs in a text box lie within another one and are found after it, so the last
        // match is the innermost.
        const paragraph = paragraphs.findLast(({ start, end }) => start < piece.start && end > piece.start)
        const run = paragraph?.runs.findLast(({ settings }) => settings.end <= piece.start)
        const [first] = parts
        if (paragraph && run && first) {
          const markup = this.markedPiece(
            piece,
            from,
            parts,
            look => this.textLook(run.settings, look, paragraph).markup,
            run,
            pictures,
          )
          changes.set(piece.start, { start: piece.start, end: piece.end, markup })
          // The map holds one change for each paragraph, so two never compete for the same
          // settings; a later piece with such a look replaces that of an earlier one.
          const look = parts
            .map(({ look }) => look)
            .find(({ paragraph, heading }) => heading || Object.keys(paragraph).length > 0)
          if (look) changes.set(paragraph, this.paragraphLook(paragraph, look, false))
        }
        from += piece.text.length
      }
    }
    // Splitting leaves runs without content where a mark touches the edge of its piece; they are
    // removed here.
    this.xml = changed(this.xml, [...changes.values()]).replace(emptyRun, '')
  }

  /** Its run ends where another look begins, and goes on behind it. */
  private markedPiece(
    { start: at, end, text }: Piece,
    from: number,
    parts: readonly Marked[],
    lookOf: (look: Look) => string,
    { settings }: Run,
    pictures: ReadonlyMap<Marked, string>,
  ): string {
    // An untouched piece keeps its own markup; only a cut one is written anew from its text.
    const cut = (first: number, last: number) =>
      first === 0 && last === text.length ? this.xml.slice(at, end) : wordMarkup(text.slice(first, last))
    let [markup, done] = ['', 0]
    for (const part of parts) {
      const { start, end, look } = part
      // Offsets within the piece. For `abcdef` at 10 and a mark from 12 to 14, this gives 2 and 4:
      // `ab` stays in the old run, `cd` gets its own, and `ef` goes on in a third with the old
      // settings. The marks must come in order and not overlap, since `done` just moves on to each
      // end.
      const [first, last] = [Math.max(0, start - from), Math.min(text.length, end - from)]
      markup += `${cut(done, first)}</w:r><w:r>${lookOf(look)}${pictures.get(part) ?? cut(first, last)}</w:r><w:r>${settings.xml}`
      done = last
    }
    return markup + (done < text.length ? cut(done, text.length) : '')
  }

  private textLook(settings: Settings, look: Look, { style }: Paragraph, sizes = sizesOf(look)): Change {
    const { start, end, xml } = settings
    // Wished properties come after those of `plain`, so a heading with a colour of its own keeps
    // that colour.
    const properties: Properties = { ...(look.heading && plain), ...look.text }
    // Starts from the size in effect, so a factor also works on a run that takes its size from a
    // style.
    const size = sizes?.(this.sizeIn(xml, style))
    if (size) Object.assign(properties, { sz: { 'w:val': size }, szCs: { 'w:val': size } })
    const isSame = Object.keys(properties).length === 0
    return { start, end, markup: isSame ? xml : withProperties('rPr', xml, properties, this.revisions) }
  }

  /** With `all`, its mark looks like its words: so does the number of a list. */
  private paragraphLook(paragraph: Paragraph, look: Look, all: boolean, sizes?: Sizes): Change {
    const { start, end, xml } = paragraph.settings
    const properties: Properties = { ...look.paragraph }
    const { ind } = properties
    if (ind && typeof ind === 'object' && ind['w:firstLineChars']) {
      const size = this.sizeIn(paragraph.runs[0]?.settings.xml ?? '', paragraph.style)
      // `w:firstLineChars` counts hundredths of a letter, and a half-point is 10 twips. For 200
      // and a new size of 24, the indent is 2 * 10 * 24 = 480 twips. The first run's size stands
      // for the paragraph.
      const letters = Number(ind['w:firstLineChars']) / 100
      properties.ind = { ...ind, 'w:firstLine': Math.round(letters * 10 * ((sizes ?? sizesOf(look))?.(size) ?? size)) }
    }
    const title = look.heading && this.styles.named(`heading ${look.heading}`)
    if (look.heading && !title) throw new ToolInputError(noneOf(`h${look.heading}`))
    if (title) properties.pStyle = { 'w:val': title }
    if (all) {
      // The outer tags of the paragraph's settings are cut off to get at their direct children,
      // one of which may be the settings of the paragraph mark.
      const mark = elementsIn(xml.replace(/^<[^<>]*>|<\/[^<>]*>$/g, '')).find(part => part.startsWith('<w:rPr')) ?? ''
      const { markup } = this.textLook({ start, end, xml: mark }, look, paragraph, sizes)
      if (markup !== mark) properties.rPr = markup
    }
    const isSame = Object.keys(properties).length === 0
    return { start, end, markup: isSame ? xml : withProperties('pPr', xml, properties, this.revisions) }
  }

  /** Half-points. */
  private sizeIn(settings: string, style: WordStyle): number {
    // The run's own size comes first, then its character style, its paragraph style and the
    // document's default. A missing number becomes NaN and falls through.
    const own = Number(valueIn(settings, 'sz') ?? this.styles.resolve(valueIn(settings, 'rStyle')).size)
    return own || style.size || this.styles.defaultSize
  }

  /** That of most of the text. */
  private usualSize(paragraphs: readonly Paragraph[]): number {
    // Weighs each size by the length of the markup in its runs. Paragraphs with a title style are
    // left out; with equal weights the size met first wins, and without runs the default holds.
    const lengths = new Map<number, number>()
    for (const { runs, style } of paragraphs) {
      for (const { settings, length } of titleName.test(style.name) ? [] : runs) {
        const size = this.sizeIn(settings.xml, style)
        lengths.set(size, (lengths.get(size) ?? 0) + length)
      }
    }
    return [...lengths].sort((one, other) => other[1] - one[1])[0]?.[0] ?? this.styles.defaultSize
  }

  /** Larger texts stay as they are while they are still larger; else they grow with the others. */
  private sizesBeside(wished: number, usual: number, paragraphs: readonly Paragraph[]): Sizes {
    const sizes = paragraphs.flatMap(({ runs, style }) => runs.map(({ settings }) => this.sizeIn(settings.xml, style)))
    // With a usual 24 and a wished 28, a 36 stays, as it exceeds 28 * 1.15 = 32.2. With a wished
    // 32 the limit is 36.8, so the 36 grows to 36 * 32 / 24 = 48.
    const stay = sizes.every(size => size <= usual * larger || size >= wished * larger)
    return old => (old <= usual * larger ? wished : stay ? old : Math.round((old * wished) / usual))
  }

  /**
   * A style name or an outline level settles it. Otherwise the look decides: outside tables and
   * lists, each run with content must be bold or clearly larger than usual, so one bold word in a
   * sentence makes no title.
   */
  private isTitle({ settings, style, runs, isInTable }: Paragraph, usual: number): boolean {
    if (titleName.test(style.name) || /<w:outlineLvl\b/.test(settings.xml)) return true
    if (isInTable || isInList(settings, style)) return false
    const own = runs.filter(({ length }) => length > 0)
    return (
      own.length > 0 &&
      own.every(({ settings: { xml } }) => isBold(xml, style) || this.sizeIn(xml, style) > usual * larger)
    )
  }

  private paragraphs(): Paragraph[] {
    const { xml } = this
    const found: Paragraph[] = []
    const open: Paragraph[] = []
    // Tables and text boxes around the current spot. Only the innermost counts, so a text box
    // inside a table cell isn't table text.
    const around: string[] = []
    let run: Run | undefined
    for (const { index, 0: tag, 1: closes, 2: name = '' } of xml.matchAll(tags)) {
      const end = index + tag.length
      if (tag.endsWith('/>')) continue
      if (name === 'p' && !closes) {
        const settings = settingsAt(xml, end, 'pPr')
        const style = this.styles.resolve(valueIn(settings.xml, 'pStyle'))
        const paragraph = { start: index, end, settings, style, runs: [], isInTable: around.at(-1) === 'tbl' }
        open.push(paragraph)
        found.push(paragraph)
      } else if (name === 'p') {
        const paragraph = open.pop()
        if (paragraph) paragraph.end = end
      } else if (name === 'r') {
        // Measured in characters of markup, not of visible text. A run around a text box keeps 0,
        // since the runs inside take over the variable.
        if (closes && run) run.length = index - run.settings.end
        run = closes ? undefined : { settings: settingsAt(xml, end, 'rPr'), length: 0 }
        if (run) open.at(-1)?.runs.push(run)
      } else if (closes) around.pop()
      else around.push(name)
    }
    return found
  }
}

/** Without what one doesn't mean who speaks of the whole text: to push in a title, or to move what is in the middle. */
function fittingLook(look: Look, { settings, style, runs }: Paragraph, isText: boolean): Look {
  const { ind, jc, ...others } = look.paragraph
  const side = valueIn(settings.xml, 'jc') ?? style.align
  const isAside = side === 'center' || side === 'right' || side === 'end'
  const isList = isInList(settings, style)
  const isPushed = ind && isText && !isAside && !isList && runs.length > 0
  // Justifying the whole text leaves centred and right-aligned paragraphs alone; any other
  // alignment is applied to them, too.
  const isMoved = jc && !(isAside && typeof jc === 'object' && jc['w:val'] === 'both')
  return { ...look, paragraph: { ...others, ...(isPushed && { ind }), ...(isMoved && { jc }) } }
}

/** Where no style says what a title is, the first one is that of the whole text. */
function isOf(kind: string, paragraph: Paragraph, titles: ReadonlySet<Paragraph>): boolean {
  const { settings, style, isInTable } = paragraph
  const isTitle = titles.has(paragraph)
  if (kind === 'p') return !isTitle && !isInTable
  if (kind === 'li') return isInList(settings, style)
  if (kind === 'table') return isInTable
  const [first] = titles
  if (kind === 'title') return /^(?:title|标题)$/i.test(style.name) || paragraph === first
  const level = /^h(\d)$/.exec(kind)?.[1]
  // What remains here without a digit is `body`, which fits each paragraph, or a word for titles
  // in general.
  if (!level) return kind === 'body' || isTitle
  // `heading 2` counts as `h2`. A title whose style has no number is `h1` if it is the first in
  // the document, else `h2`.
  const [, own] = /^(?:heading|标题) ?(\d)/i.exec(style.name) ?? []
  return isTitle && level === (own ?? (paragraph === first ? '1' : '2'))
}
