import type { TemplateParts } from '../../../../../shared/slides/template'
import { bottomOf, rightOf } from '../../../layouts/pieces/geometry'
import type { ExampleSlide } from '../example-slide'
import { framesOn } from '../frames-on'

/** A graph that was drawn by hand has its axes, dots and labels in one group. */
const leastStrokes = 16

/** Whether people always have what explains a chart at its left, where one begins to read. */
export function hasChartsLast({ slides }: Pick<TemplateParts, 'slides'>, examples: ExampleSlide[]): boolean {
  const sides = examples.flatMap(({ part, layout, pieces }) => {
    const slide = slides.find(one => one.part === part)
    const frames = slide?.charts?.length ? framesOn(slide, 'chart', layout.context) : []
    const drawn = pieces.flatMap(({ look }) => (look && look.els.length >= leastStrokes ? look.box : []))
    const graphs = [...frames, ...drawn]
    const texts = pieces.flatMap(({ look, words }) => (look && drawn.includes(look.box) ? [] : words))
    return graphs.flatMap(graph =>
      texts.flatMap(({ text, box }) => {
        const isBeside = text.length > 30 && box.y < bottomOf(graph) && bottomOf(box) > graph.y
        const [isBefore, isAfter] = [rightOf(box) < graph.x + 12, box.x > rightOf(graph) - 12]
        return isBeside && (isBefore || isAfter) ? isBefore : []
      }),
    )
  })
  return sides.length > 0 && sides.every(Boolean)
}
