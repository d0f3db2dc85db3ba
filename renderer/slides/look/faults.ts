// What the model is told of a slide, so that it writes or places something else there.

import { colorDistance } from '../../../shared/slides/colors'
import type { SlideLayout, SlideSpec } from '../../../shared/slides/deck'
import type { Box, LaidSlide, SlideElement, TextElement } from '../../../shared/slides/elements'
import { themeOn } from '../../../shared/slides/own-ground'
import { runsText } from '../../../shared/slides/paragraphs'
import { pathData } from '../../../shared/slides/paths'
import { isPrompt } from '../../../shared/slides/prompts'
import type { DeckTheme } from '../../../shared/slides/themes'
import { diagramId, diagramSize } from '../drawings/mermaid'
import { svgSize } from '../drawings/svg'
import { areaOf, bottomOf, boxOf, overlapOf, rightOf, spanOf } from '../layouts/pieces/geometry'
import { white } from '../layouts/pieces/ink'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { housePanel } from '../layouts/pieces/plates'
import { wordsOfText } from '../layouts/pieces/text'
import { describeElement, quoted } from '../layouts/pieces/warnings'
import { newCanvas } from '../pictures/canvas'
import { readableOn } from './colors-on'
import { leastContrast } from './legible'
import {
  isPictureInPlace,
  isWrittenInShape,
  type Looked,
  leastSize,
  linesOn,
  ornaments,
  ownTexts,
  textsOnGround,
  wordsBox,
} from './looked'

/** What a template says to those who write in it. */
export function tellOfPrompts({ els }: LaidSlide, tell: Looked['tell']): void {
  const prompt = els.find(
    one => one.t === 'text' && one.tpl && isPrompt(one.paras.map(({ runs }) => runsText(runs)).join(' ')),
  )
  if (prompt) tell(`the template's "${describeElement(prompt)}" shows on it — choose another design or layout`)
}

/** On the template's own slides, all words are written into its shapes. */
export function tellOfBrokenWords({ slide, m, tell }: Looked): void {
  const texts = [...ownTexts(slide), ...slide.els.filter(isWrittenInShape)]
  const broken = texts.find(text => !text.nowrap && !text.downwards && !holdsWords(text, { m }))
  if (broken) tell(`"${describeElement(broken)}" has a word or number that is broken in two — shorten it`)
}

/** Of a line that can be read, no word may be lost either, such as the last one where a cloud begins. */
const invisible = 1.4

/** About as wide as a short word. */
function inParts(line: Box, width: number): Box[] {
  const count = Math.max(1, Math.floor(line.w / width))
  return Array.from({ length: count }, (_, i) => ({ ...line, x: line.x + (i * line.w) / count, w: line.w / count }))
}

const isOwnInk = (color: string, ground: string, { bg, accentOfWords }: DeckTheme) =>
  color === accentOfWords && colorDistance(bg, ground) < 12

/** Of what a slide has, html and canvases draw these. */
const isOwn = ({ name = '', inherits }: TextElement) => !inherits && ['Text', 'Points'].includes(name)

/** `least`: the contrast below which they are. `isDrawn`: by the model, in colours of its own. */
export function tellOfFaintWords(
  looked: Looked,
  { least = 2, isDrawn = false, instead = 'give it another colour' } = {},
): void {
  const { slide, theme, ground, tell } = looked
  const inShapes = slide.els.filter(isWrittenInShape).filter(({ highlight }) => !highlight)
  const faint = [...textsOnGround(slide), ...inShapes].filter(text => {
    const colors = [...new Set(text.paras.flatMap(({ runs }) => runs.map(({ color = text.color }) => color)))]
    const isLostAt = (least: number) => (part: Box) =>
      // A company's people write in this colour on their page: pale as it may be, they want it so.
      colors.every(color => ground.readable(color, part, least) < 0.5 && !isOwnInk(color, ground.main(part), theme))
    const lines = linesOn(looked, text)
    const words = lines.flatMap(line => inParts(line, 2.5 * text.size))
    const needed = isDrawn && isOwn(text) ? Math.max(least, leastContrast(text)) : least
    return (text.alpha ?? 1) > 0.5 && (lines.some(isLostAt(needed)) || words.some(isLostAt(invisible)))
  })
  const drawn = faint.filter(text => isDrawn && isOwn(text))
  for (const text of faint.filter(text => !drawn.includes(text)).slice(0, 4))
    tell(`"${describeElement(text)}" can hardly be read on what lies under it — ${instead}`)
  if (drawn.length > 0) tellOfPaleColors(looked, drawn)
  const hasPaper = slide.els.some(({ name }) => name === 'Sheet')
  const lost = slide.els.find(
    one =>
      (one.t === 'table' || one.t === 'chart') &&
      !one.tpl &&
      !hasPaper &&
      ground.readable(themeOn(one.ground, theme).text, one, least) < 0.5,
  )
  if (lost) tell(`its ${lost.t} can hardly be read on what lies under it — choose another layout or design`)
}

