import type { Layout } from '../context'
import { withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { sizeByRows, squeezeTable } from '../pieces/table-size'

export const layoutTable: Layout<'table'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 24, context)
  const { x, y, w } = room
  const caption = captionBlock(slide.caption, w, context)
  const most = room.h - withGap(12, caption)
  const start = sizeByRows(slide, [18, 16.5, 15])
  const [table, fits] = squeezeTable(
    slide,
    { w, h: most },
    { start, flat: Math.max(14, start - 2), least: 10 },
    context.m,
  )
  if (!fits) context.warn('the table has too many rows to fit — keep the rows that matter, or split it')
  const h = Math.min(table.h, most)
  return { els: layers(title, { ...table, x, y, h }, caption.at(x, y + h + 12)) }
}
