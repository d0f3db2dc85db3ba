/*
 * Gathers the frames of tables from the slides, placed by the context of each slide's layout, and
 * keeps those wider than half the page. The first of them is the model that the others are held
 * against.
 */
import type { Box } from '../../../../../shared/slides/elements'
import type { TableLook } from '../../../../../shared/slides/house/table-look'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { rightOf } from '../../../layouts/pieces/geometry'
import type { TemplateLayout } from '../../layouts'
import { framesOn } from '../frames-on'

/** Where the wide tables of a house begin and end: most of them, so that one beside something else doesn't count. */
export function edgesOfTables(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): TableLook['edges'] {
  const boxes = slides.flatMap((slide): Box[] => {
    const { context } = layoutOf(slide.layout)
    return framesOn(slide, 'table', context).filter(({ w }) => w > 0.5 * context.page.w)
  })
  const [first, ...others] = boxes
  const isLikeFirst = (box: Box) =>
    !!first && Math.abs(box.x - first.x) < 2 && Math.abs(rightOf(box) - rightOf(first)) < 2
  // A single table decides alone, as 0 >= 0; of three others, two must match. The top is the
  // smallest of all wide tables, also of those that don't match.
  return first && others.filter(isLikeFirst).length >= others.length / 2
    ? { left: first.x, right: rightOf(first), top: Math.min(...boxes.map(({ y }) => y)) }
    : undefined
}
