import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { bottomOf, contentTop, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { boxCorner, finished, inkOn, panelAt, withoutEdge } from '../pieces/panels'
import { arrow, type Layer, layers, line, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, textAt } from '../pieces/text'
import { headedColumns } from './comparison'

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
  const parts = slide.parts.slice(0, 4).map(({ title, items }) => ({ heading: title, points: items.slice(0, 8) }))
  const [goal, base] = [goalBand(slide, room, context), baseBand(slide, room, context)]
  // Room for the lines that join them.
  const link = 24
  const around = goal.h + link + withGap(link, base)
  const columns = headedColumns(parts, { ...room, h: room.h - around }, title, context)
  if (!columns.fits) warn('too much in the framework — fewer points under each part')

  const h = around + columns.h
  // Words on the page itself begin at its left, and an arrow would point beside them.
  const joints = columns.isOpen ? [] : columns.middles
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

function goalBand({ goalLabel, goal }: SlideOf<'framework'>, { x, w }: Box, { m, theme, frame }: LayoutContext): Band {
  const inner = w - 2 * pad
  const label = m.text(plain(goalLabel, 'c'), inner, { size: 15, line: 21, bold: true })
  const words = m.words(goal, inner, { ...heading, size: 19, line: 27, align: 'c', stress: theme.onAccent })
  const h = withGap(4, label) + words.h + 26
  const at = (y: number) => [
    finished(
      rect({ x, y, w, h }, theme.accent, { radius: boxCorner({ w, h }, theme, frame ? 0 : 12), name: 'Goal' }),
      theme,
    ),
    textAt('Goal Label', label, x + pad, y + 13, theme.onAccent),
    textAt('Goal Text', words, x + pad, y + 13 + withGap(4, label), theme.onAccent),
  ]
  return { h, at }
}

function baseBand({ base }: SlideOf<'framework'>, { x, w }: Box, { m, theme, frame }: LayoutContext): Band {
  const ink = inkOn(0, theme)
  const words = m.words(base, w - 2 * pad, { size: 16, line: 22, bold: true, align: 'c', stress: ink.accent })
  const h = words.h > 0 ? words.h + 22 : 0
  const at = (y: number) => [
    panelAt({ x, y, w, h }, 0, withoutEdge({ ...theme, isOpen: false }), frame ? 0 : 12),
    textAt('Base', words, x + pad, y + 11, ink.text),
  ]
  return { h, at }
}
