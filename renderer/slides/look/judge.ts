import { ellipsize } from '../../../shared/basics/values'
import type { DeckSpec } from '../../../shared/slides/deck'
import {
  type Box,
  type LaidSlide,
  type LayoutResult,
  markedWords,
  type SlideElement,
} from '../../../shared/slides/elements'
import type { PageWords, SeenLine } from '../../../shared/slides/template-pages'
import { diagramId, diagramSize } from '../drawings/mermaid'
import { svgSize } from '../drawings/svg'
import { isDrawnByHand } from '../layouts/free/drawn-by-hand'
import { grown, liesInside, overlapOf, touches } from '../layouts/pieces/geometry'
import { quoted } from '../layouts/pieces/warnings'
import { elementHtml, type StageOptions } from '../stage/stage'
import { ownLines } from '../template/own-words'
import type { Ground } from './ground'
import type { GroundPainter } from './ground-painter'
import { isContent, leastContrast, ofCompany } from './legible'
import { lintSlide } from './lint'
import { linesOf } from './seen-words'

/**
 * Looks at every slide of a deck, whoever has placed what stands there, and tells the model what is off the page, over a
 * neighbour, too pale for what lies beneath it, too small or cut. It changes nothing.
 */
export async function judge(laid: LayoutResult, deck: DeckSpec, painter: GroundPainter): Promise<void> {
  const [{ page }, { slides }] = [laid, deck]
  for (const [i, slide] of laid.slides.entries()) {
    const at = `slide ${i + 1} (${slides[i]?.layout}): `
    const warn = (text: string) => void laid.warnings.push(at + text)
    const theme = slide.theme ?? laid.theme
    const stage = { theme, page, templateMedia: {}, partsOnly: false }
    const els = slide.els.filter(isContent)
    const isByHand = !!slides[i] && isDrawnByHand(slides[i])
    // What is too much for a layout comes out small: that has been said.
    if (isByHand || !laid.warnings.some(told => told.startsWith(at))) lintSlide(els, { page, warn, isByHand })
    // Names and dates on a cover may be small.
    const own = { least: ofCompany, smallest: i > 0 ? 18 : 10.5 }
    const filled = slide.filled?.words.map(one => ({ ...one, ...own, text: `"${ellipsize(one.text, 24)}"` })) ?? []
    const isPlaced = !!deck.template && slide.bare
    const ofElement = (element: SlideElement) =>
      element.t === 'text' || element.t === 'table'
        ? { text: quoted(element), lines: linesOf(element, stage), least: leastContrast(element, deck), isPlaced }
        : []
    const words: JudgedWords[] = [...filled, ...els.flatMap(ofElement)]
    const ground = await painter.beneathWords(withoutMarks(slide), theme)
    const seen = await painter.beneathWords(withoutMarks(slide), theme, true)
    // Where the company itself writes over what its pages show, new words may, too.
    const old = painter.template && slide.part ? ownLines(painter.template, slide.part) : []
    const bare =
      old.length > 1 && (await painter.beneathWords({ ...slide, els: slide.els.filter(one => one.tpl) }, theme))
    const isWritten = (part: Box) => old.filter(lines => lines.some(line => touches(line, part))).length > 1
    const isUsual = (line: SeenLine) => bare && ground.looksLike(bare, line.box) && partsOf(line).every(isWritten)
    for (const text of words) text.isPlaced ||= text.lines.every(isUsual)
    const isTold = ({ text }: PageWords) => laid.warnings.some(told => told.startsWith(at) && told.includes(text))
    for (const [place, text] of words.entries()) {
      // A canvas tells by their numbers which of its elements overlap.
      const others = slides[i]?.layout === 'canvas' ? [] : words.slice(0, place)
      const fault = !isTold(text) && faultOf(text, others, ground, seen)
      if (fault) warn(`${text.text} ${fault}`)
    }
    for (const text of els.flatMap(element => faultInside(element, stage))) warn(text)
  }
}

