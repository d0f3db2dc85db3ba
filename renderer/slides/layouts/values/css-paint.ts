// The browser's computed values, as the plain values of a slide's elements. What can't be read is null.
import { lookUp } from '../../../../shared/basics/look-up'
import { colorOfChannels } from '../../../../shared/slides/colors'
import type { Corners } from '../../../../shared/slides/corners'
import type { Gradient, Shadow, Size } from '../../../../shared/slides/elements'
import { parseCssColor as channelsIn } from '../../../kit/color-under-point'
import { seenBox } from '../pieces/geometry'

export interface CssColor {
  /** "#RRGGBB". */
  hex: string
  /** Opacity, above 0. */
  a: number
}

/** Less opaque than this is as good as not there. */
export const invisible = 0.003
const colorPattern = /(?:rgba?|color|(?:ok)?l(?:ab|ch))\([^)]*\)|#[\da-f]{3,8}\b/i

export function parseCssColor(text: string): CssColor | null {
  const color = readColor(text.trim())
  return color && color.a > invisible ? color : null
}

const isColor = new RegExp(`^(?:${colorPattern.source}|transparent)$`, 'i')

/** Reads a colour, also one that is transparent. */
function readColor(text: string): CssColor | null {
  if (!isColor.test(text)) return null
  const [red, green, blue, a] = channelsIn(text)
  return { hex: colorOfChannels([red, green, blue]), a }
}

const degreesIn = { deg: 1, turn: 360, rad: 180 / Math.PI, grad: 0.9 }

type Stop = Gradient['stops'][number]

/** The first linear gradient of a background. Stops that are so many pixels along need the size of its box. */
export function parseLinearGradient(text: string, box?: Size): Gradient | null {
  const inside = /linear-gradient\(((?:[^()]|\([^()]*\))*)/i.exec(text)?.[1]
  const parts = inside ? listIn(inside) : []
  const named = angleOf(parts[0] ?? '')
  const angle = (((named ?? 180) % 360) + 360) % 360
  // It runs from one corner of its box to the opposite one, as seen along its angle.
  const pixels = box ? seenBox({ x: 0, y: 0, w: box.w, h: box.h, turn: angle }).h : Number.NaN
  const stops: Stop[] = []
  let reached = Number.NEGATIVE_INFINITY
  for (const part of parts.slice(named === undefined ? 0 : 1)) {
    const [, written = '', amount, unit] = /^([\w-]+\([^)]*\)|\S+)(?:\s+(-?[\d.]+)(%|px))?/.exec(part) ?? []
    const color = readColor(written)
    if (!color) continue
    // A stop before an earlier one moves up to it: "red 30%, blue 0" is a hard edge.
    const pos = Math.max(reached, Number(amount) / (unit === 'px' ? pixels : 100))
    if (pos > reached) reached = pos
    // PowerPoint would fade through the black that "transparent" stands for.
    if (color.a <= invisible) stops.push({ pos, color: stops.at(-1)?.color ?? '#FFFFFF', alpha: 0 })
    else stops.push({ pos, color: color.hex, ...(color.a < 1 && { alpha: color.a }) })
  }
  return stops.length < 2 ? null : { angle, stops: spread(stops) }
}

function angleOf(part: string): number | undefined {
  const direction = part.toLowerCase().replace(/ in .*/, '') // a colour space may follow
  const [, amount, unit] = /^(-?[\d.]+)(deg|turn|rad|grad)$/.exec(direction) ?? []
  if (unit) return Number(amount) * (lookUp(degreesIn, unit) ?? 1)
  if (!/^to\s/.test(direction)) return undefined
  const towards = (one: string, other: string) => Number(direction.includes(one)) - Number(direction.includes(other))
  return (Math.atan2(towards('right', 'left'), towards('top', 'bottom')) * 180) / Math.PI
}

/** Stops without a position share the way between their neighbours. */
function spread(stops: Stop[]): Stop[] {
  const last = stops.length - 1
  const known = stops.flatMap(({ pos }, i) => {
    if (!Number.isNaN(pos)) return { i, pos }
    return i === 0 || i === last ? { i, pos: i / last } : []
  })
  return stops.map((stop, i) => {
    const before = known.findLast(one => one.i <= i) ?? { i, pos: 0 }
    const after = known.find(one => one.i > i) ?? { i: i + 1, pos: 1 }
    return { ...stop, pos: before.pos + ((after.pos - before.pos) * (i - before.i)) / (after.i - before.i) }
  })
}

/** Of several shadows only the first counts. */
export function parseBoxShadow(text: string): Shadow | null {
  const [first = ''] = listIn(text)
  const written = colorPattern.exec(first)?.[0]
  const color = written ? parseCssColor(written) : { hex: '#000000', a: 0.25 }
  const [x = 0, y = 0, blur = 0] = (first.replace(colorPattern, '').match(/-?[\d.]+/g) ?? []).map(Number)
  if (!color || /inset/i.test(first) || !(x || y || blur)) return null
  return { x, y, blur, color: color.hex, alpha: color.a }
}

/** A shadow without an offset or a blur is a ring around its box. */
export function parseRing(text: string): { width: number; color: CssColor } | null {
  const [, written = '', length = ''] = /^(.*\)|\S+) 0px 0px 0px ([\d.]+)px(?=,|$)/.exec(listIn(text)[0] ?? '') ?? []
  const [width, color] = [Number(length), parseCssColor(written)]
  return width > 0 && color ? { width, color } : null
}

/** Cuts at the commas outside parentheses. */
const listIn = (text: string) => text.split(/,\s*(?![^()]*\))/)

const corners = [
  'borderTopLeftRadius',
  'borderTopRightRadius',
  'borderBottomRightRadius',
  'borderBottomLeftRadius',
] as const

/** A shape has one radius for all its round corners. */
export function roundCorners(
  style: Record<(typeof corners)[number], string>,
  { w, h }: Size,
): Corners & { radius: number; circle: boolean } {
  const shorter = Math.min(w, h)
  const radii = corners.map(corner => lengthIn(style[corner].split(' ')[0] ?? '', shorter))
  const roundAt = [0, 1, 2, 3].filter(corner => (radii[corner] ?? 0) > 0.5)
  const least = Math.min(...roundAt.map(corner => radii[corner] ?? 0))
  // Two that lie opposite, or one alone, may take up a whole side.
  const most = roundAt.some(corner => roundAt.includes((corner + 1) % 4)) ? shorter / 2 : shorter
  return {
    radius: roundAt.length > 0 ? Math.min(least, most) : 0,
    circle: roundAt.length === 4 && least >= shorter / 2 - 0.5 && Math.abs(w - h) < 1.5,
    ...(roundAt.length % 4 > 0 && { roundAt }),
  }
}

/** Pixels, or a percentage of `whole`. A keyword is 0. */
export function lengthIn(text: string, whole = 0): number {
  const number = Number.parseFloat(text) || 0
  return text.endsWith('%') ? (number * whole) / 100 : number
}
