// A page in HTML that goes into a company's template: what stands in the way of the template's own look gives way to it.
import { colorDistance } from '../../../../shared/slides/colors'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement, TextElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import type { ImportedSlide } from '../context'
import { bottomOf, liesInside, overlapOf } from '../pieces/geometry'
import { describeElement } from '../pieces/warnings'

interface Page {
  slide: SlideSpec
  html?: ImportedSlide
}

const hidden =
  "its background hides the template's page, with the logo and all — leave it out, or set footer: false if that is meant"

/** The page without white paper of its own, which would hide the logo, and with its heading where the template has titles. */
export function inHouseStyle({ slide, html }: Page, { theme, title: place, body }: TemplateFrame, page: Box): Page {
  if (!html || !theme) return { slide, html }
  const els = html.els.filter(element => !isPaper(element, theme.bg, page))
  const tellOf = (text: string) => ({ slide, html: { ...html, els, warnings: [...html.warnings, text] } })
  if ('footer' in slide && slide.footer === false) return { slide, html: { ...html, els } }
  if (els.some(element => element.t === 'rect' && element.fill && liesInside(page, element, 2))) return tellOf(hidden)
  const heading = slide.title?.trim() || !place || place.turn ? undefined : headingOf(els, page)
  if (!heading || !place) return { slide, html: { ...html, els } }

  const title = heading.paras.map(({ runs }) => runsText(runs)).join(' ')
  const rest = els.filter(element => element !== heading && !isOrnament(element, heading, page))
  const top = Math.ceil(body ? body.y - 24 : bottomOf(place) + 2)
  if (rest.every(element => 'y' in element && element.y >= top))
    return { slide: { ...slide, title }, html: { ...html, els: rest } }
  return tellOf(
    `"${describeElement(heading)}" is not where the other slides have their titles — give it as the slide's title, and let the rest start below y ${top}`,
  )
}

/** A ground over the whole page that hardly differs from the template's. */
function isPaper(element: SlideElement, ground: string, page: Box): boolean {
  if (element.t !== 'rect' || element.stroke || !liesInside(page, element, 2)) return false
  const colors = element.grad ? element.grad.stops.map(({ color }) => color) : [element.fill ?? ground]
  return colors.every(color => colorDistance(color, ground) < 45)
}

/** The largest words at the top, unless they stand on something of their own. */
function headingOf(els: SlideElement[], page: Box): TextElement | undefined {
  const atTop = els.filter(element => element.t === 'text').filter(text => bottomOf(text) < 0.25 * page.h)
  const [largest] = atTop.toSorted((a, b) => b.size - a.size)
  if (!largest || largest.size < 20) return undefined
  const isUnder = (element: SlideElement) => {
    if (element.t === 'text' || element.t === 'line' || isBand(element, page)) return false
    const shared = overlapOf(element, largest)
    return Math.min(shared.w, shared.h) > 8
  }
  return els.some(isUnder) ? undefined : largest
}

/** What goes with a heading: a band under it, a bar or a rule beside it. The template's titles have their own. */
function isOrnament(element: SlideElement, heading: Box, page: Box): boolean {
  const around = { x: heading.x - 24, y: heading.y - 24, w: heading.w + 48, h: heading.h + 48 }
  const isStroke = element.t === 'rect' && Math.min(element.w, element.h) <= 8 && liesInside(element, around, 0)
  return isStroke || isBand(element, page)
}

const isBand = (element: SlideElement, page: Box) =>
  element.t === 'rect' && element.y < 2 && element.w > 0.9 * page.w && element.h < 0.25 * page.h
