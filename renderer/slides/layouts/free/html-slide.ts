import type { Layout } from '../context'
import { freePage } from './page'

/** The page has been read before the deck is laid out, because that takes waiting. */
export const layoutHtmlSlide: Layout<'html'> = (slide, context) => {
  const page = freePage(slide, context)
  const { els, warnings } = context.html ?? { els: [], warnings: ['it could not be laid out'] }
  for (const text of warnings) context.warn(text)
  return { els: [...page.els, ...els], bare: page.bare }
}