/** All at once: they are mostly of one kind, as numbers on a map. */
function tellOfPaleColors({ theme, m, ground, tell }: Looked, texts: TextElement[]): void {
  const named = [...new Set(texts.map(text => `"${describeElement(text)}"`))].slice(0, 6).join(', ')
  const clearOn = (text: TextElement) =>
    readableOn(ground.main(wordsBox(text, m, theme)), [theme.text, white], leastContrast(text))
  const [clear, ...more] = new Set(texts.map(clearOn))
  const example = more.length > 0 ? '' : `, such as ${clear}`
  const them = texts.length > 1 ? 'them' : 'it'
  tell(`${named} can hardly be read on what lies under ${them} — give ${them} another colour${example}`)
}

export function tellOfSmallWords({ slide, tell }: Looked): void {
  const isSmall = (text: TextElement) => !text.inherits && text.size < leastSize(text)
  // The house's own line beside its titles is as small as that, and told by itself where it has to be smaller.
  const small = ownTexts(slide).find(
    text => isSmall(text) && !/^(Label|Message)$/.test(text.name ?? '') && !isFoot(text),
  )
  if (small)
    tell(
      `"${describeElement(small)}" is ${small.size} pt, too small to read — say it in fewer words, or split the slide`,
    )
  const table = slide.els.find(element => element.t === 'table' && element.size < 9)
  if (table) tell('its table is set too small to read — fewer rows or columns, or split it')
}

/** Their content is meant to take a page. */
const spacious: SlideLayout[] = [
  'bullets',
  'two-column',
  'comparison',
  'table',
  'metrics',
  'timeline',
  'pipeline',
  'cards',
]

/** Three steps and more stand in one row, which gets no higher with others. */
const isRowOfSteps = (slide: SlideSpec) => 'steps' in slide && slide.steps.length > 2

export function tellOfEmptiness({ slide, ground, tell }: Looked, written: SlideSpec): void {
  if (!spacious.includes(written.layout) || isRowOfSteps(written)) return
  const title = slide.els.filter(element => element.t === 'text').find(({ name }) => name === 'Title')
  const foot = title ? bottomOf(title) : 0
  const isContent = (element: SlideElement) => !element.tpl && element !== title && !isFoot(element)
  const isBesideTitle = (one: SlideElement) => {
    if (!title || !isContent(one)) return false
    const box = boxOf(one)
    return box.y < foot && (box.x >= rightOf(title) || rightOf(box) <= title.x)
  }
  const top = foot < ground.page.h / 2 && !slide.els.some(isBesideTitle) ? foot : 0
  const content = spanOf(
    slide.els.flatMap(one => (isContent(one) && 'h' in one && bottomOf(one) > top ? [boxOf(one)] : [])),
  )
  // What fills a page under its title does so beside or above one, too.
  const share = (content?.h ?? 0) / Math.min(ground.page.h - top, 0.8 * ground.page.h)
  if (share < 0.22)
    tell('most of the page under its title is empty — give it more to show, or join it with another slide')
}

