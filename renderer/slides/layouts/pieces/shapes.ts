import type { Box, EllipseElement, LineElement, RectElement, SlideElement } from '../../../../shared/slides/elements'
import { movedPath } from '../../../../shared/slides/paths'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { boxOf } from './geometry'

/** An element, several, or something that a slide turned out not to have. */
export type Layer = SlideElement | Layer[] | undefined | false | ''

/** All that there is of these, from the lowest to the topmost. */
export function layers(...all: Layer[]): SlideElement[] {
  return all.flatMap(layer => (Array.isArray(layer) ? layers(...layer) : layer || []))
}

/** On a slide that builds, these appear together on click `step`. */
export function withStep(step: number, { build }: LayoutContext, ...group: Layer[]): SlideElement[] {
  return layers(...group).map(element => (build ? { ...element, step } : element))
}

export function rect(box: Box, fill: string | undefined, more?: Partial<RectElement>): RectElement {
  return { t: 'rect', ...boxOf(box), fill, ...more }
}

/** A short stroke with round ends. */
export function bar(box: Box, fill: string, name?: string): RectElement {
  return rect(box, fill, { radius: Math.min(2, box.w / 2, box.h / 2), name })
}

/** Between a stroke and the words that it marks. */
export const besideStroke = 16

/** Before words that stand alone on the page, which would look left over there. As high as a letter, it would be read as one. */
export function strokeBefore({ x, y, h }: Omit<Box, 'w'>, color: string): RectElement {
  return bar({ x, y: y - 3, w: 3, h: h + 6 }, color, 'Stroke')
}

export type Point = [x: number, y: number]

export function line([x1, y1]: Point, [x2, y2]: Point, color: string, w: number): LineElement {
  return { t: 'line', x1, y1, x2, y2, color, w }
}

export function arrow(from: Point, to: Point, color: string, w: number): LineElement {
  return { ...line(from, to, color, w), arrow: true }
}

/** A stop on an axis of time. The last one is filled. */
export function station(
  [x, y]: Point,
  radius: number,
  strokeW: number,
  last: boolean,
  theme: DeckTheme,
): EllipseElement {
  const box = { x: x - radius, y: y - radius, w: 2 * radius, h: 2 * radius }
  return { t: 'ellipse', ...box, fill: last ? theme.accent : theme.bg, stroke: theme.accent, strokeW }
}

export function movedDown(element: SlideElement, down: number): SlideElement {
  if (element.t === 'line') return { ...element, y1: element.y1 + down, y2: element.y2 + down }
  if (element.t !== 'path') return { ...element, y: element.y + down }
  const { preset, segs } = element
  return {
    ...element,
    y: element.y + down,
    segs: movedPath(segs, 0, down),
    ...(preset && { preset: { ...preset, box: { ...preset.box, y: preset.box.y + down } } }),
  }
}
