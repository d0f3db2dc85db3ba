import { messageOf } from '../../../../shared/basics/values'
import type { ElementType } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { areaOf, bottomOf, overlapOf } from '../pieces/geometry'
import { layers } from '../pieces/shapes'
import { inPoints } from '../pieces/warnings'
import { layoutCanvasElement } from './canvas-element'
import { type FreePage, footerTop, freePage, isOverTitle } from './page'

/** An element that holds content, as it came to stand. Shapes and lines may lie anywhere. */
interface Standing {
  number: number
  type: ElementType
  box: Box
  low?: boolean
}

export const layoutCanvas: Layout<'canvas'> = (slide, context) => {
  const page = freePage(slide, context)
  if (slide.elements.length === 0) context.warn('nothing on it — give it elements')
  const own: SlideElement[] = []
  const standing: Standing[] = []
  for (const [i, element] of slide.elements.slice(0, 100).entries()) {
    const { type, step } = element
    try {
      const { els, box, low } = layoutCanvasElement(element, i + 1, context, page.limit)
      const click = typeof step === 'number' && step >= 1 && { step: Math.round(step) }
      own.push(...layers(els).map(one => ({ ...one, ...click })))
      if (box) standing.push({ number: i + 1, type, box, low })
    } catch (error) {
      context.warn(`element ${i + 1} (${type}) could not be laid out (${messageOf(error)})`)
    }
  }
  for (const one of standing) checkPlace(one, page, context)
  for (const text of overlaps(standing).slice(0, 4)) context.warn(text)
  return { els: [...page.els, ...own], bare: page.bare }
}

function checkPlace({ number, type, box, low }: Standing, free: FreePage, context: LayoutContext) {
  const { warn } = context
  const { titleBottom = 0, limit, bare } = free
  if (isOverTitle(box, free)) {
    warn(
      inPoints`element ${number} (${type}) is over the title (it starts at y ${box.y}, the title ends at ${titleBottom}) — move it down, or leave out the slide's title and draw your own`,
    )
  } else if (!bare && !low && bottomOf(box) > limit + 1) {
    warn(
      inPoints`element ${number} (${type}) runs into the footer (down to y ${bottomOf(box)}) — keep it above ${footerTop(context)}, or set footer: false`,
    )
  }
}

function overlaps(standing: Standing[]): string[] {
  return standing.flatMap((a, i) =>
    standing
      .slice(i + 1)
      .filter(b => collide(a.box, b.box))
      .map(
        b =>
          `elements ${a.number} (${a.type}) and ${b.number} (${b.type}) overlap — move them apart, unless one is meant to sit on the other`,
      ),
  )
}

function collide(a: Box, b: Box): boolean {
  const shared = overlapOf(a, b)
  return shared.w > 2 && shared.h > 2 && areaOf(shared) > 0.12 * Math.min(areaOf(a), areaOf(b))
}
