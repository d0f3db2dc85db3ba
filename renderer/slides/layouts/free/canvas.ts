import { messageOf } from '../../../../shared/basics/values'
import type { ElementType } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout } from '../context'
import { areaOf, overlapOf } from '../pieces/geometry'
import { layers } from '../pieces/shapes'
import { layoutCanvasElement } from './canvas-element'
import { faultOfPlace, freePage } from './page'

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
  for (const { number, type, box, low } of standing) {
    const fault = !low && faultOfPlace(box, page)
    if (fault) context.warn(`element ${number} (${type}) ${fault}`)
  }
  for (const text of overlaps(standing).slice(0, 4)) context.warn(text)
  return { els: [...page.els, ...own], bare: page.bare }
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
