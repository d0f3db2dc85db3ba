/*
 * Puts one drawing on the stage and answers with the area it covers and its full size. Mermaid
 * code is rendered to SVG first, so later steps know only SVG and HTML. The size is settled before
 * any markup is made, because the outer box and the drawing inside it both take it.
 */
import { numberBetween } from '../../../shared/basics/values'
import { drawingPage, type Size } from '../../../shared/slides/elements'
import type { Drawing, JobResult } from '../../../shared/slides/jobs'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { css, placedAt, tag } from '../markup'
import { isBroken, settleStage } from '../stage/settle'
import { drawingHtml } from './drawing'
import { renderMermaid } from './mermaid'
import { svgSize } from './svg'

/** Shows one figure at the page's top left, made smaller when it has to be. */
export async function showDrawing(job: Drawing): Promise<JobResult<'draw'>> {
  const theme = pickDeckTheme({ theme: job.theme })
  const kind = job.kind === 'html' ? 'html' : 'svg'
  const code = job.kind === 'mermaid' ? await renderMermaid(job.code, theme) : job.code
  const size = drawingSize(job, kind === 'svg' ? (svgSize(code) ?? { w: 1200, h: 800 }) : null)
  // Capped at 1, so a small drawing is never enlarged to fill the page.
  const fit = Math.min(1, drawingPage.w / size.w, drawingPage.h / size.h)
  // Photographs are cut at whole points.
  const [w = 1, h = 1] = [size.w, size.h].map(side => Math.max(1, Math.round(side * fit)))
  // The box keeps its full size and is only scaled, so layout inside doesn't change. Each side has
  // its own factor, as rounding may alter them differently.
  const style = css({
    ...placedAt({ x: 0, y: 0, ...size }),
    overflow: 'hidden',
    background: { white: '#FFFFFF', theme: theme.bg, transparent: 'transparent' }[job.background],
    'transform-origin': '0 0',
    transform: `scale(${w / size.w}, ${h / size.h})`,
  })
  const stage = await settleStage(tag('div', { style }, drawingHtml({ kind, code, ...size }, theme)))
  // A picture that fails to load throws nothing by itself; without this check the job would
  // succeed with nothing drawn.
  if ([...stage.querySelectorAll('img')].some(isBroken)) {
    throw new Error("the SVG couldn't be drawn as a picture — check it is one complete <svg>…</svg> with a viewBox")
  }
  return { seen: { x: 0, y: 0, w, h }, size }
}

/** A side that isn't asked for follows the drawing's own proportions. HTML has none. */
function drawingSize({ width = 0, height = 0 }: Pick<Drawing, 'width' | 'height'>, own: Size | null): Size {
  // For an SVG of 400 × 300, a width of 800 gives scale 2 and so a height of 600; with neither
  // side asked for, the longer becomes 1600 and the other 1200.
  const scale = own && (width / own.w || height / own.h || 1600 / Math.max(own.w, own.h))
  const side = (asked: number, usual: number, natural = 0) =>
    numberBetween(asked || natural * (scale ?? 0) || usual, usual, 16, 4000)
  return { w: side(width, 1600, own?.w), h: side(height, 900, own?.h) }
}
