/*
 * Reads what one block holds into paragraphs of text runs, and collects on the way the objects
 * among the words, the boxes behind them and the places of the lines. `readChildren` and
 * `readElement` call each other down the tree, and all text passes through `add`, which writes to
 * the last paragraph. What CSS doesn't inherit, such as an underline, travels in `around`, which
 * is set before an element's children are read and put back after. `paragraphs` gives the result
 * once the reading is done.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import { type Box, markedWords, type TextRun } from '../../../../shared/slides/elements'
import type { FontTriple } from '../../../../shared/slides/fonts'
import { runsText } from '../../../../shared/slides/paragraphs'
import { twoDecimals } from '../../../../shared/slides/paths'
import { boxOfRect, sum } from '../pieces/geometry'
import type { Layer } from '../pieces/shapes'
import { lengthIn, parseCssColor } from '../values/css-paint'
import { boxElements } from './boxes'
import { fragmentsOf } from './lines'
import {
  borderBox,
  faceOf,
  fontSizeOf,
  hasWords,
  type Inherited,
  isBold,
  isElement,
  isInlineLevel,
  isText,
  marks,
  paintsLetters,
  type Reading,
  type Style,
  textColorOf,
} from './reading'

/**
 * One em, a half and a quarter. The collapsing of spaces below matches only the plain ones, so
 * these survive it.
 */
const emSpace = '\u2003'
const enSpace = '\u2002'
const quarterSpace = '\u2005'

/** Spaces that take so much room, to a quarter of the font size. */
function roomFor(ems: number): string {
  // 1.8 ems round to 7 quarters, which become one em, one en and one quarter space. A negative
  // width, as from a negative margin, gives no space at all.
  const quarters = Math.max(0, Math.round(4 * ems))
  return emSpace.repeat(quarters >> 2) + enSpace.repeat((quarters >> 1) % 2) + quarterSpace.repeat(quarters % 2)
}

type AroundWords = Pick<TextRun, 'underline' | 'strike' | 'script'>

