/*
 * Finds the fill and frame of a box drawn behind a table column. Column places are worked out from
 * each slide's tables, then compared with the wordless shapes on that same slide. Slides without a
 * table yield no columns, so their shapes are not gathered at all.
 */
import type { TableLook } from '../../../../../shared/slides/house/table-look'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { frameBox, slideMapping } from '../../drawing/placement'
import { drawnShapes } from '../../forms/drawn-shapes'
import type { TemplateLayout } from '../../layouts'
import { child, children, descendants, rootOfSlide, whole } from '../../nodes'

/** What a house draws behind the column that counts, where that has no fill of its own. */
export function columnInBox(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): TableLook['column'] {
  // The first match in slide order wins; without one the result is undefined.
  const [found] = slides.flatMap(slide => {
    const columns = columnsOn(slide, layoutOf(slide.layout).context.k)
    const boxes = columns.length > 0 ? drawnShapes({ slides: [slide] }, layoutOf).flat() : []
    return columns.flatMap(({ x, w, h, isNamed }) => {
      // For a column at x 200, 100 wide and 300 high, a box at x 195, 110 wide and 250 high fits:
      // 5 < 10, 10 < 15 and 250 > 240.
      const behind = boxes.find(
        box => !box.words && Math.abs(box.x - x) < 0.1 * w && Math.abs(box.w - w) < 0.15 * w && box.h > 0.8 * h,
      )
      const { fill, stroke, strokeW = 1 } = behind ?? {}
      const frame = stroke ? { color: stroke, width: strokeW } : undefined
      return fill ? [{ fill, ...(!isNamed && { head: fill }), ...(frame && { frame }) }] : []
    })
  })
  return found
}

/** All but the names of the rows. `isNamed`: its own name has a ground that covers the box. */
function columnsOn(slide: TemplateParts['slides'][number], k: number) {
  const root = slide.xml.includes('<a:tbl>') ? rootOfSlide(slide) : undefined
  return (root ? descendants(root, 'graphicFrame') : []).flatMap(frame => {
    const [table] = descendants(frame, 'tbl')
    const { x, h } = frameBox(frame, slideMapping(k))
    const names = children(child(table, 'tr'), 'tc')
    // Grid columns carry only widths, so each left edge is the sum of those before it.
    let right = x
    const columns = children(child(table, 'tblGrid'), 'gridCol').map((column, i) => {
      const w = k * (whole(column, 'w') ?? 0)
      right += w
      return { x: right - w, w, h, isNamed: !!child(names[i], 'tcPr', 'solidFill') }
    })
    return columns.slice(1)
  })
}
