/*
 * Changes looks inside the XML of an existing document by replacing pieces of the string, so all
 * else stays as it was. For each rule, apply reads the paragraphs afresh, picks those that are
 * meant, gathers changes for paragraph and run settings, and puts them in together. Start and end
 * are places in the string as it was read, so none may be used after xml has changed. Where a rule
 * names words, these first get runs of their own with a passing mark. Margins are changed apart
 * from this, section by section.
 */
import { textLines, textOf } from '../../../../shared/office/text-lines'
import type { WordStyle, WordStyles } from '../../../../shared/office/word-styles'
import { type Attributes, elementsIn } from '../../../../shared/office/write-xml'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import type { Revisions } from '../edit/revisions'
import { type Change, changed } from '../edit/text-pieces'
import { inOwnRuns } from '../edit/word-bold'
import type { Look, LookRule } from './word-orders'
import { attributesOf, type Properties, type Settings, settingsAt, withProperties } from './word-properties'

interface Run {
  settings: Settings
  /** How much stands in it. */
  length: number
  /** Whether it holds nothing but the words that a rule speaks of. */
  isMeant: boolean
}

/**
 * Start and end are places in the XML. The settings are those of its pPr, the runs are in the
 * order of the text.
 */
interface Paragraph {
  start: number
  end: number
  settings: Settings
  style: WordStyle
  runs: Run[]
  isInTable: boolean
}

/**
 * The lookahead keeps longer names such as w:pPr and w:rPr from being taken for w:p and w:r.
 */
const tags = /<(\/?)w:(p|r|tbl|txbxContent)(?=[\s/>])[^<>]*>/g
const titleName = /^(?:heading|title|subtitle|标题|副标题)/i
/** So many times the usual size, a text is a title. */
const larger = 1.15
/** It has this only while they get their look. */
const meantRun = '<w:r meant="">'
/**
 * Takes and gives half-points.
 */
type Sizes = (old: number) => number

