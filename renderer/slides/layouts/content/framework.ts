import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { shrinkToFloor } from '../pieces/fit'
import { bottomOf, contentTop, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { panelAt } from '../pieces/panels'
import { arrow, type Layer, layers, line, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, spaced, textAt } from '../pieces/text'
import { headedColumns } from './comparison'
import { usualSize } from './open-columns'

const pad = 20

/** What all rests on or leads to is as wide as the parts between them. */
interface Band {
  h: number
  at(top: number): Layer
}

export const layoutFramework: Layout<'framework'> = (slide, context) => {
  const { theme, warn } = context
  const [title, whole] = underTitle(slide.title, 22, context)
  const caption = captionBlock(slide.caption, whole.w, context, context.frame && 'c')
  const room = { ...whole, h: whole.h - withGap(10, caption) }
  const parts = slide.parts.map(({ title, items }) => ({ heading: title, points: items }))
  // It is one drawing, also in a template that has all else on the page itself.
  const inBoxes = { ...context, theme: { ...theme, isOpen: false } }
  /** `air`: above and below the words of a band. */
  const arranged = (air: number) => {
    // Room for the lines that join the bands with the parts.
    const link = air + 11
    const base = baseBand(slide, room, air, inBoxes)
    // What leads the parts is no smaller than their headings, and no larger than it need be.
    const [found] = shrinkToFloor(
      { from: Math.max(24, Math.round(usualSize(context))), to: 17 },
      size => {
        const goal = goalBand(slide, room, size + 2, air, inBoxes)
        const around = goal.h + link + withGap(link, base)
        const columns = headedColumns(parts, { ...room, h: room.h - around }, title, inBoxes)
        return { size, link, goal, base, columns, h: around + columns.h }
      },
      ({ size, columns }) => columns.fits && columns.size >= size,
    )
    return found
  }
  const airy = arranged(13)
  // On a low page, the drawing has less air rather than words that nobody can read.
  const close = airy.columns.size < 16 ? arranged(9) : airy
  const { link, goal, base, columns, h } = close.columns.size > airy.columns.size ? close : airy
  if (!columns.fits) warn('too much in the framework — fewer points under each part')

  const joints = columns.middles
  const top = contentTop(room, h, context, 0.4)
  const partsY = top + goal.h + link
  const baseY = partsY + columns.h + link
  const els = layers(
    title,
    withStep(1, context, goal.at(top)),
    withStep(
      2,
      context,
      joints.map(x => arrow([x, partsY - link + 2], [x, partsY - 4], theme.accent, 1.5)),
    ),
    columns.at(partsY, 2).map(asPart),
    base.h > 0 &&
      withStep(
        parts.length + 2,
        context,
        joints.map(x => line([x, baseY - link + 2], [x, baseY - 4], theme.line, 1.5)),
        base.at(baseY),
      ),
    caption.at(room.x, Math.min(bottomOf(whole) - caption.h, top + h + 10)),
  )
  return { els }
}

/** Between two bands words have less room than elsewhere: no other slide's are to be as small. */
const asPart = (element: SlideElement) => (element.name === 'Points' ? { ...element, name: 'Part Points' } : element)

function goalBand(
  { goalLabel, goal }: SlideOf<'framework'>,
  { x, w }: Box,
  size: number,
  air: number,
  { m, theme, frame }: LayoutContext,
): Band {
  const inner = w - 2 * pad
  const label = m.text(plain(goalLabel, 'c'), inner, { size: 15, line: 21, bold: true })
  const words = m.words(goal, inner, { ...heading, ...spaced(size, 1.42), align: 'c', stress: theme.onAccent })
  const h = withGap(4, label) + words.h + 2 * air
  const at = (y: number) => [
    rect({ x, y, w, h }, theme.accent, { radius: frame ? 0 : 12, name: 'Goal' }),
    textAt('Goal Label', label, x + pad, y + air, theme.onAccent),
    textAt('Goal Text', words, x + pad, y + air + withGap(4, label), theme.onAccent),
  ]
  return { h, at }
}

function baseBand(
  { base }: SlideOf<'framework'>,
  { x, w }: Box,
  air: number,
  { m, theme, frame }: LayoutContext,
): Band {
  const inset = air - 2
  const words = m.words(base, w - 2 * pad, { size: 16, line: 22, bold: true, align: 'c', stress: theme.accent })
  const h = words.h > 0 ? words.h + 2 * inset : 0
  const at = (y: number) => [
    panelAt({ x, y, w, h }, theme, frame ? 0 : 12),
    textAt('Base', words, x + pad, y + inset, theme.text),
  ]
  return { h, at }
}
