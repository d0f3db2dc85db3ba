/*
 * Holds the shapes of a slide against its frames of tables or charts, and lets noteIn turn those
 * that fit into notes. The notes of all slides are then grouped by styleOf, and one of the
 * commonest group is the answer.
 */
import { commonest } from '../../../../../shared/basics/commonest'
import type { Box } from '../../../../../shared/slides/elements'
import type { TableNote } from '../../../../../shared/slides/house/table-look'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { bottomOf, liesInside, rightOf } from '../../../layouts/pieces/geometry'
import { type DrawnShape, drawnShapes } from '../../forms/drawn-shapes'
import type { TemplateLayout } from '../../layouts'
import { framesOn } from '../frames-on'

/** What a house writes right below its tables or its charts, on the page itself. Larger words under a chart sum it up. */
export function noteUnder(
  kind: 'table' | 'chart',
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): TableNote | undefined {
  const notes = slides.flatMap(slide => {
    const frames = framesOn(slide, kind, layoutOf(slide.layout).context)
    if (frames.length === 0) return []
    const shapes = drawnShapes({ slides: [slide] }, layoutOf).flat()
    // Words 20 high are in a box if a filled or stroked shape less than 60 high surrounds them. A
    // higher panel doesn't count, so words on it can still be a note.
    const isInBox = (shape: DrawnShape) =>
      shapes.some(one => (!!one.fill || !!one.stroke) && one.h < 3 * shape.h && liesInside(shape, one, 3))
    const onPage = shapes.filter(shape => !isInBox(shape))
    return frames.flatMap(frame => onPage.flatMap(shape => noteIn(shape, frame) ?? []))
  })
  return commonest(
    notes.filter(({ size }) => kind === 'table' || size <= 15),
    styleOf,
  )[0]
}

/**
 * The gap is left out, so notes at different distances count as one look; the answer has the gap
 * of the one that is returned.
 */
const styleOf = ({ color, size, align }: TableNote) => JSON.stringify([color, size, align])

function noteIn({ fill, stroke, words, ...box }: DrawnShape, table: Box): TableNote | undefined {
  // Under a table that ends at 300, a note may begin between 292 and 360, so its gap can be
  // slightly negative.
  const isBelow = box.y > bottomOf(table) - 8 && box.y < bottomOf(table) + 60
  const isInLine = box.x > table.x - 12 && rightOf(box) < rightOf(table) + 12
  // Bold words begin a list, or call for something: no note has their look.
  if (fill || stroke || !words || words.bold || words.text.length < 12 || !isBelow || !isInLine) return undefined
  const { color, size, isItalic, align } = words
  return { color, size, ...(isItalic && { italic: true }), align, gap: box.y - bottomOf(table) }
}
