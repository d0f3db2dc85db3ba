import type { Box } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { isAlongSide, rightOf } from '../../layouts/pieces/geometry'

/** Between the content and the title below it. */
const gap = 28

/** Under a title that stands low on the page is only room for a few words: content has the page over it, between even margins. */
export function withBodyOverTitle(frame: TemplateFrame, page: Box): TemplateFrame {
  const { role, title, body } = frame
  const isLow = !!title && !title.turn && !isAlongSide(title) && title.y > 0.5 * page.h
  if (role !== 'content' || !isLow || (body && body.y < title.y - 0.3 * page.h)) return frame
  const x = Math.max(0.04 * page.w, Math.min(title.x, page.w - rightOf(title)))
  const y = Math.min(x, 0.1 * page.h)
  const over = { x, y, w: page.w - 2 * x, h: title.y - gap - y }
  return { ...frame, sides: undefined, body: { ...body, ...over, anchor: 'top' } }
}
