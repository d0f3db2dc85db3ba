/*
 * Lays out a whole deck, keeps the result, and then renders single slides of it by their index.
 * layOut has to finish before showSlide is called, since slideAt throws where there is no deck or
 * no such slide. Both share one variable, so a new layout replaces the one before it. Showing a
 * slide builds its HTML, lets the stage settle, and measures the parts on it.
 */
import { messageOf } from '../../../shared/basics/values'
import { type LayoutResult, usualPage } from '../../../shared/slides/elements'
import type { JobPayload, ShownSlide } from '../../../shared/slides/jobs'
import { languagesIn } from '../../../shared/slides/language'
import { pageLike, type TemplateParts } from '../../../shared/slides/template'
import { type DeckTheme, pickDeckTheme } from '../../../shared/slides/themes'
import { type Diagram, drawDiagram } from '../drawings/mermaid'
import { importHtmlSlides, layoutDeck } from '../layouts'
import { boxOfRect } from '../layouts/pieces/geometry'
import { joinTitles } from '../layouts/pieces/slide-title'
import { GroundPainter } from '../look/ground-painter'
import { judge } from '../look/judge'
import { groundIn, makeLegible } from '../look/legible'
import { warmMathFonts } from '../stage/formulas'
import { isBroken, settleStage } from '../stage/settle'
import { renderStage } from '../stage/stage'
import { takeWordsOff } from '../stage/words-of-charts'
import { anyNumber } from '../template'
import { fillPages } from '../template/own-pages/fill-pages'
import { collectDeckMedia, mediaSizes } from './deck-media'
import { forFile, raisedWords } from './for-file'
import { framesWithFreeRoom } from './frames-with-room'
import { templateTheme } from './template-theme'

/** The deck that was laid out last, whose slides are then shown one by one. */
let current: { laid: LayoutResult; templateMedia: Record<string, string> } | null = null

/** Everything that takes waiting comes first: the layout itself measures and places in one go. */
export async function layOut({ deck: written, template }: JobPayload<'layout'>): Promise<LayoutResult> {
  // The empty footer comes before the spread, so a footer that the deck brings along wins over it.
  const deck = template && !hasFeet(template) ? { footer: '', ...written } : written
  const page = template ? pageLike(template.size) : usualPage
  const painter = new GroundPainter(page, template)
  const frames = template && (await framesWithFreeRoom(template, painter))
  const theme = frames ? templateTheme(deck, frames) : pickDeckTheme(deck)
  const media = collectDeckMedia(deck)
  // The fonts are only waited for. A diagram that fails doesn't reject here, as drawDiagrams turns
  // its error into an entry.
  const [sizes, drawings] = await Promise.all([mediaSizes(media), drawDiagrams(media.mermaid, theme), warmMathFonts()])
  const title = frames?.content.title
  const filled = template && fillPages(deck, template, sizes, title && joinTitles(deck, title, theme))
  for (const made of filled?.values() ?? []) {
    // Boxes are moved into the free room before the ground is read, because that is read at the
    // first box, or on the whole page where nothing is drawn. This also has to come before
    // layoutDeck, which is given these pages.
    const seen = await painter.beneathWords({ els: [], filled: made.page, part: made.part }, theme)
    for (const one of made.drawn) one.box = seen.freeRoom(one.box) ?? one.box
    made.ground = groundIn(made.drawn[0]?.box ?? page, seen, theme)
  }
  const html = await importHtmlSlides(deck, theme, page, !!template)
  const laid = layoutDeck(deck, theme, sizes, { page, drawings, html, template: frames, filled })
  await makeLegible(laid, deck, painter)
  await judge(laid, deck, painter)
  // Set only after the steps above have succeeded: if one throws, the deck laid out earlier can
  // still be shown.
  current = { laid, templateMedia: template?.media ?? {} }
  return forFile(laid)
}

/** Where a company's slides say nothing at their foot, new ones do so only if that is asked for. */
const hasFeet = ({ slides }: TemplateParts) =>
  slides.length === 0 || slides.some(({ xml }) => xml.includes('type="ftr"'))

function slideAt(index: number) {
  const slide = current?.laid.slides[index]
  if (!current || !slide) throw new Error('no deck laid out, or no such slide')
  const { laid, templateMedia } = current
  // A slide's own theme goes before that of the deck.
  return { slide, laid, templateMedia, theme: slide.theme ?? laid.theme }
}

function slideHtml(index: number, partsOnly: boolean): string {
  const { slide, laid, templateMedia, theme } = slideAt(index)
  // Asked of all slides together, so that each slide of a deck is rendered with the same answer.
  const { chinese } = languagesIn(laid.slides)
  const html = renderStage(slide, { theme, page: laid.page, chinese, templateMedia, partsOnly })
  // Page numbers are put in only now: index 0 shows 1. The pattern has to be a string or a global
  // expression, or replaceAll throws.
  return html.replaceAll(anyNumber, `${index + 1}`)
}

export async function showSlide({ index, parts = false }: JobPayload<'show'>): Promise<ShownSlide> {
  const stage = await settleStage(slideHtml(index, parts))
  const boxes = [...stage.querySelectorAll<HTMLElement>('[data-part]')]
  const { slide, theme } = slideAt(index)
  // The attribute holds the part's place in the slide's `els`, which is how a box on the stage
  // finds its element.
  const indexOf = (box: HTMLElement) => Number(box.dataset.part)
  const wordsOf = (box: HTMLElement) =>
    parts && slide.els[indexOf(box)]?.t === 'chart'
      ? takeWordsOff(box).map(words => raisedWords(words, theme))
      : undefined
  // Each box is measured before the words are taken off its chart, as the fields are evaluated in
  // this order.
  return {
    parts: boxes.map(box => ({ index: indexOf(box), ...boxOfRect(box.getBoundingClientRect()), words: wordsOf(box) })),
    broken: boxes.filter(box => [...box.querySelectorAll('img')].some(isBroken)).map(indexOf),
  }
}

/** By source. */
async function drawDiagrams(sources: string[], theme: DeckTheme): Promise<Map<string, Diagram>> {
  const drawings = new Map<string, Diagram>()
  // One after the other. A failed diagram has an empty drawing and the message as its fault, so
  // the rest of the deck is still laid out.
  for (const source of sources)
    drawings.set(source, await drawDiagram(source, theme).catch(error => ({ written: '', fault: messageOf(error) })))
  return drawings
}
