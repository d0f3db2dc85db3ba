import { twoDigits } from '../../../../shared/basics/format'
import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { largestSize, shrink } from '../pieces/fit'
import { columnsIn, isUpright, tallest, textColumns } from '../pieces/geometry'
import { layers, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, spaced, textAt } from '../pieces/text'

/** Of one that the call gave none. */
export const agendaTitle = (cjk: boolean) => (cjk ? '目录' : 'Outline')

export const layoutAgenda: Layout<'agenda'> = (slide, context) => {
  const [title, room] = underTitle(slide.title || agendaTitle(context.cjk), 30, context)
  // In a template, a title may be small: larger entries would stand over it.
  const own = (context.frame && title.find(element => element.t === 'text')?.size) || 26
  return { els: layers(title, partsIn(room, slide, own, context)) }
}

/** The parts of a talk below each other, each with its number. `most`: how large their letters may be. */
export function partsIn(
  room: Box,
  { items, current: present = 0 }: Pick<SlideOf<'agenda'>, 'items' | 'current'>,
  most: number,
  context: LayoutContext,
): SlideElement[] {
  const { m, theme } = context
  const current = present - 1
  const upright = isUpright(room)
  // Beside a title or a picture, two columns would be narrow.
  const isLong = items.length > 5 && !upright && (room.w > 640 || room.h < 48 * items.length)
  const count = Math.max(isLong ? 2 : 1, textColumns(room))
  const rows = Math.ceil(items.length / count)
  const { w, left } = columnsIn(room, count, 48)
  const h = Math.min(upright ? 96 : count > 1 ? 66 : 84, room.h / rows)
  const [blocks] = shrink(
    { from: Math.min(largestSize(items.length > 5 ? 21 : 24, room, context), Math.max(16, most)), to: 16 },
    size =>
      items.map((item, i) =>
        m.words(item, w - 72, { ...spaced(size, 1.3), bold: i === current, stress: theme.accent }),
      ),
    measured => tallest(measured) <= h - 12,
  )

  return blocks.flatMap((block, i) => {
    const x = left(Math.floor(i / rows))
    const y = room.y + (i % rows) * h
    const active = current < 0 || i === current
    const number = { ...heading, size: 28, line: 38, w: 66, h: 38, paras: plain(twoDigits(i + 1)) }
    const ruled = (i + 1) % rows > 0 && ![items.length - 1, current, current - 1].includes(i)
    return withStep(
      i + 1,
      context,
      i === current && rect({ x: x - 14, y: y + 6, w: w + 28, h: h - 12 }, theme.surface, { radius: 10 }),
      textAt('Number', number, x, y + (h - 38) / 2, active ? theme.accent : theme.line),
      // Should it need fewer lines in another typeface, it still stands beside its number.
      textAt('Item', { ...block, h: h - 4, valign: 'middle' }, x + 72, y + 2, active ? theme.text : theme.muted),
      ruled && rect({ x, y: y + h - 0.5, w, h: 1 }, theme.line),
    )
  })
}
