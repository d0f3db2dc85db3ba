// Some templates look like an exercise book. Words stand on its lines, and what can't has plain paper beneath it.
import type { Box, LaidSlide, SlideElement, TextElement, TextPara } from '../../../shared/slides/elements'
import { paragraphShape } from '../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../shared/slides/themes'
import {
  bottomOf,
  boxOf,
  liesInside,
  limited,
  overlapOf,
  rightOf,
  shareAbove,
  spanOf,
} from '../layouts/pieces/geometry'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { rect } from '../layouts/pieces/shapes'

/** Evenly spaced lines across the page. */
interface Rules {
  x: number
  w: number
  ys: number[]
  pitch: number
}

/** Words that can move from line to line, by their elements' names. */
const movable = ['Content', 'Takeaway', 'Column Title', 'Column', 'Quote', 'Author', 'Number', 'Item']
const apart = ['Title', 'Footer', 'Slide Number', 'Date', 'Mark', 'Watermark']

export function fitToRules(slide: LaidSlide, theme: DeckTheme, m: TextMeasurer, isFree: boolean): void {
  const rules = slide.bare ? undefined : rulesOf(slide.els)
  if (!rules) return
  const own = slide.els.filter(({ tpl, name = '' }) => !tpl && !apart.includes(name))
  const cards = own.filter(element => element.t === 'rect' && !!element.fill && Math.min(element.w, element.h) > 8)
  const onPaper = own.filter(element => {
    const box = boxOf(element)
    return Math.min(box.w, box.h) > 2.5 && !cards.some(card => liesInside(box, boxOf(card), 2))
  })
  const texts = onPaper.filter(element => element.t === 'text')
  const areWords = texts.length === onPaper.length && texts.every(({ name = '' }) => movable.includes(name))
  const written = !isFree && areWords && writtenOn(rules, texts, cards.map(boxOf), theme, m)
  if (written) {
    const [quote, mark] = [texts.find(({ name }) => name === 'Quote'), slide.els.find(({ name }) => name === 'Mark')]
    slide.els = slide.els.flatMap(element => {
      if (element === mark && mark.t === 'text' && quote)
        return { ...mark, y: mark.y + (written.get(quote)?.y ?? quote.y) - quote.y }
      // The paper's own lines do the work of ours.
      if (own.includes(element) && isHairline(element)) return []
      // Between columns.
      if (element.t === 'line' && !element.tpl)
        return { ...element, y2: Math.max(...[...written.values()].map(bottomOf)) }
      return written.get(element) ?? element
    })
  } else layPaper(slide, rules, onPaper.map(boxOf), theme)
}

/** Where the page's lines are. On squares, people write wherever they like. */
function rulesOf(els: SlideElement[]): Rules | undefined {
  const lines = els.flatMap(one => (one.tpl && (one.t === 'line' || one.t === 'rect') ? [boxOf(one)] : []))
  const areSquares = !!evenLines(lines.map(({ x, y, w, h }) => ({ x: y, y: x, w: h, h: w })))
  return areSquares ? undefined : evenLines(lines)
}

function evenLines(boxes: Box[]): Rules | undefined {
  const hairlines = boxes.filter(isFlat)
  for (const line of hairlines) {
    const lines = hairlines.filter(({ x, w }) => Math.abs(x - line.x) < 1 && Math.abs(w - line.w) < 1)
    const ys = lines.map(({ y, h }) => y + h / 2).sort((a, b) => a - b)
    const [first = 0, last = 0] = [ys[0], ys.at(-1)]
    const pitch = (last - first) / (ys.length - 1)
    const isEven = ys.every((y, i) => Math.abs(first + i * pitch - y) < 1.5)
    if (ys.length >= 5 && isEven && pitch >= 14 && line.w > 8 * pitch) return { x: line.x, w: line.w, ys, pitch }
  }
}

/** The words on the lines; nothing when there are too many for them. */
function writtenOn(
  { ys, pitch }: Rules,
  texts: TextElement[],
  cards: Box[],
  theme: DeckTheme,
  m: TextMeasurer,
): Map<SlideElement, TextElement> | undefined {
  const written = new Map<SlideElement, TextElement>()
  const set = texts.map(text => onePitch(text, pitch, theme, m)).sort((one, other) => one.base - other.base)
  let [row, from, lines] = [0, Number.NaN, 0]
  for (const { text, words, base, rise, count } of set) {
    if (Number.isNaN(from)) row = ys.findIndex(y => y >= base - 0.4 * pitch)
    else if (base - from > 0.4 * pitch) {
      row += limited(Math.round((base - from) / pitch), lines, lines + 1)
      lines = 0
    }
    // What stands side by side is on one line.
    if (lines === 0) from = base
    lines = Math.max(lines, count)
    const [first, last] = [ys[row], ys[row + count - 1]]
    if (first === undefined || last === undefined) return undefined
    const placed = { ...words, y: first - rise }
    if (cards.some(card => overlapOf(card, placed).w > 0 && last > card.y - 4 && first < bottomOf(card)))
      return undefined
    written.set(text, placed)
  }
  return written
}

/** Between the words and the line below them, so that it touches them in no program. */
const clear = 5

/** A text with its lines as far apart as the page's, and where its first line stood. */
function onePitch(text: TextElement, pitch: number, theme: DeckTheme, m: TextMeasurer) {
  const size = Math.min(text.size, Math.floor(0.9 * pitch), text.name === 'Number' ? 99 : Math.floor(0.74 * pitch))
  const look = { ...text, size, line: pitch }
  let owed = 0
  let count = 0
  const paras = text.paras.map((para): TextPara => {
    const { line } = paragraphShape(para, look, theme)
    const lines = Math.round(m.text([{ ...para, before: 0 }], text.w, look).h / line)
    const before = owed + pitch - line
    owed = (lines - 1) * (pitch - line)
    count += lines
    return { ...para, before }
  })
  const h = m.text(text.paras, text.w, text).h
  const top = text.y + Math.max(0, text.h - h) * shareAbove[text.valign ?? 'top']
  const words = { ...look, paras, h: count * pitch, valign: 'top' as const }
  return { text, words, count, base: top + text.line / 2 + 0.35 * text.size, rise: pitch / 2 + 0.35 * size + clear }
}

/** Covers the lines that would run through the content, as far as they reach. */
function layPaper(slide: LaidSlide, { x, w, ys }: Rules, boxes: Box[], theme: DeckTheme): void {
  const content = spanOf(boxes)
  const hidden = content ? ys.filter(y => y > content.y - 8 && y < bottomOf(content) + 8) : []
  const [first, last] = [hidden[0], hidden.at(-1)]
  if (!content || first === undefined || last === undefined) return
  // An exercise book has a line down its margin too.
  const margins = slide.els.flatMap(element => {
    const box = boxOf(element)
    return element.tpl && box.w <= 3 && box.h > 100 && box.x > x && box.x < content.x ? rightOf(box) + 2 : []
  })
  const left = Math.max(x - 1, ...margins)
  const paper = rect({ x: left, y: first - 2, w: x + w + 1 - left, h: last - first + 4 }, theme.bg, { name: 'Sheet' })
  slide.els = slide.els.toSpliced(
    slide.els.findIndex(({ tpl }) => !tpl),
    0,
    paper,
  )
}

function isHairline(element: SlideElement): boolean {
  return (element.t === 'line' || element.t === 'rect') && isFlat(boxOf(element))
}

const isFlat = ({ w, h }: Box) => h <= 2.5 && w > 8
