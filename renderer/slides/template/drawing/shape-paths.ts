import { lookUp } from '../../../../shared/basics/look-up'
import type { Box, Size } from '../../../../shared/slides/elements'
import { twoDecimals } from '../../../../shared/slides/paths'
import { attribute, child, children, type Node, rootOf } from '../nodes'

/** One of the lines and areas that a shape is drawn with. */
export interface ShapePath {
  /** As SVG writes it. */
  d: string
  isFilled: boolean
  isStroked: boolean
  /** What lies on its fill: the sides of a cube are darker than its front. */
  shade?: { fill: string; 'fill-opacity': number }
}

const definitions = (await import('./preset-shapes.xml?raw')).default.split('\n')
const read = new Map<string, Node>()

function definitionOf(preset: string): Node {
  if (!read.has(preset)) read.set(preset, rootOf(definitions.find(line => line.startsWith(`<${preset}>`)) ?? ''))
  return read.get(preset)
}

/** Most places don't say that they are boxes. */
export const presetOf = (spPr: Node) =>
  child(spPr, 'custGeom') ? undefined : (attribute(child(spPr, 'prstGeom'), 'prst') ?? 'rect')

/** Of a ready-made shape or a freely drawn one: both are formulas, which reckon in EMU, of which one is `k` points. */
export function geometryOf(spPr: Node, { w, h }: Size, k = 1) {
  const drawn = child(spPr, 'custGeom') ?? definitionOf(presetOf(spPr) ?? '') ?? definitionOf('rect')
  const own = child(spPr, 'prstGeom', 'avLst')
  const size = { w: w / k, h: h / k }
  const guides = [child(drawn, 'avLst'), own, child(drawn, 'gdLst')].flatMap(list => children(list, 'gd'))
  const operand = operandsIn(guides, size)
  const side = (name: string, usual: string) => k * operand(attribute(child(drawn, 'rect'), name) ?? usual)
  const [x, y] = [side('l', 'l'), side('t', 't')]
  return {
    paths: children(child(drawn, 'pathLst'), 'path').map((path): ShapePath => {
      const fill = attribute(path, 'fill')
      return {
        d: pathData(path, operand, { w, h }, size),
        isFilled: fill !== 'none',
        isStroked: !/^(?:0|false)$/.test(attribute(path, 'stroke') ?? ''),
        shade: lookUp(shades, fill),
      }
    }),
    /** Where its words stand, from its corner. */
    room: { x, y, w: side('r', 'r') - x, h: side('b', 'b') - y },
    /** One of the lengths that it reckons with. */
    length: (name: string) => k * operand(name),
  }
}

/** The part of a shape's box in which its words stand, before its insets. */
export function roomInShape<Place extends Box>(place: Place, spPr: Node): Place {
  if (!presetOf(spPr)) return place
  const { x, y, w, h } = geometryOf(spPr, place).room
  return { ...place, x: place.x + x, y: place.y + y, w: Math.max(1, w), h: Math.max(1, h) }
}

const shades = {
  darken: { fill: '#000000', 'fill-opacity': 0.4 },
  darkenLess: { fill: '#000000', 'fill-opacity': 0.2 },
  lighten: { fill: '#FFFFFF', 'fill-opacity': 0.4 },
  lightenLess: { fill: '#FFFFFF', 'fill-opacity': 0.2 },
}

/** A number, or the name of a guide. */
type Operand = (text: string | undefined) => number

/** Angles are given in 60000ths of a degree. */
const radians = (angle: number) => (angle * Math.PI) / 10_800_000

const operators: Record<string, (x: number, y: number, z: number) => number> = {
  '*/': (x, y, z) => (x * y) / (z || 1),
  '+-': (x, y, z) => x + y - z,
  '+/': (x, y, z) => (x + y) / (z || 1),
  '?:': (x, y, z) => (x > 0 ? y : z),
  abs: x => Math.abs(x),
  max: (x, y) => Math.max(x, y),
  min: (x, y) => Math.min(x, y),
  mod: Math.hypot,
  pin: (x, y, z) => Math.max(x, Math.min(z, y)),
  sqrt: x => Math.sqrt(Math.max(0, x)),
  sin: (x, y) => x * Math.sin(radians(y)),
  cos: (x, y) => x * Math.cos(radians(y)),
  tan: (x, y) => x * Math.tan(radians(y)),
  at2: (x, y) => Math.atan2(y, x) / radians(1),
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
}

