// Old talks often have their charts in single pieces: bars that were drawn one by one, with their names in text boxes.
import { chroma } from '../../../../../shared/slides/colors'
import { barsAmong, leastBars } from '../../../../../shared/slides/drawn-bars'
import type { Box } from '../../../../../shared/slides/elements'
import type { DrawnBar, TemplateParts } from '../../../../../shared/slides/template'
import { bottomOf, overlapOf, rightOf, spanOf } from '../../../layouts/pieces/geometry'
import { type DrawnShape, drawnShapes } from '../../forms/drawn-shapes'
import type { TemplateLayout } from '../../layouts'

interface HandDrawn {
  bars: DrawnBar[]
  /** Where they stand. */
  around: Box
  /** Some of the names under them have colours. */
  hasColoredNames: boolean
}

/** The chart of this slide, if it has one. */
export function handDrawnBars(
  slide: TemplateParts['slides'][number],
  layoutOf: (part: string) => TemplateLayout,
): HandDrawn | undefined {
  const shapes = drawnShapes({ slides: [slide] }, layoutOf).flat()
  const boxes = shapes.filter(
    ({ shape, fill, words, w, h }) => /^(?:r|roundR)ect$/.test(shape) && fill && !words && w > 1 && h > 1,
  )
  const bars = barsAmong(boxes, 1.5)
  const around = spanOf(bars)
  if (bars.length < leastBars || !around || bars.some(bar => isSaid(bar, shapes))) return undefined
  const names = shapes.filter(({ words, ...box }) => !!words && isUnder(box, around))
  return {
    around,
    bars: bars.flatMap(({ fill, stroke }) => (fill ? { fill, ...(stroke && { stroke }) } : [])),
    hasColoredNames: names.some(({ words }) => chroma(words?.color ?? '') > 60),
  }
}

/** What has a sentence on it is a box for that. */
const isSaid = (bar: Box, shapes: DrawnShape[]) =>
  shapes.some(
    ({ words, ...box }) =>
      !!words && words.text.length > 12 && overlapOf(bar, box).w > 0.5 * bar.w && overlapOf(bar, box).h > 6,
  )

const isUnder = (box: Box, bars: Box) =>
  box.y > bottomOf(bars) - 12 && box.y < bottomOf(bars) + 30 && box.x < rightOf(bars) && rightOf(box) > bars.x
