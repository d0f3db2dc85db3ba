import type { DeckSpec } from '../../../shared/slides/deck'
import type {
  Box,
  ImageElement,
  LaidSlide,
  LayoutResult,
  RectElement,
  SlideElement,
  TableElement,
  TextElement,
} from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'
import { areaOf, bottomOf, liesInside, spanOf } from '../layouts/pieces/geometry'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { houseField } from '../layouts/pieces/plates'
import { quoted } from '../layouts/pieces/warnings'
import type { CloseUp } from './close-up'
import type { GroundPainter } from './ground-painter'
import { wellBroken } from './line-breaks'
import { isPictureInPlace, isWrittenInShape, ownTexts } from './looked'
import { linesOf } from './set-lines'

type Words = TextElement | TableElement

/** Words and what the template draws where they stand, both as they are seen. */
export class Clearance {
  constructor(
    private readonly laid: LayoutResult,
    private readonly painter: GroundPainter,
    private readonly m: TextMeasurer,
  ) {}

  /** A footer that hangs over an edge is better left out. The template's own words stand where its designer saw them. */
  async dropLostFeet(slide: LaidSlide, { footer, title }: Pick<DeckSpec, 'footer' | 'title'>): Promise<void> {
    const given = (footer ?? title).trim()
    const isGiven = ({ paras }: TextElement) =>
      given.startsWith(
        paras
          .flatMap(({ runs }) => runsText(runs))
          .join('')
          .replace(/…$/, ''),
      )
    const feet = slide.els.filter(isFoot).filter(isGiven)
    if (feet.length === 0 || !slide.els.some(({ tpl }) => tpl)) return
    const drawn = await this.drawnOn(slide)
    // Only its letters count: some typefaces have high lines.
    const lettersOf = ({ y, h, ...line }: Box) => ({ ...line, y: y + 0.2 * h, h: 0.6 * h })
    const isLost = (foot: TextElement) =>
      this.linesOf(slide, foot)
        .map(lettersOf)
        .some(line => bottomOf(line) > this.laid.page.h - 2 || drawn.disturbs(line))
    const lost = feet.filter(isLost)
    slide.els = slide.els.filter(element => !lost.some(foot => foot === element))
  }

  /** Names the first that touches a line, a logo or the edge of a shape: of words their letters, of others their whole box. */
  async touching(slide: LaidSlide): Promise<string | undefined> {
    if (!slide.els.some(({ tpl }) => tpl)) return undefined
    const [drawn, whole] = [await this.drawnOn(slide), await this.drawnOn(slide, true)]
    const isOpen = (box: Box, place: number) =>
      !slide.els.slice(0, place).some(shape => hides(shape) && liesInside(box, shape, 1))
    // A cover's picture is there for its title.
    const isOnCover = (words: Words) => !!slide.bare && words.name === 'Title'
    const isTouched = (line: Box, words: Words) =>
      drawn.disturbs(line) ||
      (!isOnCover(words) && (whole.isBlotted(line) || (isTitle(words) && runsOver(words, line, whole))))
    const isDisturbed = (words: Words, place: number) =>
      this.linesOf(slide, words).some(line => isOpen(line, place) && isTouched(line, words))
    // Marked words stand on their own colour.
    const isMarked = (element: Words) => element.t === 'text' && !!element.highlight
    const words = slide.els.find(
      (element, place) => isOwnWords(element) && !isMarked(element) && isDisturbed(element, place),
    )
    if (words) return quoted(words)
    const covering = slide.els.find(
      (element, place) =>
        isBlock(element, this.laid.page) &&
        isOpen(element, place) &&
        (drawn.isUnder(seenPart(element)) || (element.t === 'rect' && whole.isCutBy(element))),
    )
    const held = slide.els.find(one => covering?.t === 'rect' && isOwnWords(one) && liesInside(one, covering, 2))
    return held ? `the box with ${quoted(held)}` : covering && quoted(covering)
  }

  /** Words in a shape of the template's own slide whose designer saw fewer lines there: the last one runs onto a drawing. */
  async runningOn(slide: LaidSlide): Promise<string | undefined> {
    const written = slide.els.filter(isWrittenInShape)
    const drawn = await this.drawnOn({ ...slide, els: slide.els.filter(one => !isWrittenInShape(one)) })
    const running = written.find(words => {
      const [first, ...others] = this.linesOf(slide, words)
      const last = others.at(-1)
      return !!first && !!last && !words.turn && !drawn.disturbs(first) && drawn.disturbs(last)
    })
    return running && quoted(running)
  }

