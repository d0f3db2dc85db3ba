import type { Layout } from '../context'
import { largestSize } from '../pieces/fit'
import { isUpright, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { sizeByRows, squeezeTable, withHigherRows } from '../pieces/table-size'

export const layoutTable: Layout<'table'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 24, context)
  const { x, y } = room
  const w = Math.min(room.w, 1300)
  const caption = captionBlock(slide.caption, w, context)
  const most = room.h - withGap(12, caption)
  const start = largestSize(sizeByRows(slide, [18, 16.5, 15]), room, context)
  const [table, fits] = squeezeTable(
    slide,
    { w, h: most },
    { start, large: Math.max(start, sizeByRows(slide, [20, 18, 15])), flat: Math.max(14, start - 2), least: 10 },
    context.m,
  )
  if (!fits) context.warn('the table has too many rows to fit — keep the rows that matter, or split it')
  const tall = withHigherRows(table, (isUpright(room) ? 0.5 : 0.78) * most)
  const h = Math.min(tall.h, most)
  return { els: layers(title, { ...tall, x, y, h }, caption.at(x, y + h + 12)) }
}
