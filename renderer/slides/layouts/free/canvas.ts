import { messageOf } from '../../../../shared/basics/values'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout } from '../context'
import { areaOf, overlapOf } from '../pieces/geometry'
import { layers } from '../pieces/shapes'
import { layoutCanvasElement } from './canvas-element'
import { faultOfPlace, freePage } from './page'

/** An element that holds content, as it came to stand. Shapes and lines may lie anywhere. */
interface Standing {
  /** How warnings name it. */
  subject: string
  box: Box
  low?: boolean
}

export const layoutCanvas: Layout<'canvas'> = (slide, context) => {
  const page = freePage(slide, context)
  const own: SlideElement[] = []
  const standing: Standing[] = []
  for (const [i, element] of slide.elements.entries()) {
    const { type, step } = element
    const subject = `element ${i + 1} (${type})`
    try {
      const { els, box, low } = layoutCanvasElement(element, { ...context, subject, limit: page.limit })
      own.push(...layers(els).map(one => ({ ...one, ...(step && { step }) })))
      if (box) standing.push({ subject, box, low })
    } catch (error) {
      context.warn(`${subject} could not be laid out (${messageOf(error)})`)
    }
  }
  for (const { subject, box, low } of standing) {
    const fault = !low && faultOfPlace(box, page)
    if (fault) context.warn(`${subject} ${fault}`)
  }
  for (const text of overlaps(standing).slice(0, 4)) context.warn(text)
  return { els: [...page.els, ...own], bare: page.bare }
}

function overlaps(standing: Standing[]): string[] {
  return standing.flatMap((a, i) =>
    standing
      .slice(i + 1)
      .filter(b => collide(a.box, b.box))
      .map(b => `${a.subject} and ${b.subject} overlap — move them apart, unless one is meant to sit on the other`),
  )
}

function collide(a: Box, b: Box): boolean {
  const shared = overlapOf(a, b)
  return shared.w > 2 && shared.h > 2 && areaOf(shared) > 0.12 * Math.min(areaOf(a), areaOf(b))
}
