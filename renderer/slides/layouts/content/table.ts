/*
 * Puts one table and its caption under the title. The caption's height is taken off first, the
 * table is squeezed into the rest, and its rows are made higher only then, when the spare height
 * is known. A table that doesn't fit is drawn all the same, with a warning.
 */
import type { Layout } from '../context'
import { topIn, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { sizeByRows, squeezeTable, withHigherRows } from '../pieces/table-size'
import { titleSize } from '../pieces/text'

export const layoutTable: Layout<'table'> = (slide, context) => {
  const [title, whole] = underTitle(slide.title, 24, context)
  const caption = captionBlock(slide.caption, whole.w, context)
  const room = { ...whole, h: whole.h - withGap(14, caption) }
  const { size = 18 } = context.contentFrame
  const start = sizeByRows(slide, Math.min(22, size, titleSize(title)))
  // Few rows have room for a second line.
  const flat = slide.rows.length < 6 ? 0.9 * start : Math.min(14, 0.8 * start)
  // With a start of 18, `flat` is 16.2 for five rows and 14 for ten; it is never under 12.
  const sizes = { start, flat: Math.max(12, flat), least: 10 }
  const [sized, fits] = squeezeTable(slide, room, sizes, context)
  if (!fits) context.warn('the table has too many rows to fit — keep the rows that matter, or split it')
  const table = withHigherRows(sized, room.h)
  const place = { x: room.x, y: topIn(room, table.h, 0.3) }
  return { els: layers(title, { ...table, ...place }, caption.at(place.x, place.y + table.h + 14)) }
}
