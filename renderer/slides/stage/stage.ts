import { lookUp } from '../../../shared/basics/look-up'
import {
  type Box,
  isPart,
  type LaidSlide,
  type MathElement,
  type PartElement,
  type SlideElement,
  type TextElement,
} from '../../../shared/slides/elements'
import { languagesIn } from '../../../shared/slides/language'
import { themeOn } from '../../../shared/slides/own-ground'
import type { DeckTheme } from '../../../shared/slides/themes'
import { bridge } from '../bridge'
import { chartInLargestWords } from '../charts/largest-words'
import { drawingHtml } from '../drawings/drawing'
import { isUpright } from '../layouts/pieces/geometry'
import { css, filling, placedAt, tag, verticalPlaces } from '../markup'
import { renderFormula } from './formulas'
import { clipPath, imageHtml, videoPoster } from './media'
import { paragraphsHtml } from './paragraphs'
import { dropShadow, lineHtml, pathHtml, shapeHtml } from './shapes'
import { tableHtml } from './table'

export interface StageOptions {
  theme: DeckTheme
  page: Box
  /** Data URLs of a template's pictures, by their paths in it. */
  templateMedia: Record<string, string>
  /** The deck's kind of Chinese: a slide of few words may not tell. */
  chinese?: string
  /** Draws only what goes into the file as a picture, on nothing. */
  partsOnly: boolean
}

type Painters = {
  [Kind in SlideElement['t']]: (
    element: Extract<SlideElement, { t: Kind }>,
    stage: StageOptions,
    index: number,
  ) => string
}

const painters: Painters = {
  text: (text, { theme }) => textHtml(text, theme),
  rect: shapeHtml,
  ellipse: shapeHtml,
  line: lineHtml,
  path: pathHtml,
  table: (table, { theme }) => tableHtml(table, themeOn(table.ground, theme)),
  image: (image, stage) => imageHtml(image, sourceOf(image.src, stage)),
  video: (video, stage, index) => partBox(video, index, videoPoster(sourceOf(video.src, stage), !stage.partsOnly)),
  math: (math, _, index) => partBox(math, index, mathHtml(math)),
  chart(part, { theme, page }, index) {
    // An upright page is seen from afar.
    const look = { ...part, zoom: isUpright(page) ? 1.3 : 1 }
    return partBox(part, index, chartInLargestWords(part.chart, themeOn(part.ground, theme), part, look))
  },
  draw(draw, { theme }, index) {
    const drawn =
      draw.tpl && draw.kind === 'html' ? tag('div', { class: 'decoration' }, draw.code) : drawingHtml(draw, theme)
    const clip = clipPath(draw.clip)
    return partBox(draw, index, clip ? tag('div', { style: css({ ...filling, 'clip-path': clip }) }, drawn) : drawn)
  },
}

/** A laid slide as markup to be photographed. Its parts carry their place among the elements as `data-part`. */
export function renderStage(slide: LaidSlide, stage: StageOptions): string {
  const elements = slide.els.map((element, index) =>
    stage.partsOnly && !isPart(element) ? '' : elementHtml(element, stage, index),
  )
  // Commas of Taiwan stand at another place than those of China, and Turkish has capitals of its own.
  const said = languagesIn([slide]).main
  const main = said.startsWith('zh-') ? (stage.chinese ?? said) : said
  const under = slide.filled && !stage.partsOnly ? [slide.filled.html] : []
  return pageHtml([...under, ...elements], stage, hasOtherLetters.test(main) ? undefined : main)
}

export function elementHtml(element: SlideElement, stage: StageOptions, index: number): string {
  const paint = painters[element.t] as (element: SlideElement, stage: StageOptions, index: number) => string
  const painted = paint(element, stage, index)
  return element.casts
    ? tag('div', { style: css({ position: 'absolute', inset: 0, ...dropShadow(element.casts) }) }, painted)
    : painted
}

export function pageHtml(elements: string[], { theme, page, partsOnly }: StageOptions, lang?: string): string {
  const background = !partsOnly && theme.bg
  return tag('div', { style: css({ ...placedAt(page), overflow: 'hidden', background }), lang }, ...elements)
}

/** For these, a browser that knows the language takes another typeface than the one in which their lines were measured. */
const hasOtherLetters = /^(?:ar|he|hi|th|bn|ta|ka|hy)-/

export function sourceOf(src: string, { templateMedia }: Pick<StageOptions, 'templateMedia'>): string {
  return src.startsWith('tpl:') ? (lookUp(templateMedia, src.slice(4)) ?? '') : bridge().loadable(src)
}

function partBox(part: PartElement, index: number, inner: string): string {
  return tag('div', { 'data-part': index, style: css(placedAt(part)) }, inner)
}

function textHtml(text: TextElement, theme: DeckTheme): string {
  const { turn } = text
  const style = css({
    ...placedAt(text),
    display: 'flex',
    'flex-direction': 'column',
    'justify-content': verticalPlaces[text.valign ?? 'top'],
    opacity: text.alpha?.toString(),
    transform: !!turn && `rotate(${turn}deg)`,
  })
  return tag('div', { style }, paragraphsHtml(text.paras, text, theme))
}

function mathHtml({ latex, inline, color, size }: MathElement): string {
  const centred = { display: 'flex', 'align-items': 'center', 'justify-content': 'center', 'white-space': 'nowrap' }
  const style = css({ ...filling, ...centred, color, 'font-size': size })
  return tag('div', { class: 'formula', style }, renderFormula(latex, !inline))
}
