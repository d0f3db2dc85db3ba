/*
 * Turns a custGeom node into SVG path text, scaled from EMU or a path's own units to the size of
 * the shape. The guides are worked out first, and each coordinate, radius and angle is then read
 * through the same lookup, so a guide's name may stand wherever a number may. The steps of a path
 * run in order, because an arc begins where the step before it ended.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import type { Size } from '../../../../shared/slides/elements'
import { attribute, child, children, type Node } from '../nodes'
import { alongEllipse, pathText } from './outline'

/** A number, or the name of a guide. */
type Operand = (text: string | undefined) => number

/** Angles are given in 60000ths of a degree. */
const radians = (angle: number) => (angle * Math.PI) / 10_800_000

/**
 * Operands that a formula leaves out arrive as 0. Division by 0 divides by 1 instead, so it can't
 * bring Infinity into the path.
 */
const operators: Record<string, (x: number, y: number, z: number) => number> = {
  '*/': (x, y, z) => (x * y) / (z || 1),
  '+-': (x, y, z) => x + y - z,
  '+/': (x, y, z) => (x + y) / (z || 1),
  '?:': (x, y, z) => (x > 0 ? y : z),
  abs: x => Math.abs(x),
  max: (x, y) => Math.max(x, y),
  min: (x, y) => Math.min(x, y),
  mod: Math.hypot,
  // Holds y between x and z. Should the bounds cross, x wins, since it is applied last.
  pin: (x, y, z) => Math.max(x, Math.min(z, y)),
  sqrt: x => Math.sqrt(Math.max(0, x)),
  sin: (x, y) => x * Math.sin(radians(y)),
  cos: (x, y) => x * Math.cos(radians(y)),
  tan: (x, y) => x * Math.tan(radians(y)),
  // Turned back into 60000ths of a degree, as other formulas and arcs expect: 1 and 1 give
  // 2,700,000.
  at2: (x, y) => Math.atan2(y, x) / radians(1),
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
}

const letters = { moveTo: 'M', lnTo: 'L', cubicBezTo: 'C', quadBezTo: 'Q', close: 'Z' }

/**
 * The outline of a freely drawn shape, as SVG writes it. Its formulas reckon in EMU, of which one is `k` points.
 * `kind`: of the paths that it fills, or of those that are only lines.
 */
export function customPath(
  custGeom: Node,
  size: Size,
  k: number,
  kind: 'filled' | 'lines' = 'filled',
): string | undefined {
  const [w, h] = [size.w / k, size.h / k]
  const operand = guidesOf(custGeom, w, h)
  const paths = children(child(custGeom, 'pathLst'), 'path')
  const drawn = paths.filter(path => (attribute(path, 'fill') === 'none') === (kind === 'lines'))
  const segments = drawn.flatMap(path => {
    // A missing or zero size falls back to the shape's own in EMU, then to 1, so the scale never
    // divides by zero.
    const own = (name: string, otherwise: number) => operand(attribute(path, name)) || otherwise || 1
    return segmentsOf(path, operand, size.w / own('w', w), size.h / own('h', h))
  })
  return segments.join(' ') || undefined
}

function guidesOf(custGeom: Node, w: number, h: number): Operand {
  const values = new Map(
    Object.entries({
      ...{ w, r: w, hc: w / 2, wd2: w / 2, wd4: w / 4, h, b: h, vc: h / 2, hd2: h / 2, hd4: h / 4 },
      ...{ ss: Math.min(w, h), ls: Math.max(w, h), cd2: 10_800_000, cd4: 5_400_000, cd8: 2_700_000 },
    }),
  )
  const operand: Operand = (text = '') => values.get(text) ?? (Number.isFinite(Number(text)) ? Number(text) : 0)
  // Order matters: a formula sees only the guides set before it, and a name that isn't known yet
  // counts as 0.
  for (const guide of children(child(custGeom, 'gdLst'), 'gd')) {
    const [operator, ...operands] = (attribute(guide, 'fmla') ?? '').trim().split(/\s+/)
    const [x = 0, y = 0, z = 0] = operands.map(operand)
    const name = attribute(guide, 'name')
    // An operator that isn't in the table, such as "val", yields its first operand.
    if (name) values.set(name, lookUp(operators, operator)?.(x, y, z) ?? x)
  }
  return operand
}

function segmentsOf(path: Element, operand: Operand, scaleX: number, scaleY: number): string[] {
  const value = (node: Element, name: string) => operand(attribute(node, name))
  let [x, y] = [0, 0]

  function arc(step: Element): string {
    const [rx, ry] = [value(step, 'wR') * scaleX, value(step, 'hR') * scaleY]
    const [start, swing] = [radians(value(step, 'stAng')), radians(value(step, 'swAng'))]
    const at = (seen: number) => {
      const angle = alongEllipse(rx, ry, seen)
      return [rx * Math.cos(angle), ry * Math.sin(angle)] as const
    }
    const [fromX, fromY] = at(start)
    // The file gives no centre. It follows from the pen, which already stands at the start angle:
    // at 10, 5 with radii of 5 and angle 0, the centre is 5, 5.
    const [centreX, centreY] = [x - fromX, y - fromY]
    // In halves: SVG draws nothing of an arc that ends where it began.
    const halves = [start + swing / 2, start + swing].map(end => {
      const [across, down] = at(end)
      ;[x, y] = [centreX + across, centreY + down]
      return pathText('A', rx, ry, 0, 0, swing > 0 ? 1 : 0, x, y)
    })
    return halves.join(' ')
  }

  return children(path).flatMap(step => {
    if (step.localName === 'arcTo') return arc(step)
    const points = children(step, 'pt').flatMap(point => {
      ;[x, y] = [value(point, 'x') * scaleX, value(point, 'y') * scaleY]
      return [x, y]
    })
    const letter = lookUp(letters, step.localName)
    return letter ? pathText(letter, ...points) : []
  })
}