function operandsIn(guides: Element[], { w, h }: Size): Operand {
  const [ss, circle] = [Math.min(w, h), 21_600_000]
  const values = new Map(
    Object.entries({
      ...{ w, l: 0, r: w, hc: w / 2, h, t: 0, b: h, vc: h / 2, ss, ls: Math.max(w, h) },
      ...{ cd2: circle / 2, cd4: circle / 4, cd8: circle / 8 },
      ...{ '3cd4': 0.75 * circle, '3cd8': 0.375 * circle, '5cd8': 0.625 * circle, '7cd8': 0.875 * circle },
    }),
  )
  /** "wd2" is half of the width. */
  const partOf = (name: string) => {
    const [, whole, parts] = /^(w|h|ss)d(\d+)$/.exec(name) ?? []
    return whole && (values.get(whole) ?? 0) / Number(parts)
  }
  const operand: Operand = (text = '') => values.get(text) || Number(partOf(text) ?? text) || 0
  for (const guide of guides) {
    const [operator, ...operands] = (attribute(guide, 'fmla') ?? '').trim().split(/\s+/)
    const [x = 0, y = 0, z = 0] = operands.map(operand)
    values.set(`${attribute(guide, 'name')}`, lookUp(operators, operator)?.(x, y, z) ?? x)
  }
  return operand
}

const letters = { moveTo: 'M', lnTo: 'L', cubicBezTo: 'C', quadBezTo: 'Q', close: 'Z' }

/** A path may reckon in a size of its own. */
function pathData(path: Element, operand: Operand, seen: Size, size: Size): string {
  const value = (node: Element, name: string) => operand(attribute(node, name))
  const [wider, taller] = [seen.w / (value(path, 'w') || size.w || 1), seen.h / (value(path, 'h') || size.h || 1)]
  let [x, y] = [0, 0]
  const here = () => [x * wider, y * taller]

  /** By quarters at most: a half turn bulges by far more than what its radius is rounded. */
  function arc(step: Element): string {
    const [rx, ry] = [value(step, 'wR'), value(step, 'hR')]
    const [start, swing] = [radians(value(step, 'stAng')), radians(value(step, 'swAng'))]
    // Angles are measured as they are seen from the middle of the ellipse.
    const at = (angle: number) => {
      const along = Math.atan2(rx * Math.sin(angle), ry * Math.cos(angle))
      return [rx * Math.cos(along), ry * Math.sin(along)] as const
    }
    const [fromX, fromY] = at(start)
    const [centreX, centreY] = [x - fromX, y - fromY]
    const count = Math.ceil(Math.abs(swing) / (Math.PI / 2) - 0.001)
    const parts = Array.from({ length: count }, (_, i) => {
      const [across, down] = at(start + (swing * (i + 1)) / count)
      ;[x, y] = [centreX + across, centreY + down]
      return pathText('A', rx * wider, ry * taller, 0, 0, swing > 0 ? 1 : 0, ...here())
    })
    return parts.join(' ')
  }

  const steps = children(path).map(step => {
    if (step.localName === 'arcTo') return arc(step)
    const points = children(step, 'pt').flatMap(point => {
      ;[x, y] = [value(point, 'x'), value(point, 'y')]
      return here()
    })
    return pathText(lookUp(letters, step.localName) ?? '', ...points)
  })
  return steps.join(' ')
}

/** Numbers are rounded. */
export function pathText(...pieces: (string | number)[]): string {
  return pieces.map(piece => (typeof piece === 'number' ? twoDecimals(piece) : piece)).join(' ')
}
