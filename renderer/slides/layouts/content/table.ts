import type { Layout, LayoutContext } from '../context'
import { largestSize } from '../pieces/fit'
import { isUpright, limited, withGap } from '../pieces/geometry'
import { insideOutline } from '../pieces/outlined'
import { remarkUnderTable } from '../pieces/remark'
import { layers } from '../pieces/shapes'
import { underTitle, upToTitle } from '../pieces/slide-title'
import {
  roomySize,
  type SizedTable,
  sizeByRows,
  squeezeTable,
  withFiguresAtEnds,
  withHigherRows,
  withLeastHeight,
} from '../pieces/table-size'
import { titleSize } from '../pieces/text'

export const layoutTable: Layout<'table'> = (slide, context) => {
  const [title, usual] = underTitle(slide.title, 24, context)
  const w = Math.min(insideOutline(usual, context).w, 1300)
  const caption = remarkUnderTable(slide.caption, w, context)
  const remarked = withGap(caption.gap, caption)
  // A page that is wider than high has words in proportion to its height.
  const scale = context.page.h / 540
  const isLong = (slide.rows.length + 1) * 38 * scale > usual.h - remarked
  const room = insideOutline(isLong ? upToTitle(usual, title, context) : usual, context)
  const { x, y } = room
  const most = room.h - remarked
  const inTemplate = !!context.frame && !isUpright(room)
  const size = largestSize(sizeByRows(slide, [18, 16.5, 15]), room, context)
  const start = inTemplate ? Math.min(size, titleSize(title) < 26 ? 16 : 18) * scale : size
  const large = inTemplate ? start : Math.max(start, sizeByRows(slide, [20, 18, 15]))
  const roomy = inTemplate ? roomySize(start, context.frame?.body?.size, scale) : undefined
  // Few rows have room for a second line.
  const flat = slide.rows.length < 6 ? 0.9 * start : Math.min(14, 0.8 * start)
  const sizes = { start, roomy, large, flat: Math.max(12, flat), least: 10 }
  const [table, fits] = squeezeTable(slide, { w, h: most }, sizes, context)
  if (!fits) context.warn('the table has too many rows to fit — keep the rows that matter, or split it')
  const tall = inTemplate
    ? withFiguresAtEnds(withLeastHeight(table, rowHeight(table, most, context), most))
    : withFiguresAtEnds(withHigherRows(table, (isUpright(room) ? 0.5 : 0.78) * most))
  const h = Math.min(tall.h, most)
  const remark = remarkUnderTable(slide.caption, w, context, Math.min(tall.size, 18))
  return { els: layers(title, { ...tall, x, y, h }, remark.at(x, y + h + remark.gap)) }
}

/** Few rows are higher, so that the page below them isn't left empty. */
function rowHeight({ rows }: SizedTable, most: number, { page }: LayoutContext): number {
  const scale = page.h / 540
  const usual = limited((0.8 * most) / rows.length, 38 * scale, 46 * scale)
  return Math.max(usual, Math.min((0.72 * most) / rows.length, 62 * scale))
}