  /** The template draws a plate or a frame for each title, and here it has none. */
  hasEmptyPlate(slide: LaidSlide): boolean {
    if (slide.els.some(isTitle)) return false
    const titles = this.laid.slides.flatMap(other => other.els.filter(isTitle).map(title => ({ other, title })))
    const { page } = this.laid
    return slide.els.some(plate => {
      if (!plate.tpl || (plate.t !== 'rect' && plate.t !== 'draw')) return false
      if (plate.w > 0.95 * page.w || plate.h > 0.25 * page.h) return false
      if (slide.els.some(element => hides(element) && liesInside(plate, element, 1))) return false
      const key = JSON.stringify(plate)
      const held = titles.filter(({ other }) => other.els.some(one => one.tpl && JSON.stringify(one) === key))
      const isIn = ({ other, title }: (typeof titles)[number]) =>
        this.linesOf(other, title).every(line => liesInside(line, plate, 2))
      return held.length > 0 && held.every(isIn) && !slide.els.some(one => isOwnWords(one) && liesInside(one, plate, 2))
    })
  }

  /** Titles that touch something are moved a little, or set smaller: all of one design alike. */
  async settleTitles(): Promise<void> {
    const designs = new Map<unknown, SeenTitle[]>()
    for (const slide of this.laid.slides) {
      const title = slide.els.find(isTitle)
      if (!title || title.turn) continue
      // The designer of the template has seen a line in the title's place, but perhaps not two.
      const isTyped = !!title.inherits
      if (isTyped && this.linesOf(slide, title).length < 2) continue
      const [drawn, whole] = [await this.drawnOn(slide), await this.drawnOn(slide, true)]
      const alike = isTyped ? title : drawn
      designs.set(alike, [...(designs.get(alike) ?? []), { slide, title, drawn, whole }])
    }
    for (const titles of designs.values()) {
      const isRight = (one: SeenTitle) => this.isClear(one, asIs, 0)
      const right = titles.filter(isRight)
      const others = titles.filter(one => !right.includes(one))
      // Not all come out small for a few.
      for (const alike of right.length >= others.length ? [right, others] : [titles]) this.settleAlike(alike)
      // A long one may need more than the others, which stay as they are.
      for (const one of titles) if (!isRight(one)) this.settleAlike([one])
    }
  }

  private settleAlike(titles: SeenTitle[]): void {
    const isFound = (change: Change, margin: number) => titles.every(one => this.isClear(one, change, margin))
    // What is moved may as well be moved far enough.
    const [change = this.bestFor(titles)] = isFound(asIs, 0)
      ? [asIs]
      : [5, 3, 0].flatMap(margin => changes.find(one => isFound(one, margin)) ?? [])
    const airy = [1, 0.95, 0.9, 0.85, 0.8, 0.75, 0.7].find(share => {
      const smaller = { ...change, scale: share * change.scale }
      return !titles.some(one => this.fillsBand(one, smaller))
    })
    const settled = { ...change, scale: (airy ?? 1) * change.scale }
    for (const { title } of titles) Object.assign(title, changed(title, settled))
  }

  /** One that is far too long, which the model is told, doesn't keep the others from their place. */
  private bestFor(titles: SeenTitle[]): Change {
    const countOf = (change: Change) => titles.filter(one => this.isClear(one, change, 0)).length
    const tried = [asIs, ...changes.filter(({ scale }) => scale >= 0.7)].map(change => ({
      change,
      count: countOf(change),
    }))
    const most = Math.max(...tried.map(({ count }) => count))
    return tried.find(({ count }) => count === most)?.change ?? asIs
  }

  private isClear(one: SeenTitle, change: Change, margin: number): boolean {
    const tried = changed(one.title, change)
    if (change.scale < 1 && tried.size < largestUnder(one.title, one.slide)) return false
    const isFine = (title: TextElement) => this.standsClear(title, one, change, margin)
    // The breaks that it has in the end take longer to find.
    return isFine(tried) && isFine({ ...tried, paras: wellBroken(tried, { theme: this.laid.theme, m: this.m }, true) })
  }

  private standsClear(
    tried: TextElement,
    { slide, title, drawn, whole }: SeenTitle,
    change: Change,
    margin: number,
  ): boolean {
    const [lines, next] = [this.linesOf(slide, tried), topBelow(title, slide)]
    if (change.width && (spanOf(lines)?.h ?? 0) > 2 * tried.line) return false
    const isFree = change === asIs || lines.every(line => line.y > 8 && bottomOf(line) < next - 4)
    const isTouched = (line: Box) => {
      const around = withMargin(line, margin)
      return drawn.disturbs(around) || whole.isBlotted(around) || runsOver(title, line, whole, margin)
    }
    return isFree && !lines.some(isTouched)
  }

  /** Two lines on a ribbon that was made for one. */
  private fillsBand({ slide, title, whole }: SeenTitle, change: Change): boolean {
    const tried = changed(title, change)
    const words = spanOf(this.linesOf(slide, tried))
    return !title.inherits && !!words && words.h > 1.5 * tried.line && whole.isFull(words, 0.3 * tried.size)
  }

  private linesOf(slide: LaidSlide, words: Words) {
    return linesOf(words, { theme: slide.theme ?? this.laid.theme, page: this.laid.page })
  }

