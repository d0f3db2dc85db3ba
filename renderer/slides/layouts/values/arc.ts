import type { PathSegment } from '../../../../shared/slides/paths'
import type { Point } from '../pieces/shapes'
import { turned } from './turned'

export interface Arc {
  radii: Point
  /** The rotation of the ellipse, in degrees. */
  rotation: number
  /** The longer way round. */
  large: boolean
  /** Clockwise. */
  sweep: boolean
}

/** An arc of SVG as curves of at most a quarter turn each. */
export function arcToCubics(from: Point, to: Point, { radii, rotation, large, sweep }: Arc): PathSegment[] {
  if (from[0] === to[0] && from[1] === to[1]) return []
  if (radii.includes(0)) return [['L', ...to]]
  const [across, down] = turned([(from[0] - to[0]) / 2, (from[1] - to[1]) / 2], -rotation)

  // Seen from the middle of the chord, turned and squeezed so that the ellipse is a circle of radius 1.
  const [u, v] = [across / Math.abs(radii[0]), down / Math.abs(radii[1])]
  const growth = Math.max(1, Math.hypot(u, v)) // an ellipse too small to reach both ends is enlarged
  const [rx, ry] = [Math.abs(radii[0]) * growth, Math.abs(radii[1]) * growth]
  const [startX, startY] = [u / growth, v / growth]
  const offset = (large === sweep ? -1 : 1) * Math.sqrt(Math.max(0, 1 / (startX ** 2 + startY ** 2) - 1))
  const [centreX, centreY] = [offset * startY, -offset * startX]
  const first = Math.atan2(startY - centreY, startX - centreX)
  let turn = Math.atan2(-startY - centreY, -startX - centreX) - first
  if (turn > 0 !== sweep) turn += sweep ? 2 * Math.PI : -2 * Math.PI

  /** The point at that angle, moved `along` its tangent, back on the page. */
  function pointAt(angle: number, along = 0): Point {
    const point: Point = [
      rx * (centreX + Math.cos(angle) - along * Math.sin(angle)),
      ry * (centreY + Math.sin(angle) + along * Math.cos(angle)),
    ]
    const [x, y] = turned(point, rotation)
    return [x + (from[0] + to[0]) / 2, y + (from[1] + to[1]) / 2]
  }
  const length = Math.max(1, Math.ceil(Math.abs(turn) / (Math.PI / 2) - 1e-9))
  const handle = (4 / 3) * Math.tan(turn / length / 4)
  return Array.from({ length }, (_, i) => {
    const [start, end] = [first + (turn * i) / length, first + (turn * (i + 1)) / length]
    return ['C', ...pointAt(start, handle), ...pointAt(end, -handle), ...(i === length - 1 ? to : pointAt(end))]
  })
}
