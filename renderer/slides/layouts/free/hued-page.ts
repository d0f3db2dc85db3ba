import { colorDistance } from '../../../../shared/slides/colors'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { type PathSegment, twoDecimals } from '../../../../shared/slides/paths'
import type { TemplateFrame, TemplateFrames } from '../../../../shared/slides/template-frames'
import { wordsBox } from '../../look/looked'
import type { ImportedSlide } from '../context'
import { areaOf, bottomOf, liesInside, overlapOf } from '../pieces/geometry'
import type { TextMeasurer } from '../pieces/measurer'

interface OnHue {
  slide: SlideSpec
  html: ImportedSlide
  frame: TemplateFrame
}

/**
 * A page without a title that its HTML fills with a colour on which the company has a page, too: there it keeps the
 * logo and the like that the company's has, where the HTML leaves room for them.
 */
export function onHuedPage(
  { slide, html }: { slide: SlideSpec; html?: ImportedSlide },
  { content, hued = [] }: TemplateFrames,
  page: Box,
  m: TextMeasurer,
): OnHue | undefined {
  if (slide.layout !== 'html' || !html || !content.theme || slide.title?.trim()) return undefined
  const { theme } = content
  const grounds = html.els.filter(one => one.t === 'rect' && isGround(one, html.els, page))
  const [color = slide.background, ...others] = grounds.flatMap(one => (one.t === 'rect' && one.fill) || [])
  if (!color?.startsWith('#') || others.length > 0) return undefined
  const [{ h: depth } = page] = grounds.flatMap(one => (one.t === 'rect' ? one : []))
  const els = html.els.filter(one => !grounds.includes(one)).map(one => toFoot(one, depth, page))
  const boxes = els.flatMap((one: SlideElement) => (one.t === 'text' ? wordsBox(one, m, theme) : 'h' in one ? one : []))
  for (const { color: own, atEdge, isWhole, frame } of hued) {
    const free = atEdge.filter(box => boxes.every(other => areaOf(overlapOf(box, other)) < 1))
    if (colorDistance(own, color) >= 45 || free.length === 0 || (isWhole && free.length < atEdge.length)) continue
    return {
      slide: { ...slide, background: undefined, footer: false },
      html: { ...html, els },
      frame: { ...frame(free), theme },
    }
  }
  return undefined
}

/** Many end it over the foot of the page, and leave that to the company. */
function isGround(ground: Box, els: SlideElement[], page: Box): boolean {
  const isOver = (one: SlideElement) => ('h' in one ? bottomOf(one) : Math.max(one.y1, one.y2)) < bottomOf(ground) + 2
  return liesInside(page, ground, 2) || (liesInside({ ...page, h: 0.8 * page.h }, ground, 2) && els.every(isOver))
}

/** What ended with such a ground would be cut off in the middle of the page. */
function toFoot(one: SlideElement, depth: number, page: Box): SlideElement {
  const isShape = one.t === 'rect' || one.t === 'ellipse' || (one.t === 'path' && !one.preset)
  if (!isShape || depth > page.h - 2 || Math.abs(bottomOf(one) - depth) > 2) return one
  const h = page.h - one.y
  if (one.t !== 'path') return { ...one, h }
  const lower = (at: number) => twoDecimals(one.y + ((at - one.y) * h) / one.h)
  const segs = one.segs.map(([letter, ...at]) => [letter, ...at.map((n, i) => (i % 2 ? lower(n) : n))] as PathSegment)
  return { ...one, h, segs }
}
