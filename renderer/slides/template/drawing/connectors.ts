import type { Size } from '../../../../shared/slides/elements'
import { attribute, type Node } from '../nodes'
import { pathText } from './outline'
import { measuresOf } from './preset-path'

/** The way of a line from corner to corner that isn't straight. Those with more than three bends are rare. */
export function connectorPath(prstGeom: Node, size: Size): string | undefined {
  const { w, h, handle } = measuresOf(prstGeom, size)
  const turn = w * handle('adj1', 50_000)
  switch (attribute(prstGeom, 'prst')) {
    case 'bentConnector2':
      return pathText('M 0 0 H', w, 'V', h)
    case 'bentConnector3':
      return pathText('M 0 0 H', turn, 'V', h, 'H', w)
    case 'curvedConnector2':
      return pathText('M 0 0 C', w / 2, 0, w, h / 2, w, h)
    case 'curvedConnector3':
      return pathText(
        ...['M 0 0 C', turn / 2, 0, turn, h / 4, turn, h / 2],
        ...['C', turn, 0.75 * h, (w + turn) / 2, h, w, h],
      )
  }
}