  /** A picture behind the whole page is there to be written on, and what has paper over it doesn't show. */
  private drawnOn({ els, theme = this.laid.theme }: LaidSlide, withGround = false): Promise<CloseUp> {
    const isGround = (element: SlideElement) =>
      !withGround && element.t === 'image' && areaOf(element) > 0.4 * areaOf(this.laid.page)
    return this.painter.closeUp(
      theme,
      els.filter(element => (element.tpl && !isGround(element)) || ['Sheet', 'Title Tag'].includes(element.name ?? '')),
    )
  }
}

/** Out of its band, or onto a thing. Where somebody typed a title into the template's own place, its designer has seen that. */
const runsOver = ({ inherits }: TextElement, line: Box, whole: CloseUp, margin = 0) =>
  !inherits && (whole.endsOn(line, margin) || whole.isSplit(withMargin(line, margin)))

interface SeenTitle {
  slide: LaidSlide
  title: TextElement
  /** What the template draws there, without and with a picture behind the whole page. */
  drawn: CloseUp
  whole: CloseUp
}

interface Change {
  scale: number
  down: number
  /** The share of its width that it keeps. */
  width?: number
}

const asIs: Change = { scale: 1, down: 0 }
const moved = (scale: number): Change[] => [0, -4, -8, 4, 8, 12, 16, 20].map(down => ({ scale, down }))
const narrower = (scale: number): Change[] =>
  [0.85, 0.75, 0.65, 0.55].flatMap(width => [0, -8, 8, 16].map(down => ({ scale, down, width })))
/** Rather than come out small, titles have shorter lines, and long ones two. */
const changes = [
  ...[1, 0.9].flatMap(moved),
  ...[1, 0.9, 0.8].flatMap(narrower),
  ...moved(0.8),
  ...[0.7, 0.6].flatMap(scale => [...moved(scale), ...narrower(scale)]),
]

const withMargin = ({ x, y, w, h }: Box, margin: number): Box => ({
  x: x - margin,
  y: y - margin,
  w: w + 2 * margin,
  h: h + 2 * margin,
})

/** Set smaller, or lower, or in shorter lines. */
export function changed(title: TextElement, { scale, down, width = 1 }: Change): TextElement {
  if (scale === 1 && down === 0 && width === 1) return title
  const [size, line] = [Math.floor(2 * scale * title.size) / 2, Math.round(scale * title.line)]
  // It no longer stands as its place has it.
  const paras = title.paras.map(({ inherited, ...para }) => ({ ...para, align: inherited?.align ?? para.align }))
  const w = width * title.w
  const x = title.x + { l: 0, c: 0.5, r: 1 }[paras[0]?.align ?? 'l'] * (title.w - w)
  return { ...title, size, line, x, w, y: title.y + down, paras, inherits: undefined }
}

/** The letters of the words below it: a title that is smaller is none. */
const largestUnder = (title: TextElement, slide: LaidSlide) =>
  Math.max(0, ...ownTexts(slide).flatMap(one => (one === title || figures.includes(one.name ?? '') ? [] : one.size)))

const figures = ['Value', 'Number']

/** Where the slide's own things under its title begin. */
function topBelow(title: TextElement, { els }: LaidSlide): number {
  const tops = els.flatMap(element => (!element.tpl && 'y' in element && element.y > title.y ? element.y : []))
  return Math.min(...tops)
}

const isFoot = (element: SlideElement): element is TextElement =>
  element.t === 'text' && !element.tpl && element.name === 'Footer'

const isTitle = (element: SlideElement): element is TextElement =>
  element.t === 'text' && element.name === 'Title' && !element.tpl

/** It has an edge of its own. What fills the page is its ground. */
export const isBlock = (element: SlideElement, page: Box): element is Extract<SlideElement, Box> =>
  !element.tpl &&
  (element.t === 'rect' || element.t === 'table' || element.t === 'chart' || element.t === 'image') &&
  !['Sheet', 'Shade', 'Veil', 'Title Tag', houseField].includes(element.name ?? '') &&
  !isPictureInPlace(element) &&
  element.w < page.w - 2 &&
  Math.min(element.w, element.h) > 8

/** Nobody sees where a chart ends: there is some air around its words. */
export const seenPart = (element: Extract<SlideElement, Box>): Box =>
  element.t === 'chart' ? withMargin(element, -10) : element

const isOwnWords = (element: SlideElement): element is Words =>
  !element.tpl &&
  (element.t === 'table' ||
    (element.t === 'text' &&
      !element.turn &&
      !['Watermark', 'Mark', 'Slide Number', 'Footer'].includes(element.name ?? '')))

/** What lies beneath it can't be seen. */
export const hides = (element: SlideElement): element is RectElement | ImageElement =>
  !element.tpl && (element.t === 'image' || (element.t === 'rect' && !!element.fill && (element.alpha ?? 1) > 0.8))
