import type { Picture } from '../../../desktop'
import type { DeckSpec } from '../../../shared/slides/deck'
import { type DeckPicture, isPart, type LayoutResult, type PartElement } from '../../../shared/slides/elements'
import type { PageRect } from '../../../shared/slides/jobs'
import type { TemplateParts } from '../../../shared/slides/template'
import { pageScale, type SlidesPage, type SlidesWindow } from './slides-window'

export interface RenderedDeck {
  /** Its formulas, charts, drawings and videos name their pictures in `parts`. */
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

async function renderDeck(
  page: SlidesPage,
  deck: DeckSpec,
  { template, progress }: RenderOptions,
): Promise<RenderedDeck> {
  progress?.('layout', 0, 1)
  const laid = await page.send('layout', { deck, template })
  const rendered: RenderedDeck = { laid, shots: [], parts: new Map() }
  const total = laid.slides.length
  for (const [index, slide] of laid.slides.entries()) {
    progress?.('render', index, total)
    if (slide.els.some(isPart)) await cutParts(page, index, deck, rendered)
    await page.send('show', { index })
    rendered.shots.push(await previewOf(await page.capture()))
  }
  progress?.('render', total, total)
  return rendered
}

async function previewOf(photo: Picture): Promise<Uint8Array> {
  return (await photo.resize({ width: 1600, height: 900 })).jpeg(90)
}

/** What PowerPoint can't draw is photographed alone, on nothing, so that it sits on any background in the file. */
async function cutParts(page: SlidesPage, index: number, deck: DeckSpec, { laid, parts }: RenderedDeck): Promise<void> {
  const shown = await page.send('show', { index, parts: true })
  const photo = await page.capture()
  for (const { index: place, ...rect } of shown.parts) {
    const element = laid.slides[index]?.els[place]
    if (!element || !isPart(element)) continue
    if (shown.broken.includes(place))
      laid.warnings.push(`slide ${index + 1} (${deck.slides[index]?.layout}): ${brokenDrawing}`)
    const key = `${element.t === 'video' ? 'poster' : 'part'}:${index}:${place}`
    const picture = await cutPart(photo, rect, element, key)
    if (picture) parts.set(key, picture)
  }
}

const brokenDrawing =
  "its drawing couldn't be drawn — its code isn't a picture that can be read; fix it, or draw it with draw_figure and use that picture"

/** Strokes and the tails of letters reach a little beyond their box. */
const margin = 3

/** Gives the element its picture's key. Null for one that lies off the page. */
async function cutPart(photo: Picture, rect: PageRect, element: PartElement, key: string): Promise<DeckPicture | null> {
  const area = pixelsOf(rect, element.t === 'video' ? 0 : margin)
  const cut = photo.crop(area)
  if (cut.width < 2 || cut.height < 2) return null
  if (element.t === 'video') {
    element.poster = key
    return { data: await cut.jpeg(88), ext: 'jpeg' }
  }
  const [x, y, w, h] = [Math.max(0, area.x), Math.max(0, area.y), cut.width, cut.height].map(
    pixels => pixels / pageScale,
  )
  Object.assign(element, { src: key, x, y, w, h })
  return { data: await cut.png(), ext: 'png' }
}

function pixelsOf({ x, y, width, height }: PageRect, around: number): PageRect {
  const [start, length] = around > 0 ? [Math.floor, Math.ceil] : [Math.round, Math.round]
  return {
    x: start((x - around) * pageScale),
    y: start((y - around) * pageScale),
    width: length((width + 2 * around) * pageScale),
    height: length((height + 2 * around) * pageScale),
  }
}
