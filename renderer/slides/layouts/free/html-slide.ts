import type { Layout } from '../context'
import { bottomOf } from '../pieces/geometry'
import { describeElement, inPoints } from '../pieces/warnings'
import { footerTop, freePage, isOverTitle } from './page'

/** The page has been read before the deck is laid out, because that takes waiting. */
export const layoutHtmlSlide: Layout<'html'> = (slide, context) => {
  const { page, warn } = context
  const free = freePage(slide, context)
  const { els: own, titleBottom = 0, limit, bare } = free
  const { els, warnings } = context.html ?? { els: [], warnings: ['it could not be laid out'] }
  for (const text of warnings) warn(text)

  const content = els.filter(element => element.t === 'text' || element.t === 'image' || element.t === 'math')
  const high = content.find(box => isOverTitle(box, free) && bottomOf(box) > 0)
  if (high) {
    warn(
      inPoints`"${describeElement(high)}" is over the title (it starts at y ${high.y}, the title ends at ${titleBottom}) — start the content lower, or leave out title and draw your own`,
    )
  }
  const low = !bare && content.find(box => bottomOf(box) > limit + 1 && box.y < page.h)
  if (low) {
    warn(
      inPoints`"${describeElement(low)}" runs into the footer (down to y ${bottomOf(low)}) — keep the content above ${footerTop(context)}, or set footer: false`,
    )
  }
  return { els: [...own, ...els], bare }
}
