/*
 * Draws a goal in a band, the parts that serve it in boxes below, and if given a base band under
 * them. The heights of the bands are found first, so that the columns are fitted into what
 * remains; only when their height is known too can the whole be placed. Arrows lead from the goal
 * to the parts, and plain lines from the parts to the base.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { bottomOf, middleAcross, topIn, withGap } from '../pieces/geometry'
import { arrow, type Layer, layers, line, rect, withStep } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { heading, plain, spaced, type TextBlock, textAt } from '../pieces/text'
import { headedColumns } from './comparison'

const pad = 20
/** Above and below the words of a band. */
const air = 10
/** For the lines that join the bands with the parts. */
const link = 20

export const layoutFramework: Layout<'framework'> = (slide, context) => {
  const { m, theme } = context
  const [title, room, caption] = overCaption(slide, 22, 10, context)
  const inner = room.w - 2 * pad
  const label = m.text(plain(slide.goalLabel, 'c'), inner, { size: 15, line: 21, bold: true })
  const goal = m.words(slide.goal, inner, { ...heading, ...spaced(20, 1.4), align: 'c', stress: theme.onAccent })
  const base = m.words(slide.base, inner, { size: 16, line: 22, bold: true, align: 'c', stress: theme.accent })
  const goalH = withGap(4, label) + goal.h + 2 * air
  // Stays 0 without a base, which also leaves out its band and lines further down.
  const baseH = base.h && base.h + 2 * air
  const around = goalH + link + withGap(link, { h: baseH })
  const parts = slide.parts.map(({ title, items }) => ({ heading: title, points: items }))
  // The columns get the room less the bands and links, so a high band means smaller letters in the
  // parts.
  const columns = headedColumns(parts, { ...room, h: room.h - around }, title, context)
  if (!columns.fits) context.warn('too much in the framework — fewer points under each part, or shorter words')

  const top = topIn(room, around + columns.h, 0.4)
  const partsY = top + goalH + link
  const baseY = partsY + columns.h + link
  // The boxes are measured from a top of 0, so they have to be moved by `partsY` before anything
  // is drawn at them. A y of 0 marks the first row and a bottom within 1 of the full height the
  // last, so that if the parts wrap, arrows reach the upper row only and lines leave the lower
  // one.
  const middles = (isNear: (box: Box) => boolean) => columns.boxes.filter(isNear).map(middleAcross)
  // On a slide that builds, the goal is step 1, the arrows come with the first part at step 2, and
  // the base follows the last part: with three parts at 2, 3 and 4, it is step 5.
  const els = layers(
    title,
    withStep(1, context, goalBand({ ...room, y: top, h: goalH }, label, goal, context)),
    withStep(
      2,
      context,
      middles(box => box.y === 0).map(x => arrow([x, partsY - link + 2], [x, partsY - 4], theme.accent, 1.5)),
    ),
    columns.at(partsY, 2),
    baseH > 0 &&
      withStep(
        parts.length + 2,
        context,
        middles(box => bottomOf(box) > columns.h - 1).map(x =>
          line([x, baseY - link + 2], [x, baseY - 4], theme.line, 1.5),
        ),
        rect({ ...room, y: baseY, h: baseH }, theme.surface, { radius: 12 }),
        textAt('Base', base, room.x + pad, baseY + air, theme.text),
      ),
    caption.at(room.x, Math.min(bottomOf(room), top + around + columns.h) + 10),
  )
  return { els }
}

/**
 * The goal's text starts below its label, with the same gap of 4 that the height of the band was
 * reckoned with; change both together.
 */
const goalBand = (band: Box, label: TextBlock, goal: TextBlock, { theme }: LayoutContext): Layer => [
  rect(band, theme.accent, { radius: 12, name: 'Goal' }),
  textAt('Goal Label', label, band.x + pad, band.y + air, theme.onAccent),
  textAt('Goal Text', goal, band.x + pad, band.y + air + withGap(4, label), theme.onAccent),
]