const isInList = ({ xml }: Settings, { list }: WordStyle) => Boolean(list) || /<w:numPr\b/.test(xml)
/**
 * The run's own word counts first: a w:b with a value that turns it off beats a bold style.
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
  apply({ kinds, words, look }: LookRule): void {
    // Must come before the paragraphs are read, since it puts new runs in and moves every place
    // behind them.
    if (words !== undefined) this.xml = withOwnRuns(this.xml, words)
    const paragraphs = this.paragraphs()
    const usual = this.usualSize(paragraphs)
    // The set keeps the order of the document, and isOf relies on this to know the first title.
    const titles = new Set(paragraphs.filter(one => this.isTitle(one, usual)))
    const found = paragraphs.filter(one =>
      words === undefined ? kinds.some(kind => isOf(kind, one, titles)) : one.runs.some(({ isMeant }) => isMeant),
    )
    // Paragraphs without runs have no words to change, so finding only such ones counts as finding
    // nothing.
    if (!found.some(({ runs }) => runs.length > 0)) {
      throw new ToolInputError(translate('这个文件里没有 {0}。全文用 body', kinds.join(', ')))
    }
    const isForBody = kinds.includes('body')
    // A fixed size wins over a factor. With 24 as usual size, titles begin above 27.6: body with
    // size 28 turns 24 into 28 but leaves 32 as it is. A factor of 1.5 turns 24 into 36.
    const { size, times } = look
    // What is larger than the usual text stays so, unless it is spoken of.
    const sizes: Sizes | undefined = size
      ? old => (isForBody && old > usual * larger ? Math.max(old, size) : size)
      : times
        ? old => Math.round(old * times)
        : undefined
    const changes = found.flatMap(paragraph => {
      const isText = !titles.has(paragraph) && !paragraph.isInTable
      const fitting = isForBody || kinds.includes('p') ? fittingLook(look, paragraph, isText) : look
      const meant = paragraph.runs.filter(({ isMeant }) => isMeant || words === undefined)
      const runs = meant.map(({ settings }) => this.textLook(settings, look, paragraph, sizes))
      // Runs with nothing in them don't count. When only some of the words are meant, the
      // paragraph's own mark keeps its look, and just the alignment, spacing and the like are
      // changed.
      const isWhole = paragraph.runs.every(run => run.length === 0 || meant.includes(run))
      return [
        isWhole
          ? this.paragraphLook(paragraph, fitting, sizes)
          : this.paragraphLook(paragraph, { ...fitting, text: {} }, undefined),
        ...runs,
      ]
    })
    // The marks go before anyone reads the XML, since Word knows no such attribute.
    this.xml = changed(this.xml, changes).replaceAll(meantRun, '<w:r>')
  }

  private textLook({ start, end, xml }: Settings, look: Look, { style }: Paragraph, sizes: Sizes | undefined): Change {
    const size = sizes?.(this.sizeIn(xml, style))
    // szCs is the size for complex scripts, which Word keeps apart from sz.
    const properties = { ...look.text, ...(size && { sz: { 'w:val': size }, szCs: { 'w:val': size } }) }
    const isSame = Object.keys(properties).length === 0
    return { start, end, markup: isSame ? xml : withProperties('rPr', xml, properties, this.revisions) }
  }

  /** Its mark looks like its words: so does the number of a list. */
  private paragraphLook(paragraph: Paragraph, look: Look, sizes: Sizes | undefined): Change {
    const { start, end, xml } = paragraph.settings
    const properties: Properties = { ...look.paragraph }
    const { ind } = properties
    // An indent counted in letters also needs a length, which depends on the size the text will
    // have. 200 is two letters; at 24 half-points that makes 2 * 10 * 24 = 480 twentieths of a
    // point.
    if (ind && typeof ind === 'object' && ind['w:firstLineChars']) {
      const size = this.sizeIn(paragraph.runs[0]?.settings.xml ?? '', paragraph.style)
      const letters = Number(ind['w:firstLineChars']) / 100
      properties.ind = { ...ind, 'w:firstLine': Math.round(letters * 10 * (sizes?.(size) ?? size)) }
    }
    // Takes the outer pPr tags off, so that the rPr is looked for among its direct children.
    const mark = elementsIn(xml.replace(/^<[^<>]*>|<\/[^<>]*>$/g, '')).find(part => part.startsWith('<w:rPr')) ?? ''
    const { markup } = this.textLook({ start, end, xml: mark }, look, paragraph, sizes)
    // Left out when nothing changed, so no needless rPr is written.
    if (markup !== mark) properties.rPr = markup
    const isSame = Object.keys(properties).length === 0
    return { start, end, markup: isSame ? xml : withProperties('pPr', xml, properties, this.revisions) }
  }

  /** Half-points. */
  private sizeIn(settings: string, style: WordStyle): number {
    // The run's own size comes first, then that of its character style, of the paragraph's style
    // and of the document. A missing one gives NaN, which falls through to the next.
    const own = Number(valueIn(settings, 'sz') ?? this.styles.resolve(valueIn(settings, 'rStyle')).size)
    return own || style.size || this.styles.defaultSize
  }

  /** That of most of the text. */
  private usualSize(paragraphs: readonly Paragraph[]): number {
    const lengths = new Map<number, number>()
    for (const { runs, style } of paragraphs) {
      // Sizes are weighed by how much stands in them, not by the number of runs. Titles known by
      // their style are left out, as they would distort a short text.
      for (const { settings, length } of titleName.test(style.name) ? [] : runs) {
        const size = this.sizeIn(settings.xml, style)
        lengths.set(size, (lengths.get(size) ?? 0) + length)
      }
    }
    return [...lengths].sort((one, other) => other[1] - one[1])[0]?.[0] ?? this.styles.defaultSize
  }

  private isTitle({ settings, style, runs, isInTable }: Paragraph, usual: number): boolean {
    if (titleName.test(style.name) || /<w:outlineLvl\b/.test(settings.xml)) return true
    // Bold lines in tables and lists are common and are no titles, unless a style or an outline
    // level has said so above.
    if (isInTable || isInList(settings, style)) return false
    const own = runs.filter(({ length }) => length > 0)
    // Every run that holds something must be bold or large; a single plain one makes it usual
    // text.
    return (
      own.length > 0 &&
      own.every(({ settings: { xml } }) => isBold(xml, style) || this.sizeIn(xml, style) > usual * larger)
    )
  }

  private paragraphs(): Paragraph[] {
    const { xml } = this
    const found: Paragraph[] = []
    // A stack, because a text box puts paragraphs inside a paragraph.
    const open: Paragraph[] = []
    const around: string[] = []
    let run: Run | undefined
    for (const { index, 0: tag, 1: closes, 2: name = '' } of xml.matchAll(tags)) {
      const end = index + tag.length
      // An element closed in itself has no closing tag to come, so it would stay on the stack.
      if (tag.endsWith('/>')) continue
      if (name === 'p' && !closes) {
        const settings = settingsAt(xml, end, 'pPr')
        const style = this.styles.resolve(valueIn(settings.xml, 'pStyle'))
        // Only the nearest container counts: a paragraph in a text box inside a table is not in
        // the table.
        const paragraph = { start: index, end, settings, style, runs: [], isInTable: around.at(-1) === 'tbl' }
        open.push(paragraph)
        found.push(paragraph)
      } else if (name === 'p') {
        const paragraph = open.pop()
        if (paragraph) paragraph.end = end
      } else if (name === 'r') {
        // The length counts markup too, which is enough to weigh runs and to tell empty ones. A
        // run around a text box with runs in it keeps 0, since the inner ones have taken its place
        // in this variable.
        if (closes && run) run.length = index - run.settings.end
        run = closes ? undefined : { settings: settingsAt(xml, end, 'rPr'), length: 0, isMeant: tag === meantRun }
        if (run) open.at(-1)?.runs.push(run)
      } else if (closes) around.pop()
      else around.push(name)
    }
    return found
  }
}

