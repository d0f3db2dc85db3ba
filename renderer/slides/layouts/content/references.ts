/*
 * Lists sources as numbered paragraphs, up to eight in one column and more in two, and shrinks the
 * columns together until the taller one fits the room. The numbers are given before the split, so
 * they run on into the second column.
 */
import type { Layout } from '../context'
import { clipped, squeeze } from '../pieces/fit'
import { columnsIn, tallest } from '../pieces/geometry'
import { layers } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { apart, paragraph, spaced, textAt } from '../pieces/text'

export const layoutReferences: Layout<'references'> = (slide, context) => {
  const [title, room] = underTitle(slide.title || context.say('参考文献', 'References'), 24, context)
  const paras = slide.items.map((item, i) => paragraph(item, undefined, { number: i + 1 }))
  // The first column takes the odd one: nine become five and four.
  const half = Math.ceil(paras.length / 2)
  const columns = paras.length > 8 ? [paras.slice(0, half), paras.slice(half)] : [paras]
  const { w, left } = columnsIn(room, columns.length, 36)
  // Measured a little narrower than the box: in so many lines, another computer's font would add one too many.
  const [blocks] = squeeze(
    { from: paras.length <= 6 ? 15 : paras.length <= 10 ? 14 : 13, to: 9.5, step: 0.5 },
    size => columns.map(column => context.m.text(apart(column, Math.round(size * 0.6)), w - 26, spaced(size, 1.4))),
    measured => tallest(measured) <= room.h,
  )
  // The boxes get back the 26 of width that the measuring held back.
  const lists = blocks.map((block, i) =>
    textAt('References', { ...clipped(block, room), w }, left(i), room.y, context.theme.text),
  )
  return { els: layers(title, lists) }
}
