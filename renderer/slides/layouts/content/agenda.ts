/*
 * Lays an agenda out as numbered entries in one column or, where rows would get too low, in two
 * that are read downwards. The number of columns sets the height of a row, and that limits the
 * size of the words, so these steps depend on their order. A current entry stands bold on a box
 * while the others are muted.
 */
import { twoDigits } from '../../../../shared/basics/format'
import type { Layout } from '../context'
import { shrink } from '../pieces/fit'
import { columnsIn, grown, tallest } from '../pieces/geometry'
import { inSteps, layers, rect } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, spaced, textAt } from '../pieces/text'

export const layoutAgenda: Layout<'agenda'> = ({ items, ...slide }, context) => {
  const { m, theme } = context
  const [title, free] = underTitle(slide.title || context.say('目录', 'Outline'), 30, context)
  // The slide counts from 1. Without a current entry this is -1, which matches no index and leaves
  // all of them active.
  const current = (slide.current ?? 0) - 1
  // On a company's page, the box around the current one stays in the free room, too.
  const room = context.frame && current >= 0 ? grown(free, -14, 0) : free
  // In a room 380 high, 7 entries have 54 each and stay in one column; 8 would have 47.5 and get
  // two.
  const count = room.h / items.length < 48 ? 2 : 1
  const rows = Math.ceil(items.length / count)
  const { w, left } = columnsIn(room, count, 48)
  const h = Math.min(84, room.h / rows)
  const [blocks] = shrink(
    { from: count === 2 ? 21 : 24, to: 16 },
    size =>
      items.map((item, i) =>
        m.words(item, w - 72, { ...spaced(size, 1.3), bold: i === current, stress: theme.accent }),
      ),
    measured => tallest(measured) <= h - 12,
  )

  const entries = inSteps(blocks, context, (block, i) => {
    const x = left(Math.floor(i / rows))
    const y = room.y + (i % rows) * h
    const active = current < 0 || i === current
    const number = { ...heading, size: 28, line: 38, w: 66, h: 38, paras: plain(twoDigits(i + 1)) }
    // No line at the foot of a column or of the list, nor right above or below the current entry,
    // which its box sets apart already.
    const ruled = (i + 1) % rows > 0 && ![items.length - 1, current, current - 1].includes(i)
    return [
      i === current && rect({ x: x - 14, y: y + 6, w: w + 28, h: h - 12 }, theme.surface, { radius: 10 }),
      textAt('Number', { ...number, valign: 'middle' }, x, y + (h - 38) / 2, active ? theme.accent : theme.muted),
      // Should it need fewer lines in another typeface, it still stands beside its number.
      textAt('Item', { ...block, h: h - 12, valign: 'middle' }, x + 72, y + 6, active ? theme.text : theme.muted),
      ruled && rect({ x, y: y + h - 0.5, w, h: 1 }, theme.line),
    ]
  })
  return { els: layers(title, entries) }
}
