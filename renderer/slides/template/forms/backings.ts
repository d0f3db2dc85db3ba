// Some houses never have a chart or a table on the bare page: a card or a hard shadow lies right behind it.
import type { Box } from '../../../../shared/slides/elements'
import type { Backing, Backings } from '../../../../shared/slides/house/chart-look'
import type { TemplateParts } from '../../../../shared/slides/template'
import { areaOf, bottomOf, liesInside, rightOf } from '../../layouts/pieces/geometry'
import type { TemplateLayout } from '../layouts'
import { framesOn } from '../old-slides/frames-on'
import { type DrawnShape, drawnShapes, plateOf } from './drawn-shapes'

const kinds = ['table', 'chart'] as const

/** Those of the first chart and the first table, where all others have some too. */
export function backingsOf(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): Backings | undefined {
  const found = slides.flatMap(slide => {
    const { context } = layoutOf(slide.layout)
    const frames = kinds.flatMap(kind => framesOn(slide, kind, context).map(box => ({ kind, box })))
    const [shapes = []] = frames.length > 0 ? drawnShapes({ slides: [slide] }, layoutOf) : []
    return frames.map(({ kind, box }) => ({
      kind,
      looks: shapes.flatMap(shape => backingOf(shape, box, shapes) ?? []),
    }))
  })
  const usual = (kind: (typeof kinds)[number]) => {
    const own = found.filter(one => one.kind === kind)
    return own.every(({ looks }) => looks.length > 0) ? own[0]?.looks : undefined
  }
  const backings = { table: usual('table'), chart: usual('chart') }
  return backings.table || backings.chart ? backings : undefined
}

/** It has nearly the size of what stands on it, and no words of its own. */
function backingOf(shape: DrawnShape, box: Box, all: DrawnShape[]): Backing | undefined {
  const { fill, stroke, strokeW, radius, words } = shape
  const plate = plateOf(shape)
  const w = Math.min(rightOf(shape), rightOf(box)) - Math.max(shape.x, box.x)
  const h = Math.min(bottomOf(shape), bottomOf(box)) - Math.max(shape.y, box.y)
  const isBehind = w > 0 && h > 0 && w * h > 0.85 * areaOf(box) && areaOf(shape) < 1.4 * areaOf(box)
  if (!plate || !fill || words || !isBehind) return undefined
  const [left, right] = [box.x - shape.x, rightOf(shape) - rightOf(box)]
  // Above and below, it may also hold what the chart shows, which a new one says itself.
  const most = Math.max(left, right, 10)
  const [top, bottom] = [box.y - shape.y, bottomOf(shape) - bottomOf(box)].map(free => Math.min(free, most))
  const further = { left, right, top: top ?? 0, bottom: bottom ?? 0 }
  const isNote = (one: DrawnShape) => !!one.words && one.y > bottomOf(box) - 4 && liesInside(one, shape, 4)
  const holdsNote = all.some(isNote)
  const look = plate.outline ? { sheet: plate } : { stroke, strokeW, radius }
  return { fill, ...look, further, ...(holdsNote && { holdsNote }) }
}
