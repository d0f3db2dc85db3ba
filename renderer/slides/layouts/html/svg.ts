import type { Box } from '../../../../shared/slides/elements'
import { storedIn } from '../../bridge'
import { css } from '../../markup'
import { rounded } from '../pieces/geometry'
import type { Layer } from '../pieces/shapes'
import { lengthIn } from '../values/css-paint'
import { lookOf, type Reading } from './reading'
import { isTurned, svgToShapes } from './svg-shapes'

/** A drawing in a page: as lines, shapes and labels where it uses nothing else, else whole as a picture. */
export function svgElements(svg: SVGElement, box: Box, opacity: number, reading: Reading): Layer {
  if (box.w < 0.5 || box.h < 0.5) return []
  if ([...svg.querySelectorAll('*')].every(carriesOver)) return svgToShapes(svg, opacity, reading)
  return { t: 'draw', ...rounded(box), kind: 'svg', code: serializeSvg(svg, box) }
}

const plainKinds =
  'g, line, path, polyline, polygon, rect, circle, ellipse, text, tspan, defs, marker, title, desc, style'

function carriesOver(element: Element): boolean {
  if (!element.matches(plainKinds)) return false
  if (element.closest('defs, marker')) return true
  // A label is one level line.
  if (element.matches('tspan ~ tspan:is([y], [dy]), tspan[x][dy]')) return false
  if (element.localName === 'text' && isTurned((element as SVGTextElement).getScreenCTM())) return false
  const { fill, fillRule, stroke, strokeDasharray, filter, clipPath, maskImage } = getComputedStyle(element)
  // Where outlines lie in each other, PowerPoint knows only the other rule.
  const outlines = element.getAttribute('d')?.match(/m/gi) ?? []
  if (fill !== 'none' && fillRule === 'nonzero' && outlines.length > 1) return false
  if (stroke !== 'none' && strokeDasharray !== 'none' && isPartlyDrawn(element, strokeDasharray)) return false
  return !/url\(/.test(fill + stroke) && [filter, clipPath, maskImage].every(effect => effect === 'none')
}

/** The ring of a chart is a circle whose one dash is as long as its share. Real dashes are short. */
function isPartlyDrawn(outline: Element, dashes: string): boolean {
  if (!('getTotalLength' in outline) || !outline.checkVisibility()) return false
  const shape = outline as SVGGeometryElement
  const length = shape.pathLength.baseVal || shape.getTotalLength()
  return dashes.split(', ').some(dash => lengthIn(dash) > 0.4 * length)
}

const bakedProperties = `fill fill-opacity stroke stroke-width stroke-opacity stroke-dasharray stroke-linecap stroke-linejoin opacity
  font-family font-size font-weight font-style text-anchor dominant-baseline color visibility display
  marker-start marker-end marker-mid stop-color stop-opacity filter clip-path mask-image
  stroke-dashoffset transform transform-origin transform-box fill-rule clip-rule paint-order vector-effect
  stroke-miterlimit letter-spacing mix-blend-mode flood-color flood-opacity color-interpolation-filters`

/** The drawing on its own, with what the page's style sheets gave it written into it. */
function serializeSvg(svg: SVGElement, { w, h }: Box): string {
  const copy = svg.cloneNode(true) as SVGElement
  const copies = [copy, ...copy.querySelectorAll('*')]
  for (const [i, original] of [svg, ...svg.querySelectorAll('*')].entries())
    copies[i]?.setAttribute('style', css(lookOf(getComputedStyle(original), bakedProperties)))
  copy.style.transform = 'none' // it has moved the box already
  if (!copy.hasAttribute('viewBox')) copy.setAttribute('viewBox', `0 0 ${w} ${h}`)
  copy.setAttribute('width', String(w))
  copy.setAttribute('height', String(h))
  return storedIn(new XMLSerializer().serializeToString(copy))
}
