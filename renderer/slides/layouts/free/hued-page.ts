import { colorDistance } from '../../../../shared/slides/colors'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { TemplateFrame, TemplateFrames } from '../../../../shared/slides/template'
import { wordsBox } from '../../look/looked'
import type { ImportedSlide } from '../context'
import { areaOf, liesInside, overlapOf } from '../pieces/geometry'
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
  const grounds = html.els.filter(one => one.t === 'rect' && liesInside(page, one, 2))
  const [color = slide.background, ...others] = grounds.flatMap(one => (one.t === 'rect' && one.fill) || [])
  if (!color?.startsWith('#') || others.length > 0) return undefined
  const els = html.els.filter(one => !grounds.includes(one))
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
