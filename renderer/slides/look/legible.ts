import { chroma, contrast, mixColor } from '../../../shared/slides/colors'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { Box, LayoutResult, SlideElement } from '../../../shared/slides/elements'
import type { OwnGround } from '../../../shared/slides/own-ground'
import type { SeenLine } from '../../../shared/slides/template-pages'
import { colorsByName, type DeckTheme } from '../../../shared/slides/themes'
import { isDrawnByHand } from '../layouts/free/drawn-by-hand'
import { grown, sum } from '../layouts/pieces/geometry'
import { white } from '../layouts/pieces/ink'
import type { StageOptions } from '../stage/stage'
import type { Ground } from './ground'
import type { GroundPainter } from './ground-painter'
import { linesOf } from './seen-words'

/** Faint on purpose, but not lost. */
export const feet = ['Footer', 'Date', 'Slide Number']

/** A template's own things are as its people want them, and these are faint or small on purpose. */
const aside = [...feet, 'Logo', 'Watermark', 'Mark']

export const isContent = ({ tpl, name = '' }: SlideElement) => !tpl && !aside.includes(name)

/** What words need to be read from afar. A company's titles and names stay in its colours. */
export const leastContrast = ({ name = '' }: SlideElement, { template }: DeckSpec) =>
  feet.includes(name) ? 1.5 : template && ['Title', 'Subtitle', 'Authors'].includes(name) ? ofCompany : 3

/** In its own places, a company may write paler than others would. */
export const ofCompany = 1.8

/**
 * The one rule for the colour of words: one that can't be read where it stands becomes the colour of the theme that can be
 * read best there. What the model has chosen itself stays.
 */
export async function makeLegible(laid: LayoutResult, deck: DeckSpec, painter: GroundPainter): Promise<void> {
  for (const [i, slide] of laid.slides.entries()) {
    const theme = slide.theme ?? laid.theme
    const written = deck.slides[i]
    const named = written && isDrawnByHand(written) ? inksOf(theme) : undefined
    const stage = { theme, page: laid.page, templateMedia: {}, partsOnly: false }
    // The words of a chart stand on the page, beside its bars.
    const ground = await painter.beneathWords({ ...slide, els: slide.els.filter(({ t }) => t !== 'chart') }, theme)
    const isOurs = (color: string) => !named || named.includes(color)
    const kept = slide.els.filter(element => !deck.template || !isCrammed(element, stage, ground))
    slide.els = kept.map(element => inReadableColors(element, stage, ground, isOurs, leastContrast(element, deck)))
  }
}

/** Between a company's logos, a page number would look like a part of them. On a field of its own it stands well. */
function isCrammed(element: SlideElement, stage: StageOptions, ground: Ground): boolean {
  const lines = element.t === 'text' && feet.includes(element.name ?? '') ? linesOf(element, stage) : []
  const onPage = lines.filter(({ box }) => ground.main(box) === ground.main(ground.page))
  return onPage.some(({ box, size }) => ground.evenness(grown(box, 0.6 * size, 0)) < 0.95)
}

/** What a page drawn by hand leaves to the theme. White is written on its main colours, which may be too pale for that. */
function inksOf(theme: DeckTheme): string[] {
  const { text, title, accent, accent2 } = colorsByName(theme)
  const isPale = [accent, accent2].some(color => contrast(white, color) < 2)
  return [text, title, accent, accent2, ...(isPale ? [white] : [])]
}

function inReadableColors(
  element: SlideElement,
  stage: StageOptions,
  ground: Ground,
  isOurs: (color: string) => boolean,
  least: number,
): SlideElement {
  const { theme } = stage
  if (!isContent(element) && !feet.includes(element.name ?? '')) return element
  if (element.t === 'math') {
    const color = readableOn(ground, [{ box: element }], theme)
    return isOurs(element.color) ? { ...element, color: color(element.color) } : element
  }
  if (element.t === 'chart' || element.t === 'table') {
    const own = groundIn(element, ground, theme)
    return own.text === theme.text && contrast(theme.accent, own.bg) >= 3 ? element : { ...element, ground: own }
  }
  if (element.t !== 'text') return element
  const lines = linesOf(element, stage)
  const color = readableOn(ground, lines, theme, least)
  // Quiet words are small: where they would be too pale for that, they are like all others.
  const isLost = isContent(element) && readableOn(ground, lines, theme, 4.5)(theme.muted) !== theme.muted
  const readable = (own: string) => (isOurs(own) ? color(isLost && own === theme.muted ? theme.text : own) : own)
  const paras = element.paras.map(para => ({
    ...para,
    runs: para.runs.map(run => (run.color ? { ...run, color: readable(run.color) } : run)),
  }))
  return { ...element, color: readable(element.color), paras }
}

/** What one really sees in a place, and what can be read there: the theme's words if they can. */
export const groundIn = (box: Box, ground: Ground, theme: DeckTheme): OwnGround => ({
  bg: ground.main(box),
  text: readableOn(ground, [{ box }], theme)(theme.text),
})

type Inked = Pick<SeenLine, 'box'> & Partial<SeenLine>

/** Each colour is looked at where it is. */
function readableOn(ground: Ground, all: Inked[], { text, onAccent }: DeckTheme, least = 3) {
  return (own: string) => {
    const lines = all.filter(({ color = own }) => color === own.toUpperCase())
    const shareOf = (color: string, ratio = Math.max(3, least)) =>
      sum(lines.map(({ box }) => ground.readable(color, box, ratio) * box.w))
    // Stressed words in a pale colour are told from others by a tone of it.
    const tones = chroma(own) > 60 ? [own, mixColor(own, text, 0.55)] : [own]
    const tone = tones.find(color => shareOf(color, least) >= 0.85 * sum(lines.map(({ box }) => box.w)))
    if (tone) return tone
    // Of two that can be read as well, light words stay light.
    const [clearest = own] = [text, onAccent, white, '#000000'].toSorted(
      (one, other) => shareOf(other) - shareOf(one) || contrast(one, own) - contrast(other, own),
    )
    return clearest
  }
}
