import { attributeOf, childOf, type XmlElement } from '../../../../../shared/office/xml'
import type { Box, Size } from '../../../../../shared/slides/elements'
import { pageLike, type TemplateParts } from '../../../../../shared/slides/template'
import { type DesignPlace, keepsOwnPicture } from '../../../../../shared/slides/template-designs'

/** Lengths are in EMU. */
export interface ReadPlace extends DesignPlace {
  box: Box
  /** What its margins leave of a box. */
  inside?: (box: Box) => Box
  /** Of its letters, in hundredths of a point. */
  size: number
  /** Its designer wrote a prompt for just this place. */
  isOwn: boolean
  /** It has more room than the file says. */
  isGrown?: boolean
  /** Its words run from right to left. */
  isLeftwards?: boolean
}

export function numberIn(element: XmlElement | undefined, name: string): number {
  return Number(attributeOf(element?.attributes ?? '', name)) || 0
}

export const isOn = (flag = '') => flag === '1' || flag === 'true'

/** What an `xfrm` says, or a group of the space inside it. */
export function frameOf(xfrm: XmlElement | undefined, offset = 'a:off', size = 'a:ext'): Box | undefined {
  const [at, extent] = [childOf(xfrm, offset), childOf(xfrm, size)]
  if (!at || !extent) return undefined
  return { x: numberIn(at, 'x'), y: numberIn(at, 'y'), w: numberIn(extent, 'cx'), h: numberIn(extent, 'cy') }
}

/** A slide has the place where its layout has it. */
export const isAt = (place: Box | undefined, box: Box, { cx }: TemplateParts['size']) =>
  !!place && (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(place[side] - box[side]) < 0.01 * cx)

/** By more than the width of a line. */
export const overlaps = (one: Box, other: Box) =>
  one.x + one.w > other.x + 5e4 &&
  other.x + other.w > one.x + 5e4 &&
  one.y + one.h > other.y + 5e4 &&
  other.y + other.h > one.y + 5e4

export const withMargin = ({ x, y, w, h }: Box, by: number): Box => ({
  x: x - by,
  y: y - by,
  w: w + 2 * by,
  h: h + 2 * by,
})

/** In points of our page. */
export function extentOf({ w, h }: Box, size: TemplateParts['size']): Size {
  const scale = pageLike(size).h / size.cy
  return { w: Math.round(scale * w), h: Math.round(scale * h) }
}

/** Of our page. */
export function inPoints({ x, y, w, h }: Box, size: TemplateParts['size']): Box {
  const scale = pageLike(size).w / size.cx
  return { x: x * scale, y: y * scale, w: w * scale, h: h * scale }
}

export function sidesOf({ x, y, w, h }: Box): string {
  const [left, right, top, bottom] = [x, x + w, y, y + h].map(Math.round)
  return `x ${left}–${right}, y ${top}–${bottom}`
}

/** Whatever stands in such a place is cut to a circle. */
export const isRound = (shape: XmlElement | undefined) =>
  attributeOf(childOf(shape, 'p:spPr', 'a:prstGeom')?.attributes ?? '', 'prst') === 'ellipse'

/** `size`: of the letters, in hundredths of a point. */
export function letterRows({ w, h }: Box, size: number) {
  const em = size * 127
  // Upright words run along the longer side, too.
  const isTall = h > 3 * w
  const [along, across] = isTall ? [h, w] : [w, h]
  return { perLine: along / (0.52 * em), lines: Math.max(1, Math.floor(across / (1.2 * em))) }
}

/** A column that is as high as the page isn't meant to be filled with one. */
const mostTitleLines = 4
export const mostInTitle = 90

/**
 * What can be read at a glance, and not what fills the place to its edges. A title that has room for two lines looks
 * best on one, if that is long, and an upright one always.
 */
export function lettersIn(box: Box, size: number, prompt: string, isTitle = false): number {
  const rows = letterRows(box, size)
  const { perLine } = rows
  const isUpright = box.h > 3 * box.w
  const isForOne = isUpright || (rows.lines === 2 && perLine > 40)
  const lines = isTitle ? (isForOne ? 1 : Math.min(mostTitleLines, rows.lines)) : rows.lines
  const isEastAsian = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/.test(prompt)
  const letters = Math.min(isTitle ? mostInTitle : 400, 0.85 * perLine * Math.min(lines, 12)) * (isEastAsian ? 0.5 : 1)
  return letters > 40 ? Math.round(letters / 10) * 10 : Math.max(2, Math.floor(letters))
}

/** A figure in two lines looks broken. */
export const lineOf = (box: Box, size: number): Box => ({ ...box, h: Math.min(box.h, 1.5 * 127 * size) })

/** What stands in a title's columns, of which two are enough, or three on a page for nothing else. */
export function uprightLetters({ w, h }: Box, size: number): NonNullable<DesignPlace['upright']> {
  const em = size * 127
  return { letters: Math.floor((0.95 * h) / em), columns: Math.max(1, Math.min(3, Math.floor((0.6 * w) / (1.4 * em)))) }
}

/** Longer than a word or two, so that somebody might write it in two. */
export const isLongLine = (box: Box, size: number, letters: number) => letters > 16 && letterRows(box, size).lines === 1

/** Marks the numbers that are no larger than most words of their slide, as those of pages in a list. */
export function withPlainNumbers(places: ReadPlace[]): ReadPlace[] {
  const sizes = places.flatMap(({ kind, size }) => (kind === 'text' ? size : [])).toSorted((one, other) => one - other)
  const usual = sizes[Math.floor((sizes.length - 1) / 2)] ?? 0
  return places.map(place => (place.kind === 'figure' && place.size <= usual ? { ...place, isPlain: true } : place))
}

/** Marks the pictures that are like stamps, and texts in letters that few can read: on pages with little else, sooner. */
export function withSmallOnes(places: ReadPlace[], page: Record<'cx' | 'cy', number>): ReadPlace[] {
  const title = places.find(({ kind }) => kind === 'title')?.size ?? 0
  const isCover =
    places.filter(place => !keepsOwnPicture(place)).length <= 3 &&
    places.every(({ kind }) => ['title', 'text', 'picture'].includes(kind))
  const points = (size: number) => (size / 100) * ((540 * 12700) / page.cy)
  const isSmall = ({ kind, box, size }: ReadPlace) =>
    kind === 'picture'
      ? box.w * box.h < 0.06 * page.cx * page.cy
      : kind === 'text' && (points(size) < 12 || (isCover && points(size) <= 14 && size <= 0.45 * title))
  return places.map(place => {
    const size = place.kind === 'picture' ? undefined : { points: Math.round(points(place.size)) }
    return isSmall(place) ? { ...place, isSmall: true, ...size } : place
  })
}
