import type { Crop, DeckSpec } from '../../../shared/slides/deck'
import {
  type Box,
  type DeckPicture,
  type DrawElement,
  isPart,
  type LayoutResult,
  type Size,
} from '../../../shared/slides/elements'
import { movedPath, pathBounds } from '../../../shared/slides/paths'
import { pageLike, type TemplateParts } from '../../../shared/slides/template'
import { pageScale, type SlidesPage, type SlidesWindow } from './slides-window'

export interface RenderedDeck {
  /** Formulas, charts, drawings and videos name their pictures in `parts`. */
  laid: LayoutResult
  /** A JPEG of every slide. */
  shots: Uint8Array[]
  parts: Map<string, DeckPicture>
}

export interface RenderOptions {
  template?: TemplateParts
  signal?: AbortSignal
  progress?(stage: 'layout' | 'render', done: number, total: number): void
}

/** Lays a deck out and photographs it. Its media are named by their addresses. */
export function drawDeck(window: SlidesWindow, deck: DeckSpec, options: RenderOptions = {}): Promise<RenderedDeck> {
  return window.use(page => renderDeck(page, deck, options), options.signal)
}

/** What fits into one picture. */
const mostPages = 16

/**
 * The template's own pages small on one JPEG, each under its name. The browser leaves out pixels, and with them thin strokes,
 * where a photograph has fewer than half of those that the page is drawn with.
 */
export function drawOverview(window: SlidesWindow, template: TemplateParts): Promise<Uint8Array | null> {
  return window.use(async page => {
    const pages = (await page.send('template:facts', { template })).pages.slice(0, mostPages)
    const area = pageLike(template.size)
    page.resize(area)
    const images: Uint8Array[] = []
    for (const shown of pages) {
      await page.send('standing', { template, page: shown })
      images.push(await page.photograph({ area, scale: pageScale / 2, jpeg: 90 }))
    }
    return images.length > 0 ? page.send('sheet', { images, labels: pages.map(({ name }) => name), columns: 4 }) : null
  })
}

async function renderDeck(
  page: SlidesPage,
  deck: DeckSpec,
  { template, progress }: RenderOptions,
): Promise<RenderedDeck> {
  progress?.('layout', 0, 1)
  const laid = await page.send('layout', { deck, template })
  page.resize(laid.page)
  const rendered: RenderedDeck = { laid, shots: [], parts: new Map() }
  const total = laid.slides.length
  // Previews of any proportions have as many pixels as 1600 × 900.
  const scale = Math.sqrt((1600 * 900) / (laid.page.w * laid.page.h))
  for (const [index, slide] of laid.slides.entries()) {
    progress?.('render', index, total)
    if (slide.els.some(isPart)) await cutParts(page, index, deck, rendered)
    await page.send('show', { index })
    rendered.shots.push(await page.photograph({ area: laid.page, scale, jpeg: 90 }))
  }
  progress?.('render', total, total)
  return rendered
}

/** What PowerPoint can't draw is photographed alone, on nothing, so that it sits on any background in the file. */
async function cutParts(page: SlidesPage, index: number, deck: DeckSpec, { laid, parts }: RenderedDeck): Promise<void> {
  const shown = await page.send('show', { index, parts: true })
  laid.warnings.push(...shown.broken.map(() => `slide ${index + 1} (${deck.slides[index]?.layout}): ${brokenDrawing}`))
  for (const { index: place, words, ...box } of shown.parts) {
    const element = laid.slides[index]?.els[place]
    const cut = element?.t === 'draw' ? insideOutline(element) : undefined
    const area = onPage(cut ?? box, element?.t === 'video' ? 0 : margin, laid.page)
    if (!element || !isPart(element) || area.w <= 0 || area.h <= 0) continue
    if (element.t === 'video') {
      element.poster = `poster:${index}:${place}`
      parts.set(element.poster, { data: await page.photograph({ area, scale: pageScale, jpeg: 88 }), ext: 'jpeg' })
    } else {
      const src = `part:${index}:${place}`
      Object.assign(element, { src, ...area, words, ...(cut && { ...cut, crop: cropTo(cut, area) }) })
      parts.set(src, { data: await page.photograph({ area, scale: pageScale }), ext: 'png' })
    }
  }
}

/** What is cut to the outline of its place is just as large as that, however much of it is drawn on. */
function insideOutline({ x, y, clip }: DrawElement): (Box & Pick<DrawElement, 'clip'>) | undefined {
  const bounds = pathBounds(clip ?? [])
  return clip && { ...bounds, x: x + bounds.x, y: y + bounds.y, clip: movedPath(clip, -bounds.x, -bounds.y) }
}

const cropTo = (seen: Box, { x, y, w, h }: Box): Crop => [
  (seen.x - x) / w,
  (seen.y - y) / h,
  (x + w - seen.x - seen.w) / w,
  (y + h - seen.y - seen.h) / h,
]

const brokenDrawing =
  "its drawing couldn't be drawn — its code isn't a picture that can be read; fix it, or draw it with draw_figure and use that picture"

/** Strokes and the tails of letters reach a little beyond their box. */
const margin = 3

/** A place with some margin, in whole points, and only as far as the page goes. */
function onPage({ x, y, w, h }: Box, margin: number, page: Size): Box {
  const [left, top] = [Math.max(0, Math.round(x - margin)), Math.max(0, Math.round(y - margin))]
  const right = Math.min(page.w, Math.round(x + w + margin))
  const bottom = Math.min(page.h, Math.round(y + h + margin))
  return { x: left, y: top, w: right - left, h: bottom - top }
}