/** `least`: the contrast that they need. `smallest`: the size, in a company's own place. `isPlaced`: as its people do it. */
type JudgedWords = PageWords & { least: number; smallest?: number; isPlaced?: boolean }

/** `seen`: with the words. */
function faultOf({ lines, least, smallest, isPlaced }: JudgedWords, others: PageWords[], ground: Ground, seen: Ground) {
  if (lines.some(({ box }) => !liesInside(box, ground.page, 2))) return 'runs off the page — shorten it, or move it'
  const other = others.find(one => one.lines.some(line => lines.some(own => areMixed(own, line))))
  if (other) return `stands on ${other.text} — move or shorten one of them`
  if (lines.some(line => isPale(line, ground, least)))
    return 'can hardly be read on what lies under it — give it another colour or place'
  if (!isPlaced && lines.some(line => isOverEdge(line, ground)))
    return 'runs over the edge of something that is drawn there — shorten it, or move one of them'
  if (lines.some(line => partsOf(line).some(part => ground.looksLike(seen, part))))
    return 'is covered by something that is drawn over it — move one of them'
  // At the foot of a page they may be.
  if (
    smallest &&
    lines.some(({ size, box }) => size < (lines.length > 3 ? smallest : 10.5) && box.y < 0.9 * ground.page.h)
  )
    return 'is too small to read from the back of a room — shorten it'
  return undefined
}

function areMixed(one: SeenLine, other: SeenLine): boolean {
  const { w, h } = overlapOf(one.box, other.box)
  return w > 3 && h > 0.1 * Math.min(one.size, other.size)
}

/** A line is too pale if only one of its words is. */
const isPale = (line: SeenLine, ground: Ground, least: number) =>
  partsOf(line).some(part => ground.readable(line.color, part, least) < 0.5)

/** About as long as a word. */
function partsOf({ box, size }: SeenLine): Box[] {
  const count = Math.max(1, Math.floor(box.w / (3 * size)))
  const w = box.w / count
  return Array.from({ length: count }, (_, i) => ({ ...box, x: box.x + i * w, w }))
}

/** A line, or the end of what they stand on. On a photograph or a pattern, words are meant to stand on all that it shows. */
function isOverEdge(line: SeenLine, ground: Ground): boolean {
  // A number may fill its disc.
  if (line.box.w < 1.5 * line.size) return false
  const [whole = 1, ...parts] = [line.box, ...partsOf(line)].map(box => ground.evenness(grown(box, 2, 0)))
  return whole > 0.5 && (whole < 0.97 || parts.some(share => share < 0.9))
}

/** Marked words stand on their strip, and others beside them don't. */
const withoutMarks = (slide: LaidSlide) => ({ ...slide, els: slide.els.filter(({ name }) => name !== markedWords) })

/** Faults in a chart or a drawing. */
function faultInside(element: SlideElement, stage: StageOptions): string[] {
  if (element.t === 'chart') {
    const written = JSON.stringify(element.chart)
    const labels = [...elementHtml(element, stage, 0).matchAll(/>([^<>]+…)</g)].map(([, label = '']) => label)
    const cut = labels.find(label => !written.includes(label))
    return cut ? [`"${cut}" is cut short in its chart — write a shorter label`] : []
  }
  if (element.t !== 'draw' || element.kind !== 'svg') return []
  const size = (labelSize(element.code) * element.w) / (svgSize(element.code)?.w ?? element.w)
  return size < 10
    ? [
        `the labels of its drawing come out about ${Math.round(size)} pt, too small to read — give it more room, or fewer boxes in a row`,
      ]
    : []
}

/** The smallest letters that a drawing names, in its own units. Diagrams of ours have them all alike. */
function labelSize(code: string): number {
  const sizes = [...code.matchAll(/font-size\s*[:=]\s*["']?([\d.]+)(?:px)?[;"'\s}]/g)].map(([, size]) => Number(size))
  return code.includes(diagramId) ? diagramSize : Math.min(...sizes)
}
