import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { white } from '../../layouts/pieces/ink'
import { child, type Node } from '../nodes'
import type { TemplateFill } from './fills'
import { fillChild, readFill, styledFill } from './paint'
import { unturned } from './placement'
import { geometryOf } from './shape-paths'
import { drawnShape } from './shapes'
import type { PartContext } from './theme'

/** None when the master, layout or slide has none of its own. */
export function backgroundFill(cSld: Node, context: PartContext): TemplateFill | undefined {
  const bg = child(cSld, 'bg')
  return readFill(fillChild(child(bg, 'bgPr')), context) ?? styledFill(child(bg, 'bgRef'), context)
}

export function pageFilledWith(fill: TemplateFill | undefined, page: Box): SlideElement {
  const own = { ...page, name: 'Template Background', tpl: true } as const
  if (!fill || fill.kind === 'solid') return { t: 'rect', ...own, fill: fill?.col.c ?? white }
  if (fill.kind === 'pic') return { t: 'image', ...own, src: `tpl:${fill.part}`, ...fill.look }
  return { ...drawnShape(geometryOf(undefined, page).paths, { ...page, ...unturned }, fill), ...own }
}
