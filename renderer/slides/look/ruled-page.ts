// Some templates look like an exercise book, whose lines would run through all that stands there.
import type { Box, LaidSlide, SlideElement } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { bottomOf, boxOf, rightOf, spanOf } from '../layouts/pieces/geometry'
import { rect } from '../layouts/pieces/shapes'

/** Evenly spaced lines across the page. */
interface Rules {
  x: number
  w: number
  ys: number[]
}

const apart = ['Title', 'Footer', 'Slide Number', 'Date', 'Mark', 'Watermark']

/** Covers the lines under the content with plain paper, as far as they reach. */
export function layPaper(slide: LaidSlide, theme: DeckTheme): void {
  const rules = slide.bare ? undefined : rulesOf(slide.els)
  const content = spanOf(slide.els.flatMap(one => (one.tpl || apart.includes(one.name ?? '') ? [] : boxOf(one))))
  if (!rules || !content) return
  const { x, w, ys } = rules
  const hidden = ys.filter(y => y > content.y - 8 && y < bottomOf(content) + 8)
  const [first, last] = [hidden[0], hidden.at(-1)]
  if (first === undefined || last === undefined) return
  // An exercise book has a line down its margin too.
  const margins = slide.els.flatMap(element => {
    const box = boxOf(element)
    return element.tpl && box.w <= 3 && box.h > 100 && box.x > x && box.x < content.x ? rightOf(box) + 2 : []
  })
  const left = Math.max(x - 1, ...margins)
  const paper = rect({ x: left, y: first - 2, w: x + w + 1 - left, h: last - first + 4 }, theme.bg, { name: 'Sheet' })
  const at = slide.els.findIndex(({ tpl }) => !tpl)
  slide.els = slide.els.toSpliced(at, 0, paper)
}

/** Where the page's lines are. */
const rulesOf = (els: SlideElement[]) => (isSquared(els) ? undefined : evenLines(linesIn(els)))

/** There, people write wherever they like. */
export const isSquared = (els: SlideElement[]) =>
  !!evenLines(linesIn(els).map(({ x, y, w, h }) => ({ x: y, y: x, w: h, h: w })))

const linesIn = (els: SlideElement[]) =>
  els.flatMap(one => (one.tpl && (one.t === 'line' || one.t === 'rect') ? [boxOf(one)] : []))

function evenLines(boxes: Box[]): Rules | undefined {
  const hairlines = boxes.filter(({ w, h }) => h <= 2.5 && w > 8)
  for (const line of hairlines) {
    const lines = hairlines.filter(({ x, w }) => Math.abs(x - line.x) < 1 && Math.abs(w - line.w) < 1)
    const ys = lines.map(({ y, h }) => y + h / 2).sort((a, b) => a - b)
    const [first = 0, last = 0] = [ys[0], ys.at(-1)]
    const pitch = (last - first) / (ys.length - 1)
    const isEven = ys.every((y, i) => Math.abs(first + i * pitch - y) < 1.5)
    if (ys.length >= 5 && isEven && pitch >= 14 && line.w > 8 * pitch) return { x: line.x, w: line.w, ys }
  }
}
