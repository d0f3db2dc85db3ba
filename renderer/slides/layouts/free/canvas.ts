/*
 * Lays out a slide whose elements are placed one by one, with the parts from freePage first and
 * each element's own after them in list order. An element that throws costs only itself and leaves
 * a warning.
 */
import { messageOf } from '../../../../shared/basics/values'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { Layout } from '../context'
import { layers } from '../pieces/shapes'
import { layoutCanvasElement } from './canvas-element'
import { freePage } from './page'

export const layoutCanvas: Layout<'canvas'> = (slide, context) => {
  const page = freePage(slide, context)
  const own: SlideElement[] = []
  for (const [i, element] of slide.elements.entries()) {
    const { type, step } = element
    const subject = `element ${i + 1} (${type})`
    try {
      const els = layoutCanvasElement(element, { ...context, subject, limit: page.limit })
      // The step is set on every part, so one element's parts share it.
      own.push(...layers(els).map(one => ({ ...one, step })))
    } catch (error) {
      context.warn(`${subject} could not be laid out (${messageOf(error)})`)
    }
  }
  return { els: [...page.els, ...own], bare: page.bare }
}
