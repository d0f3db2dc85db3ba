import { commonest } from '../../../../../shared/basics/commonest'
import type { Box } from '../../../../../shared/slides/elements'
import type { TableNote } from '../../../../../shared/slides/house/table-look'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { bottomOf, liesInside, rightOf } from '../../../layouts/pieces/geometry'
import { type DrawnShape, drawnShapes } from '../../forms/drawn-shapes'
import type { TemplateLayout } from '../../layouts'
import { framesOn } from '../frames-on'

/** What a house writes right below its tables, on the page itself. */
export function noteUnderTables(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): TableNote | undefined {
  const notes = slides.flatMap(slide => {
    const tables = framesOn(slide, 'table', layoutOf(slide.layout).context)
    if (tables.length === 0) return []
    const shapes = drawnShapes({ slides: [slide] }, layoutOf).flat()
    const isInBox = (shape: DrawnShape) =>
      shapes.some(one => (!!one.fill || !!one.stroke) && one.h < 3 * shape.h && liesInside(shape, one, 3))
    const onPage = shapes.filter(shape => !isInBox(shape))
    return tables.flatMap(table => onPage.flatMap(shape => noteIn(shape, table) ?? []))
  })
  return commonest(notes, styleOf)[0]
}

const styleOf = ({ color, size, align }: TableNote) => JSON.stringify([color, size, align])

function noteIn({ fill, stroke, words, ...box }: DrawnShape, table: Box): TableNote | undefined {
  const isBelow = box.y > bottomOf(table) - 8 && box.y < bottomOf(table) + 60
  const isInLine = box.x > table.x - 12 && rightOf(box) < rightOf(table) + 12
  // Bold words begin a list, or call for something: no note has their look.
  if (fill || stroke || !words || words.bold || words.text.length < 12 || !isBelow || !isInLine) return undefined
  const { color, size, align } = words
  return { color, size, align, gap: box.y - bottomOf(table) }
}
