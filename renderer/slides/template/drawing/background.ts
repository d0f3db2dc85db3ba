import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { child, type Node } from '../nodes'
import type { TemplateFill } from './fills'
import { fillChild, readFill, styledFill } from './paint'
import { geometryOf } from './shape-paths'
import { drawnShape } from './shapes'
import type { PartContext } from './theme'

/** None when the master, layout or slide has none of its own. */
export function backgroundFill(cSld: Node, context: PartContext): TemplateFill | undefined {
  const bg = child(cSld, 'bg')
  return readFill(fillChild(child(bg, 'bgPr')), context) ?? styledFill(child(bg, 'bgRef'), context)
}

export function readBackground(cSld: Node, context: PartContext): SlideElement | undefined {
  const fill = backgroundFill(cSld, context)
  return fill && { ...pageFilledWith(fill, context.page), name: 'Template Background', tpl: true }
}

function pageFilledWith(fill: TemplateFill, page: Box): SlideElement {
  if (fill.kind === 'solid') return { t: 'rect', ...page, fill: fill.col.c }
  if (fill.kind === 'pic') return { t: 'image', ...page, src: `tpl:${fill.part}`, ...fill.look }
  return drawnShape(geometryOf(undefined, page).paths, page, fill)
}