/** The size of letters that a drawing names, in its own units. Diagrams of ours have them all alike. */
function labelSize(code: string): number {
  const sizes = [...code.matchAll(/font-size\s*[:=]\s*["']?([\d.]+)(?:px)?[;"'\s}]/g)].map(([, size]) => Number(size))
  return code.includes(diagramId) ? diagramSize : Math.min(...sizes)
}

/** As small as any other words may be. */
const leastLabel = 10

export function tellOfSmallLabels({ slide, tell }: Looked): void {
  for (const element of slide.els) {
    if (element.t !== 'draw' || element.tpl || element.kind !== 'svg') continue
    const size = (labelSize(element.code) * element.w) / (svgSize(element.code)?.w ?? element.w)
    if (size < leastLabel) {
      const about = Math.max(1, Math.round(size))
      tell(
        `the labels of its drawing come out about ${about} pt, too small to read — give it more room, or fewer boxes in a row`,
      )
    }
  }
}

export function tellOfCollisions({ slide, theme, m, ground, tell }: Looked): void {
  const standing = slide.els.flatMap((element): { element: SlideElement; box: Box }[] => {
    if (
      element.tpl ||
      isAslant(element) ||
      [...ornaments, housePanel].includes(element.name ?? '') ||
      element.t === 'line' ||
      element.t === 'path'
    )
      return []
    if (element.t === 'rect' || element.t === 'ellipse' || element.w >= ground.page.w - 2) return []
    return [{ element, box: element.t === 'text' ? wordsBox(element, m, theme) : element }]
  })
  // Where its number and its pictures stand, the template says.
  const off = standing.find(
    ({ element, box }) =>
      element.name !== 'Slide Number' &&
      !isPictureInPlace(element) &&
      (box.x < -2 || box.y < -2 || rightOf(box) > ground.page.w + 2 || bottomOf(box) > ground.page.h + 2),
  )
  if (off) tell(`"${describeElement(off.element)}" runs off the page — say it in fewer words`)
  const [pair] = standing.flatMap((one, i) =>
    standing.slice(i + 1).flatMap(other => {
      const shared = overlapOf(one.box, other.box)
      if (isFoot(one.element) && isFoot(other.element)) return []
      // Of what stands in the template's own places, only letters that touch count, which is looked for by itself.
      if ([one, other].every(({ element }) => element.t === 'text' && !!element.inherits)) return []
      const isLarge = areaOf(shared) > 0.03 * Math.min(areaOf(one.box), areaOf(other.box))
      return shared.w > 4 && shared.h > 4 && isLarge && showsIn(shared, one.element) && showsIn(shared, other.element)
        ? [[one, other]]
        : []
    }),
  )
  const [one, other] = pair ?? []
  if (one && other) {
    const areWords = [one, other].every(({ element }) => element.t === 'text')
    const way = areWords
      ? 'say it in fewer words, or split the slide'
      : 'make one of them smaller, or choose another design'
    tell(`${quoted(one.element)} runs into ${quoted(other.element)} — ${way}`)
  }
}

/** Of what is cut to an outline, its box may have empty corners. */
function showsIn({ x, y, w, h }: Box, element: SlideElement): boolean {
  if ((element.t !== 'image' && element.t !== 'draw') || !element.clip) return true
  const [pen, outline] = [newCanvas({ w: 1, h: 1 }), new Path2D(pathData(element.clip))]
  const shares = [0.1, 0.3, 0.5, 0.7, 0.9]
  return shares.some(down =>
    shares.some(across => pen.isPointInPath(outline, x + across * w - element.x, y + down * h - element.y)),
  )
}

/** How close these stand to each other, the template says. */
const isFoot = ({ name = '' }: SlideElement) => ['Footer', 'Date', 'Slide Number', 'Logo'].includes(name)

/** Around slanting words lies much that they don't touch. */
const isAslant = (element: SlideElement) => element.t === 'text' && (element.turn ?? 0) % 90 !== 0

/** No word is wider than the room. */
function holdsWords(text: TextElement, { m }: { m: TextMeasurer }): boolean {
  const { w } = text
  return text.paras.every(({ inherited, runs }) => {
    const paras = runs.flatMap(run =>
      wordsOfText(run.text).map(word => ({
        runs: [{ ...run, text: word }],
        ...(inherited && { inherited: { ...inherited, indent: 0, mark: null } }),
      })),
    )
    return paras.length === 0 || m.width(paras, text) <= w - (inherited?.indent ?? 0) + 0.01
  })
}