const transforms: Record<string, (text: string) => string> = {
  uppercase: text => text.toUpperCase(),
  lowercase: text => text.toLowerCase(),
  // A letter after a letter, a digit or an apostrophe stays as it is, so "don't" becomes "Don't"
  // and "3rd" doesn't change.
  capitalize: text => text.replace(/(?<![\p{L}\p{N}'’])\p{L}/gu, letter => letter.toUpperCase()),
}

/** Goes through what one block holds and collects it as paragraphs of runs. */
export class RunReader {
  /** The block's own. A run says only how it differs. */
  readonly look: { size: number; color: string; face: FontTriple }
  readonly highlights: Layer[] = []
  readonly objects: Layer[] = []
  /** Where the words stand: a box for each piece of a line. */
  readonly fragments: Box[] = []
  /**
   * Never empty: the last paragraph is the one being written, and a break opens the next.
   */
  private readonly paras: TextRun[][] = [[]]
  /**
   * `pre-line` keeps line breaks but collapses spaces, hence two flags.
   */
  private readonly keepsBreaks: boolean
  private readonly keepsSpaces: boolean
  /** What holds for all words in an element, although the elements in it don't inherit it. */
  private around: AroundWords

  constructor(
    style: Style,
    private readonly own: Inherited,
    private readonly reading: Reading,
    private readonly readObject: (object: Element) => Layer,
  ) {
    this.look = {
      size: fontSizeOf(style),
      color: textColorOf(style) ?? reading.theme.text,
      face: faceOf(style, reading),
    }
    this.around = aroundWords(style)
    this.keepsBreaks = style.whiteSpace.startsWith('pre')
    this.keepsSpaces = this.keepsBreaks && style.whiteSpace !== 'pre-line'
    // Has to come last, as `add` needs `look`, `around` and `keepsSpaces`. An indent of 32 at a
    // font size of 16 becomes two em spaces.
    this.add(roomFor(lengthIn(style.textIndent) / this.look.size), style)
  }

  readChildren(holder: Element, except?: Element): void {
    const style = getComputedStyle(holder)
    for (const node of holder.childNodes) {
      if (isText(node)) this.readText(node, style)
      else if (isElement(node) && node !== except) this.readElement(node, style)
    }
  }

  /** The paragraphs from the first that has words to the last. */
  paragraphs(): TextRun[][] {
    const isWritten = (runs: TextRun[]) => runsText(runs).trim() !== ''
    // Without any words both searches give -1, so the slice runs from 0 to 0 and is empty. Blank
    // paragraphs between written ones stay.
    const kept = this.paras.slice(Math.max(0, this.paras.findIndex(isWritten)), this.paras.findLastIndex(isWritten) + 1)
    if (this.keepsSpaces) return kept
    return kept.map(runs =>
      runs
        .map((run, i) => (i === runs.length - 1 ? { ...run, text: run.text.replace(/ $/, '') } : run))
        .filter(run => run.text),
    )
  }

  private readText(node: Text, style: Style): void {
    const transform = lookUp(transforms, style.textTransform) ?? String
    // Where breaks are kept, each newline in the text starts a paragraph, just as a `br` does.
    for (const [i, piece] of (this.keepsBreaks ? node.data.split('\n') : [node.data]).entries()) {
      if (i > 0) this.paras.push([])
      this.add(transform(this.keepsSpaces ? piece : piece.replace(/[ \t\n\r\f]+/g, ' ')), style)
    }
    if (node.data.trim()) this.fragments.push(...fragmentsOf(node))
  }

  private readElement(element: Element, holder: Style): void {
    const style = getComputedStyle(element)
    if (style.display === 'none' || style.visibility === 'hidden') return
    if (element.localName === 'br') this.paras.push([])
    else if (isObject(element)) {
      // An object leaves a gap in the text as wide as itself with its margins, measured in the
      // font size around it: 24 wide with margins of 4 at size 16 leaves two em spaces.
      this.objects.push(this.readObject(element))
      const ems = (borderBox(element).w + lengthIn(style.marginLeft) + lengthIn(style.marginRight)) / fontSizeOf(holder)
      this.add(roomFor(ems), holder)
    } else {
      const own = { ...this.own, opacity: this.own.opacity * Number(style.opacity) }
      // A span that wraps has one rectangle for each line, and so gets one box behind each piece.
      for (const piece of element.getClientRects())
        this.highlights.push(boxElements(element, boxOfRect(piece), markedWords, own, this.reading))
      // Added before `around` changes, and its counterpart after it is put back, so that the
      // element's own underline doesn't run under its margin and padding.
      this.add(sideSpace('left', style), holder)
      const outer = this.around
      this.around = { ...outer, ...aroundWords(style) }
      this.readChildren(element)
      this.around = outer
      this.add(sideSpace('right', style), holder)
    }
  }

  /** Only plain spaces collapse: the wide ones keep room for something. */
  private add(written: string, style: Style): void {
    // Text at the start of a paragraph, or after a plain space, loses one leading space, also when
    // that space ended another element.
    const runs = this.paras.at(-1) ?? []
    const last = runs.at(-1)
    const afterSpace = !this.keepsSpaces && (!last || last.text.endsWith(' '))
    const text = afterSpace ? written.replace(/^ /, '') : written
    if (!text) return
    const run = { text, ...this.differences(style) }
    // Joins neighbours that differ in nothing but their text. The comparison as JSON depends on
    // the order of the keys, so `differences` has to build them in one fixed order.
    if (last && JSON.stringify({ ...last, text }) === JSON.stringify(run)) last.text += text
    else runs.push(run)
  }

  private differences(style: Style): Omit<TextRun, 'text'> {
    const { look, around } = this
    const [size, color, face] = [fontSizeOf(style), textColorOf(style), faceOf(style, this.reading)]
    return {
      ...(isBold(style) && { bold: true }),
      ...(style.fontStyle !== 'normal' && { italic: true }),
      ...(color && color !== look.color && { color }),
      ...(Math.abs(size - look.size) > 0.2 && { size: twoDecimals(around.script ? size / 0.7 : size) }),
      ...((face.latin !== look.face.latin || face.ea !== look.face.ea) && { face }),
      ...around,
    }
  }
}

/**
 * A key is left out rather than set to false; otherwise a plain element inside an underlined one
 * would wipe out the underline when the two are merged.
 */
function aroundWords({ textDecorationLine: lines, verticalAlign }: Style): AroundWords {
  const script = lookUp<'sup' | 'sub'>({ super: 'sup', sub: 'sub' }, verticalAlign)
  return {
    ...(lines.includes('underline') && { underline: true }),
    ...(lines.includes('line-through') && { strike: true }),
    ...(script && { script }),
  }
}

/** What stands among words without being words: a picture, a formula, a dot, a pill, a box with blocks of its own. */
function isObject(element: Element): boolean {
  if (element.matches(`img, svg, video, [${marks.formula}], [${marks.drawn}]`)) return true
  const style = getComputedStyle(element)
  const { display, backgroundColor, backgroundImage, borderWidth, boxShadow } = style
  const isPainted = !!parseCssColor(backgroundColor) || (backgroundImage !== 'none' && !paintsLetters(style))
  const isShape = !hasWords(element) || isPainted || borderWidth !== '0px' || boxShadow !== 'none'
  // An inline box that has words but no paint, border or shadow is read through as text. A
  // gradient that fills only the letters doesn't count as paint. Any element with a block among
  // its children is an object.
  return (display.startsWith('inline-') && isShape) || ![...element.children].every(isInlineLevel)
}

/** Spaces about as wide as a span's margin, border and padding on that side. */
function sideSpace(side: 'left' | 'right', style: Style): string {
  const widths = [`margin-${side}`, `border-${side}-width`, `padding-${side}`].map(name =>
    lengthIn(style.getPropertyValue(name)),
  )
  return roomFor(sum(widths) / fontSizeOf(style))
}
