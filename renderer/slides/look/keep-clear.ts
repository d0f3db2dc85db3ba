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
import { areaOf, bottomOf, liesInside } from '../layouts/pieces/geometry'
import type { CloseUp } from './close-up'
import type { GroundPainter } from './ground'
import { linesOf } from './set-lines'

type Words = TextElement | TableElement

/** Words and what the template draws where they stand, both as they are seen. */
export class Clearance {
  constructor(
    private readonly laid: LayoutResult,
    private readonly painter: GroundPainter,
  ) {}

  /** The words that a line, a logo or the edge of a shape crosses or touches. */
  async disturbed(slide: LaidSlide): Promise<Words[]> {
    const drawn = await this.drawnOn(slide)
    return slide.els.filter((element, place): element is Words => {
      if (!isOwnWords(element)) return false
      const beneath = slide.els.slice(0, place).filter(hides)
      return this.linesOf(slide, element).some(
        line => !beneath.some(shape => liesInside(line, shape, 1)) && drawn.disturbs(line),
      )
    })
  }

  /** Titles that touch something are moved down a little, or set smaller: all of one design alike. */
  async settleTitles(): Promise<void> {
    const designs = new Map<CloseUp, { slide: LaidSlide; title: TextElement }[]>()
    for (const slide of this.laid.slides) {
      const title = slide.els.find(({ name, tpl }) => name === 'Title' && !tpl)
      if (title?.t !== 'text' || title.turn) continue
      const drawn = await this.drawnOn(slide)
      designs.set(drawn, [...(designs.get(drawn) ?? []), { slide, title }])
    }
    for (const [drawn, titles] of designs) {
      const isClear = (change: Change, margin: number) =>
        titles.every(({ slide, title }) => {
          const [lines, next] = [this.linesOf(slide, changed(title, change)), topBelow(title, slide)]
          const isFree = change === asIs || lines.every(line => bottomOf(line) < next - 4)
          return isFree && !lines.some(line => drawn.disturbs(withMargin(line, margin)))
        })
      if (isClear(asIs, 0)) continue
      // What is moved may as well be moved far enough.
      const [change] = [5, 3, 0].flatMap(margin => changes.find(one => isClear(one, margin)) ?? [])
      if (change) for (const { title } of titles) Object.assign(title, changed(title, change))
    }
  }

  private linesOf(slide: LaidSlide, words: Words) {
    return linesOf(words, { theme: slide.theme ?? this.laid.theme, page: this.laid.page })
  }

  /** A picture behind the whole page is there to be written on, and what has paper over it doesn't show. */
  private drawnOn({ els, theme = this.laid.theme }: LaidSlide): Promise<CloseUp> {
    const isGround = (element: SlideElement) => element.t === 'image' && areaOf(element) > 0.4 * areaOf(this.laid.page)
    return this.painter.closeUp(
      theme,
      els.filter(element => (element.tpl && !isGround(element)) || element.name === 'Paper'),
    )
  }
}

interface Change {
  scale: number
  down: number
}

const asIs: Change = { scale: 1, down: 0 }
const changes = [1, 0.9, 0.8, 0.7, 0.6].flatMap(scale => [0, 4, 8, 12, 16, 20].map(down => ({ scale, down })))

const withMargin = ({ x, y, w, h }: Box, margin: number): Box => ({
  x: x - margin,
  y: y - margin,
  w: w + 2 * margin,
  h: h + 2 * margin,
})

function changed(title: TextElement, { scale, down }: Change): TextElement {
  const [size, line] = [Math.floor(2 * scale * title.size) / 2, Math.round(scale * title.line)]
  return { ...title, size, line, y: title.y + down }
}

/** Where the slide's own things under its title begin. */
function topBelow(title: TextElement, { els }: LaidSlide): number {
  const tops = els.flatMap(element => (!element.tpl && 'y' in element && element.y > title.y ? element.y : []))
  return Math.min(...tops)
}

const isOwnWords = (element: SlideElement): element is Words =>
  !element.tpl &&
  (element.t === 'table' ||
    (element.t === 'text' && !element.turn && !['Watermark', 'Mark'].includes(element.name ?? '')))

/** What lies beneath it can't be seen. */
const hides = (element: SlideElement): element is RectElement | ImageElement =>
  !element.tpl && (element.t === 'image' || (element.t === 'rect' && !!element.fill && (element.alpha ?? 1) > 0.8))
