import type { FrameworkPart } from '../../../../shared/slides/deck'
import type { Box, Size } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { squeeze } from '../pieces/fit'
import { bottomOf, columnsIn, contentTop, tallest, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { arrow, type Layer, layers, line, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { bulletParas, heading, plain, spaced, type TextBlock, textAt } from '../pieces/text'

const pad = 14

export const layoutFramework: Layout<'framework'> = (slide, context) => {
  const { m, theme } = context
  const [title, whole] = underTitle(slide.title, 22, context)
  const caption = captionBlock(slide.caption, whole.w, context, context.frame && 'c')
  const room = { ...whole, h: whole.h - withGap(10, caption) }
  const parts = slide.parts.slice(0, 4)
  // Between goal, parts and base: room for the lines that join them.
  const link = room.h < 350 ? 18 : 34
  const { w, left } = columnsIn(room, parts.length, 18)
  const label = m.text(plain(slide.goalLabel, 'c'), room.w - 120, { size: 12.5, line: 18, letter: 0.6 })
  const goal = m.words(slide.goal, room.w - 120, { ...heading, size: 17, line: 25, align: 'c', stress: theme.onAccent })
  const base = m.words(slide.base, room.w - 80, { size: 14.5, line: 21, bold: true, align: 'c', stress: theme.accent })
  const goalH = withGap(4, label) + goal.h + 26
  const around = goalH + link + withGap(link + 22, base)
  const { measured, headH, h } = fitParts(parts, { w, h: room.h - around }, context)

  const top = contentTop(room, around + h, context, 0.4)
  const boxOfPart = (i: number) => ({ x: left(i), y: top + goalH + link, w, h })
  const band = [
    rect({ x: room.x + 30, y: top, w: room.w - 60, h: goalH }, theme.accent, { radius: 12, name: 'Goal' }),
    textAt('Goal Label', label, room.x + 60, top + 13, theme.onAccent),
    textAt('Goal Text', goal, room.x + 60, top + 13 + withGap(4, label), theme.onAccent),
  ]
  const baseY = bottomOf(boxOfPart(0)) + link
  const foot = base.h > 0 && [
    parts.map((_, i) => line([left(i) + w / 2, baseY - link + 2], [left(i) + w / 2, baseY - 4], theme.line, 1.5)),
    rect({ ...room, y: baseY, h: base.h + 22 }, theme.surface, { radius: 10, stroke: theme.accent, strokeW: 1 }),
    textAt('Base', base, room.x + 40, baseY + 11, theme.text),
  ]
  const els = layers(
    title,
    withStep(1, context, band),
    measured.map((part, i) => withStep(i + 2, context, drawPart(part, boxOfPart(i), { headH, link }, context))),
    withStep(parts.length + 2, context, foot),
    caption.at(room.x, Math.min(bottomOf(whole) - caption.h, top + around + h + 10)),
  )
  return { els }
}

function fitParts(parts: FrameworkPart[], room: Size, { m, theme, warn }: LayoutContext) {
  const w = room.w - 2 * pad
  const [fitted, fits] = squeeze(
    { from: 14, to: 11, step: 0.5 },
    size => {
      const measured = parts.map(({ title, items }) => ({
        head: m.words(title, w, {
          ...heading,
          ...spaced(size < 11 ? size + 2.5 : Math.max(13.5, size + 2), 1.32),
          align: 'c',
        }),
        points: m.text(bulletParas(items.slice(0, 8), theme.accent, Math.round(size * 0.45)), w, spaced(size, 1.42)),
      }))
      const headH = tallest(measured.map(({ head }) => head)) + 22
      return { measured, headH, h: headH + withGap(28, { h: tallest(measured.map(({ points }) => points)) }) }
    },
    ({ h }) => h <= room.h,
  )
  if (!fits) warn('too much in the framework — fewer points under each part')
  return { ...fitted, h: Math.max(fitted.headH, Math.min(room.h, fitted.h)) }
}

function drawPart(
  part: { head: TextBlock; points: TextBlock },
  box: Box,
  { headH, link }: { headH: number; link: number },
  { theme }: LayoutContext,
): Layer {
  const { x, y, w } = box
  return [
    arrow([x + w / 2, y - link + 2], [x + w / 2, y - 4], theme.accent, 1.5),
    rect(box, theme.surface, { radius: 10, stroke: theme.line, strokeW: 1 }),
    rect({ ...box, h: headH }, theme.accent, { alpha: 0.1, radius: 10, name: 'Part Head' }),
    textAt('Part Title', { ...part.head, h: headH - 22 }, x + pad, y + 11, theme.accent),
    textAt('Part Points', part.points, x + pad, y + headH + 12, theme.text),
  ]
}
