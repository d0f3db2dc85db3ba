import { ellipsize, oneLine } from '../../../shared/basics/values'
import type { DeckSpec } from '../../../shared/slides/deck'
import { type Box, type LayoutResult, markedWords, type SlideElement } from '../../../shared/slides/elements'
import type { PageWords, SeenLine } from '../../../shared/slides/template-pages'
import { diagramId } from '../drawings/mermaid'
import { svgSize } from '../drawings/svg'
import { isDrawnByHand } from '../layouts/free/drawn-by-hand'
import { areaOf, grown, liesInside, overlapOf, touches } from '../layouts/pieces/geometry'
import { quoted } from '../layouts/pieces/warnings'
import { elementHtml, type StageOptions } from '../stage/stage'
import { whileUnseen } from '../stage/unseen'
import { ownLines } from '../template/own-words'
import type { Ground } from './ground'
import type { GroundPainter } from './ground-painter'
import { feet, isContent, leastContrast, ofCompany } from './legible'
import { linesIn, linesOf } from './seen-words'

/**
 * Looks at every slide of a deck as it is drawn, whoever has placed what stands there, and tells the model which words are off
 * the page, on others, too pale for what lies beneath them, hidden, too small or cut, and which charts and pictures stand
 * badly. It changes nothing.
 */
export async function judge(laid: LayoutResult, deck: DeckSpec, painter: GroundPainter): Promise<void> {
  for (const [i, slide] of laid.slides.entries()) {
    const written = deck.slides[i]
    const at = `slide ${i + 1} (${written?.layout}): `
    const warn = (text: string) => void laid.warnings.push(at + text)
    const theme = slide.theme ?? laid.theme
    const stage = { theme, page: laid.page, templateMedia: {}, partsOnly: false }
    const els = slide.els.filter(isContent)
    const filled = slide.filled?.words.map(({ text, lines }) => ({
      text: `"${ellipsize(oneLine(text), 24)}"`,
      lines,
      least: ofCompany,
    }))
    const isPlaced = !!deck.template && slide.bare
    const ofElement = (element: SlideElement) =>
      element.t === 'text' || element.t === 'table' || element.t === 'math'
        ? { text: quoted(element), lines: linesOf(element, stage), least: leastContrast(element, deck), isPlaced }
        : []
    const words: JudgedWords[] = [...(filled ?? []), ...els.flatMap(ofElement)]
    const ground = await painter.beneathWords(slide, theme)
    const seen = await painter.beneathWords(slide, theme, true)
    // Marked words stand on their strip, and others beside them don't.
    const unmarked = slide.els.filter(({ name }) => name !== markedWords)
    const edges =
      unmarked.length < slide.els.length ? await painter.beneathWords({ ...slide, els: unmarked }, theme) : ground
    // Where the company itself writes over what its pages show, new words may, too.
    const old = painter.template && slide.part ? ownLines(painter.template, slide.part) : []
    const bare =
      old.length > 1 && (await painter.beneathWords({ ...slide, els: slide.els.filter(one => one.tpl) }, theme))
    const isWritten = (part: Box) => old.filter(lines => lines.some(line => touches(line, part))).length > 1
    const isUsual = (line: SeenLine) => bare && ground.looksLike(bare, line.box) && partsOf(line).every(isWritten)
    for (const text of words) text.isPlaced ||= text.lines.every(isUsual)
    const foot = slide.els.filter(({ name = '' }) => feet.includes(name)).flatMap(ofElement)
    const isByHand = !!written && isDrawnByHand(written)
    // What is too much for a layout comes out small: that has been said.
    const isSaid = !isByHand && laid.warnings.some(told => told.startsWith(at))
    const told = isSaid ? faults.slice(0, -1) : faults
    const found = words.map((text, place) => {
      const around = { others: [...foot, ...words.slice(0, place)], ground, edges, seen }
      return { text: text.text, fault: told.find(({ isIn }) => isIn(text, around)) }
    })
    for (const fault of told) {
      const [first, second, ...more] = found.filter(one => one.fault === fault).map(({ text }) => text)
      const which = [first, second, more.length > 0 && `${more.length} more`].filter(Boolean).join(', ')
      if (which) warn(`these words ${fault.what}: ${which} — ${isByHand ? fault.byHand : fault.byLayout}`)
    }
    const ofFigures = els.flatMap(one => [...misplaced(one, els, laid.page), ...faultInside(one, stage)])
    for (const text of new Set(ofFigures)) warn(text)
  }
}

