import type { Box } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import { bottomOf, rightOf } from '../../layouts/pieces/geometry'

interface TitledPage {
  title?: FrameBox
  body?: Box
}

/** A house with a column for its titles has them elsewhere only on pages for something of their own, as a wide table. */
export function isOutOfColumn(pages: TitledPage[]): (page: TitledPage) => boolean {
  const hasColumn = pages.filter(isBesideContent).length >= Math.max(3, 0.65 * pages.length)
  return page => hasColumn && !isBesideContent(page)
}

function isBesideContent({ title, body }: TitledPage): boolean {
  if (!title || !body || title.turn || bottomOf(title) <= body.y) return false
  return rightOf(title) <= body.x || title.x >= rightOf(body)
}
