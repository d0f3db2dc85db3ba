import type { LayoutResult } from '../../../shared/slides/elements'
import type { JobPayload, ShownSlide } from '../../../shared/slides/jobs'
import type { DeckTheme } from '../../../shared/slides/themes'
import { renderMermaid } from '../drawings/mermaid'
import { importHtmlSlides, layoutDeck } from '../layouts'
import { warmMathFonts } from '../stage/formulas'
import { isBroken, settleStage } from '../stage/settle'
import { renderStage } from '../stage/stage'
import { readTemplateFrames } from '../template'
import { collectDeckMedia, mediaSizes } from './deck-media'
import { templateTheme } from './template-theme'

/** The deck that was laid out last, whose slides are then shown one by one. */
let current: { laid: LayoutResult; templateMedia: Record<string, string> } | null = null

/** Everything that takes waiting comes first: the layout itself measures and places in one go. */
export async function layOut({ deck, template }: JobPayload<'layout'>): Promise<LayoutResult> {
  const frames = template && readTemplateFrames(template)
  const theme = templateTheme(deck, frames, template?.styleOnly)
  const media = collectDeckMedia(deck)
  const [sizes, drawings] = await Promise.all([mediaSizes(media), drawDiagrams(media.mermaid, theme), warmMathFonts()])
  const html = await importHtmlSlides(deck, theme)
  const laid = layoutDeck(deck, theme, sizes, { drawings, html, template: template?.styleOnly ? undefined : frames })
  current = { laid, templateMedia: template?.media ?? {} }
  return laid
}

export async function showSlide({ index, parts = false }: JobPayload<'show'>): Promise<ShownSlide> {
  if (!current) throw new Error('no deck laid out')
  const { laid, templateMedia } = current
  const slide = laid.slides[index]
  if (!slide) throw new Error('no such slide')
  const stage = await settleStage(renderStage(slide, { theme: laid.theme, templateMedia, partsOnly: parts }))
  const boxes = [...stage.querySelectorAll<HTMLElement>('[data-part]')]
  const indexOf = (box: HTMLElement) => Number(box.dataset.part)
  return {
    parts: boxes.map(box => {
      const { x, y, width, height } = box.getBoundingClientRect()
      return { index: indexOf(box), x, y, width, height }
    }),
    broken: boxes.filter(box => [...box.querySelectorAll('img')].some(isBroken)).map(indexOf),
  }
}

/** SVG by source. A diagram with a fault is missing, and the layout warns of it. */
async function drawDiagrams(sources: string[], theme: DeckTheme): Promise<Map<string, string>> {
  const drawings = new Map<string, string>()
  for (const source of sources) {
    try {
      drawings.set(source, await renderMermaid(source, theme))
    } catch (error) {
      console.warn('mermaid failed', String(error))
    }
  }
  return drawings
}
