import type { Layout } from '../context'
import { quoted } from '../pieces/warnings'
import { faultOfPlace, freePage } from './page'

/** The page has been read before the deck is laid out, because that takes waiting. */
export const layoutHtmlSlide: Layout<'html'> = (slide, context) => {
  const page = freePage(slide, context)
  const { els, warnings } = context.html ?? { els: [], warnings: ['it could not be laid out'] }
  const faults = els.flatMap(one => {
    const fault = (one.t === 'text' || one.t === 'image' || one.t === 'math') && faultOfPlace(one, page)
    return fault ? `${quoted(one)} ${fault}` : []
  })
  // Of many, the first and the last tell enough.
  for (const text of new Set([...warnings, ...faults.slice(0, 1), ...faults.slice(-1)])) context.warn(text)
  return { els: [...page.els, ...els], bare: page.bare }
}
