import type { DeckTheme } from '../../../../shared/slides/themes'
import type { Layout, LayoutContext } from '../context'
import { freeUnderNote, heightOfCard } from '../pieces/backings'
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
  withEdgesOfHouse,
  withFiguresAtEnds,
  withHigherRows,
  withLeastHeight,
  withRowsOfHouse,
} from '../pieces/table-size'
import { titleSize } from '../pieces/text'

export const layoutTable: Layout<'table'> = (slide, context) => {
  const [title, below] = underTitle(slide.title, 24, context)
  const usual = withEdgesOfHouse(below, context.theme)
  const w = Math.min(insideOutline(usual, context).w, 1300)
  const caption = remarkUnderTable(slide.caption, w, context)
  const card = context.design?.filled ? 0 : heightOfCard(context.theme)
  const free = card && freeUnderNote(context.theme)
  const remarked = withGap(caption.gap, caption) + card
  // A page that is wider than high has words in proportion to its height.
  const scale = context.page.h / 540
  const isLong = (slide.rows.length + 1) * 38 * scale > usual.h - remarked
  const own = context.theme.table?.edges?.top
  const isHigher = own !== undefined && own < usual.y
  const room = insideOutline(isLong || isHigher ? upToTitle(usual, title, context) : usual, context)
  const { x, y } = room
  const most = room.h - remarked
  const inTemplate = !!context.frame && !isUpright(room)
  const size = largestSize(sizeByRows(slide, [18, 16.5, 15]), room, context)
  const start = inTemplate ? Math.min(size, titleSize(title) < 26 ? 16 : 18) * scale : size
  const large = inTemplate ? start : Math.max(start, sizeByRows(slide, [20, 18, 15]))
  const roomy = inTemplate ? roomySize(context.theme, start, context.frame?.body?.size, scale) : undefined
  // Few rows have room for a second line.
  const flat = slide.rows.length < 6 ? 0.9 * start : Math.min(14, 0.8 * start)
  const sizes = { start, roomy, large, flat: Math.max(12, flat), least: 10 }
  const [table, fits] = squeezeTable(slide, { w, h: most }, sizes, context)
  if (!fits) context.warn('the table has too many rows to fit — keep the rows that matter, or split it')
  const tall = inTemplate
    ? asInOffice(withRowsOfHouse(table, context.theme, most), rowHeight(table, most, context), most, context.theme)
    : withFiguresAtEnds(withHigherRows(table, (isUpright(room) ? 0.5 : 0.78) * most))
  const h = Math.min(tall.h, most)
  const remark = remarkUnderTable(slide.caption, w, context, Math.min(tall.size, 18))
  // As far from the title as the house's own.
  const lower = limited((own ?? y) - y, 0, Math.min(40, most - h))
  const top = y + lower
  return { els: layers(title, { ...tall, x, y: top, h }, remark.at(x, top + h + card - free + remark.gap)) }
}

/** Unless the house has tables of its own, few rows are higher, so that the page below them isn't left empty. */
function rowHeight({ rows }: SizedTable, most: number, { theme, page }: LayoutContext): number {
  const scale = page.h / 540
  const usual = limited((0.8 * most) / rows.length, 38 * scale, 46 * scale)
  return theme.table?.pitch ? usual : Math.max(usual, Math.min((0.72 * most) / rows.length, 62 * scale))
}

/** As a company's people make them: with rows of a usual height. */
function asInOffice(table: SizedTable, least: number, most: number, { table: own }: DeckTheme): SizedTable {
  return withFiguresAtEnds(withLeastHeight(table, least, own, most))
}