/** `least`: the contrast that they need. `isPlaced`: they stand as the company's people place them. */
type JudgedWords = PageWords & { least: number; isPlaced?: boolean }

/** `edges`: the ground without marks. `seen`: with the words on it. */
type Around = { others: PageWords[]; ground: Ground; edges: Ground; seen: Ground }

interface Fault {
  what: string
  /** How to mend it where the model places things itself, and where it only says what is written. */
  byHand: string
  byLayout: string
  isIn(words: JudgedWords, around: Around): boolean
}

/** The first that words have is told. */
const faults: Fault[] = [
  {
    what: 'run off the page',
    byHand: 'move them in, or give them less width',
    byLayout: 'write fewer',
    isIn: ({ lines }, { ground }) => lines.some(({ box }) => !liesInside(box, ground.page, 2)),
  },
  {
    what: 'stand on other words',
    byHand: 'move them apart',
    byLayout: 'write fewer',
    isIn: ({ lines }, { others }) => others.some(one => one.lines.some(line => lines.some(own => areMixed(own, line)))),
  },
  {
    what: 'run over the edge of something that is drawn there',
    byHand: 'let them stand wholly on it or wholly beside it',
    byLayout: 'write fewer, or take another layout',
    isIn: ({ lines, isPlaced }, { edges }) => !isPlaced && lines.some(line => isOverEdge(line, edges)),
  },
  {
    what: 'can hardly be read on what lies under it',
    byHand: 'give them a colour that stands out there, or keep them on their own box',
    byLayout: 'write fewer, or take another layout or no picture behind them',
    isIn: ({ lines, least }, { ground }) => lines.some(line => isPale(line, ground, least)),
  },
  {
    what: 'are covered by something that is drawn over them',
    byHand: 'move it away, or write it before the words',
    byLayout: 'take another layout',
    isIn: ({ lines }, { ground, seen }) => lines.some(line => partsOf(line).some(part => ground.looksLike(seen, part))),
  },
  {
    what: 'are too small to read from the back of a room',
    byHand: 'write them in 14 px or more',
    byLayout: 'write fewer, or put them on two slides',
    // At the foot of a page they may be, and raised figures.
    isIn: ({ lines }, { ground: { page } }) =>
      lines.some(({ size, box }) => size < 11.95 && box.w > 3 * size && box.y < 0.9 * page.h),
  },
]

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

/** Faults in where a chart or a picture stands. Words may be on pictures, and pictures on each other. */
function misplaced(one: SlideElement, all: SlideElement[], page: Box): string[] {
  if (one.t !== 'chart' && one.t !== 'image' && one.t !== 'draw') return []
  const { w, h } = overlapOf(one, page)
  // What runs from edge to edge is meant to, and so are ornaments that begin outside.
  const isCut = one.t === 'draw' ? !w || !h : !liesInside(one, page, 2) && w < page.w - 2 && h < page.h - 2
  const isOn = (other: Box) => areaOf(overlapOf(one, other)) > 0.12 * Math.min(areaOf(one), areaOf(other))
  const others = all.filter(other => other.t === 'chart' || other.t === 'table').filter(other => other !== one)
  return [
    ...(isCut ? [`${quoted(one)} runs off the page — move it in, or make it smaller`] : []),
    ...(one.t === 'chart' && others.some(isOn) ? ['its chart is on another chart or table — move them apart'] : []),
  ]
}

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
        `the labels of its drawing come out about ${Math.round(size)} pt, too small to read — draw only the part that matters here, or half of it on a slide of its own`,
      ]
    : []
}

/** The smallest letters of a drawing, in its own units: of a diagram of ours as they are seen, else those that it names. */
function labelSize(code: string): number {
  if (code.includes(diagramId)) return Math.min(...whileUnseen(code, linesIn).map(({ size }) => size))
  return Math.min(
    ...[...code.matchAll(/font-size\s*[:=]\s*["']?([\d.]+)(?:px)?[;"'\s}]/g)].map(([, size]) => Number(size)),
  )
}