/** Beside another one, it is a part of a longer word. */
const letter = String.raw`[[\p{L}\p{N}]--\p{Script=Han}]`

function withOwnRuns(xml: string, words: string): string {
  // Signs with a meaning in patterns are escaped, and any white space matches any other, so a line
  // break between two words does no harm.
  const letters = words.replace(/[\^$.*+?()[\]{}|/]/g, String.raw`\$&`).replace(/\s+/g, String.raw`\s+`)
  // The word art is not found within part, because a letter stands before it. Chinese characters
  // don't count as letters here, as no spaces divide their words, so they are found anywhere.
  const pattern = new RegExp(`(?:(?<!${letter})|(?!${letter}))${letters}(?:(?!${letter})|(?<!${letter}))`, 'gv')
  const changes = textLines(xml, 'w').flatMap(({ pieces }) => {
    const line = textOf(pieces)
    // Places are counted from the end of the line: in a line of 20, three letters at 5 go from 15
    // to 12.
    const places = Array.from(line.matchAll(pattern), ({ index, 0: found }) => {
      return { from: line.length - index, to: line.length - index - found.length }
    })
    return places.length > 0 ? inOwnRuns(xml, pieces, places, settings => meantRun + settings) : []
  })
  return changed(xml, changes)
}

/** Who speaks of the whole text doesn't want titles, lists and what is in the middle pushed in or stretched. */
function fittingLook(look: Look, { settings, style, runs }: Paragraph, isText: boolean): Look {
  const { ind, jc, ...others } = look.paragraph
  const isAside = /^(?:center|right|end)$/.test(valueIn(settings.xml, 'jc') ?? style.align ?? '')
  const isUsual = isText && !isAside
  // Empty paragraphs get no indent either.
  const isPushed = ind && isUsual && !isInList(settings, style) && runs.length > 0
  // Titles, tables and what is already centred or right still follow left, center or right, but
  // are not justified.
  const isAligned = jc && (isUsual || (jc as Attributes)['w:val'] !== 'both')
  return { ...look, paragraph: { ...others, ...(isPushed && { ind }), ...(isAligned && { jc }) } }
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
  // What is no level is body, which takes in everything, or a word for headings, which takes in
  // all titles.
  if (!level) return kind === 'body' || isTitle
  const [, own] = /^(?:heading|标题) ?(\d)/i.exec(style.name) ?? []
  // The number in the style's name decides. Without one, the first title is h1 and the others are
  // h2, so h3 to h6 are found by style alone.
  return isTitle && level === (own ?? (paragraph === first ? '1' : '2'))
}

const sides = { 'w:top': 1440, 'w:right': 1440, 'w:bottom': 1440, 'w:left': 1440 }
const usualMargins: Attributes = { ...sides, 'w:header': 720, 'w:footer': 720, 'w:gutter': 0 }

/** Gives all sections other margins. What stands in a margin would push the text away. */
export function withMargins(xml: string, margins: Attributes): string {
  if (Object.keys(margins).length === 0) return xml
  // A document without any section gets an empty one at the end of its body, where the margins can
  // stand.
  const whole = xml.includes('<w:sectPr') ? xml : xml.replace(/(?=<\/w:body>)/, '<w:sectPr/>')
  const changes = [...whole.matchAll(/<w:sectPr(?=[\s/>])/g)].map(({ index }): Change => {
    const { start, end, xml: section } = settingsAt(whole, index, 'sectPr')
    // Later ones win: the usual margins, then those of the section, then the new ones. So sides
    // that are not named keep their measure.
    const now = { ...usualMargins, ...attributesOf(/<w:pgMar\b[^<>]*>/.exec(section)?.[0]), ...margins }
    // Header and footer may begin at most halfway into the margin: with a top of 567, a distance
    // of 720 becomes 284.
    const inside = (edge: string, side: string) => Math.min(Number(now[edge]), Math.round(Number(now[side]) / 2))
    const edges = { 'w:header': inside('w:header', 'w:top'), 'w:footer': inside('w:footer', 'w:bottom') }
    return { start, end, markup: withProperties('sectPr', section, { pgMar: { ...now, ...edges } }) }
  })
  return changed(whole, changes)
}
