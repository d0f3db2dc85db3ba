import type { Layout } from '../context'
import { withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { sizeByRows, squeezeTable, withHigherRows } from '../pieces/table-size'
import { titleSize } from '../pieces/text'

export const layoutTable: Layout<'table'> = (slide, context) => {
  const [title, { x, w, ...room }] = underTitle(slide.title, 24, context)
  // Its first line would stick to words that stand right over it.
  const y = room.y + (title.length > 0 && context.frame?.title?.anchor === 'bottom' ? 12 : 0)
  const caption = captionBlock(slide.caption, w, context)
  const most = room.y + room.h - y - withGap(14, caption)
  const { size = 18 } = context.contentFrame
  const start = sizeByRows(slide, [Math.min(22, size, titleSize(title)), 16.5, 15])
  // Few rows have room for a second line.
  const flat = slide.rows.length < 6 ? 0.9 * start : Math.min(14, 0.8 * start)
  const sizes = { start, flat: Math.max(12, flat), least: 10 }
  const [table, fits] = squeezeTable(slide, { w, h: most }, sizes, context)
  if (!fits) context.warn('the table has too many rows to fit — keep the rows that matter, or split it')
  const tall = withHigherRows(table, 0.78 * most)
  const h = Math.min(tall.h, most)
  return { els: layers(title, { ...tall, x, y, h }, caption.at(x, y + h + 14)) }
}
