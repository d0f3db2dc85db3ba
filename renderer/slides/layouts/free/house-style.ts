// A page in HTML that goes into a company's template: what stands in the way of the template's own look gives way to it.
import { colorDistance } from '../../../../shared/slides/colors'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement, TextElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { TemplateFrame } from '../../../../shared/slides/template'
import type { ImportedSlide } from '../context'
import { bottomOf, liesInside, overlapOf } from '../pieces/geometry'

interface Page {
  slide: SlideSpec
  html?: ImportedSlide
}

const hidden =
  "its background hides the template's page, with the logo and all — leave it out, or set footer: false if that is meant"

/** The page without white paper of its own, which would hide the logo, and with its heading where the template has titles. */
export function inHouseStyle({ slide, html }: Page, { theme, title: place, body }: TemplateFrame, page: Box): Page {
  if (slide.layout !== 'html' || !html || !theme) return { slide, html }
  const els = html.els.filter(element => !isPaper(element, theme.bg, page))
  const isWhole = slide.footer === false
  const hidesPage =
    !isWhole && els.some(element => element.t === 'rect' && element.fill && liesInside(page, element, 2))
  const own = { els, warnings: [...html.warnings, ...(hidesPage ? [hidden] : [])] }
  const heading = slide.title?.trim() || isWhole ? undefined : headingOf(els, page)
  const rest = els.filter(element => element !== heading && !(heading && isOrnament(element, heading)))
  const top = place && !place.turn ? (body ? body.y - 24 : bottomOf(place) + 2) : Infinity
  if (!heading || !rest.every(element => 'y' in element && element.y >= top)) return { slide, html: own }
  const title = heading.paras.map(({ runs }) => runsText(runs)).join(' ')
  return { slide: { ...slide, title }, html: { ...own, els: rest } }
}

/** A ground over the whole page that hardly differs from the template's. */
function isPaper(element: SlideElement, ground: string, page: Box): boolean {
  if (element.t !== 'rect' || element.stroke || !liesInside(page, element, 2)) return false
  const colors = element.grad ? element.grad.stops.map(({ color }) => color) : [element.fill ?? ground]
  return colors.every(color => colorDistance(color, ground) < 45)
}

/** The largest words at the top, unless they stand on something of their own. */
function headingOf(els: SlideElement[], page: Box): TextElement | undefined {
  const atTop = els.filter(element => element.t === 'text' && bottomOf(element) < 0.25 * page.h)
  const [largest] = atTop.filter(element => element.t === 'text').toSorted((a, b) => b.size - a.size)
  const isUnder = (element: SlideElement) =>
    element.t !== 'line' && element !== largest && !!largest && Math.min(...sidesOf(overlapOf(element, largest))) > 8
  return largest && largest.size >= 20 && !els.some(isUnder) ? largest : undefined
}

const sidesOf = ({ w, h }: Box) => [w, h]

/** A bar or a rule beside the heading: the template's titles have ornaments of their own. */
function isOrnament(element: SlideElement, heading: Box): boolean {
  const around = { x: heading.x - 24, y: heading.y - 24, w: heading.w + 48, h: heading.h + 48 }
  return element.t === 'rect' && Math.min(element.w, element.h) <= 8 && liesInside(element, around, 0)
}
