/*
 * Turns the equations, tables, charts, pictures and other media of a free slide into what is
 * drawn. A layout gets its element with the context, works out the size of the content within the
 * element's box and returns a layer, which may be a list with a panel or frame. Where content is
 * missing or too big, it warns through the context and goes on, so one bad element doesn't stop
 * the slide.
 */
import type { Crop, ElementOf } from '../../../../shared/slides/deck'
import type { Box, Size } from '../../../../shared/slides/elements'
import { fitFormula } from '../pieces/fit'
import { boxOf, containedIn, limited } from '../pieces/geometry'
import { cropToFill, pickMedia, placeMedia, usualPicture } from '../pieces/media'
import { rect } from '../pieces/shapes'
import { sizeByRows, squeezeTable } from '../pieces/table-size'
import { boxFor, canvasBoxStyle, canvasColor, type ElementLayout, wordsColor } from './canvas-context'

/**
 * The share of the free width that goes to the left of a formula. With 376 points of room and a
 * formula 176 wide, 'c' moves it in by 100.
 */
const shareLeft = { l: 0, c: 0.5, r: 1 }

export const layoutEquation: ElementLayout<'equation'> = (element, context) => {
  const { theme } = context
  const paint = canvasBoxStyle(element, theme)
  const pad = element.pad ?? (paint ? 12 : 0)
  // Unless the height is fixed, only the width limits the formula, and the box then takes its
  // height from the formula.
  const room = { w: element.w - 2 * pad, h: element.fixed ? element.h - 2 * pad : Infinity }
  const formula = fitFormula(context, element.latex, room, { from: limited(element.size ?? 24, 8, 72), to: 10 })
  if (formula.w > room.w + 1 || formula.h > room.h + 1)
    context.warn(`${context.subject}: the equation is too big for its box — give it more room, or split it`)
  const box = boxFor(element, formula.h + 2 * pad, context)
  const x = box.x + pad + (room.w - formula.w) * shareLeft[element.align ?? 'c']
  const y = box.y + (box.h - formula.h) / 2
  const panel = paint && rect(box, paint.fill, { ...paint, name: 'Box' })
  return [panel, { t: 'math', ...formula, x, y, color: wordsColor(element, theme) }]
}

export const layoutTable: ElementLayout<'table'> = (element, context) => {
  // Without a fixed height a table may go down to just above the limit, but it gets at least 40
  // points: with the limit at 500 and the table at y 480, 18 would be left, so it is laid out for
  // 40.
  const most = element.fixed ? element.h : Math.max(40, context.limit - element.y - 2)
  const room = { w: element.w, h: most }
  const warn = (text: string) => context.warn(`${context.subject}: ${text}`)
  const sizes = { start: sizeByRows(element, 16), flat: 11, least: 9 }
  const [table, fits] = squeezeTable(element, room, sizes, { ...context, warn })
  if (!fits) warn('the table is too long for its room — fewer rows, or more room')
  const h = Math.min(table.h, most)
  const box = boxFor(element, h, context)
  // The height comes last again, since a fixed box brings its full height with it and would undo
  // that of the table.
  return { ...table, ...box, h }
}

export const layoutChart: ElementLayout<'chart'> = element => ({ t: 'chart', ...boxOf(element), chart: element.chart })

export const layoutMedia: ElementLayout<'video' | 'drawing'> = (element, context) => {
  const media = pickMedia(element)
  if (!media) context.warn(`${context.subject}: nothing to show`)
  return media && placeMedia(media, element, context)
}

export const layoutImage: ElementLayout<'image'> = (element, { sizes, theme }) => {
  const { box, crop } = fitPicture(element, sizes.get(element.image) ?? usualPicture)
  const { image: src, radius, borderWidth = 1 } = element
  // Shares this small count as no crop; spreading false into the element then adds nothing.
  const cut = crop.some(side => side > 0.0005) && { crop }
  const stroke = canvasColor(element.border, theme)
  // Listed after the picture, so the line is drawn over its edge.
  const frame = stroke && rect(box, undefined, { stroke, strokeW: Math.max(borderWidth, 0.25), radius, name: 'Frame' })
  return [{ t: 'image', name: 'Picture', ...box, src, ...cut, radius }, frame]
}

/** The model's own crop comes first; what it leaves is then fitted to the box. */
function fitPicture(element: ElementOf<'image'>, natural: Size): { box: Box; crop: Crop } {
  const box = boxOf(element)
  const { fit, crop = [0, 0, 0, 0] } = element
  const [left, top, right, bottom] = crop
  // At least a fiftieth stays visible each way, so a crop that takes everything can't lead to a
  // size of zero or less.
  const [across, down] = [Math.max(0.02, 1 - left - right), Math.max(0.02, 1 - top - bottom)]
  const visible = { w: natural.w * across, h: natural.h * down }
  if (fit !== 'cover') return { box: fit === 'fill' ? box : containedIn(box, visible), crop }
  // These shares are of the visible part and have to be scaled to the whole picture. With 0.2
  // cropped at the left and 0.3 at the right, half is visible; a further 0.1 of that is 0.05,
  // which gives 0.25 and 0.35.
  const [beside, above] = cropToFill(visible, box)
  return { box, crop: [left + beside * across, top + above * down, right + beside * across, bottom + above * down] }
}
