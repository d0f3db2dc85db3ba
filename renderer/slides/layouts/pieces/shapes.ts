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

/** What is drawn for each of some things. On a slide that builds they appear one by one. */
export function inSteps<Thing>(
  things: readonly Thing[],
  context: LayoutContext,
  draw: (thing: Thing, index: number) => Layer,
): SlideElement[] {
  return things.flatMap((thing, i) => withStep(i + 1, context, draw(thing, i)))
}

export function rect(box: Box, fill: string | undefined, more?: Partial<RectElement>): RectElement {
  return { t: 'rect', ...boxOf(box), fill, ...more }
}

/** A short stroke with round ends. */
export function bar(box: Box, fill: string, name?: string): RectElement {
  return rect(box, fill, { radius: Math.min(2, box.w / 2, box.h / 2), name })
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

export const movedDown = (element: SlideElement, down: number) => movedBy(element, 0, down)

function movedBy(element: SlideElement, across: number, down: number): SlideElement {
  if (element.t === 'line') {
    const { x1, y1, x2, y2 } = element
    return { ...element, x1: x1 + across, y1: y1 + down, x2: x2 + across, y2: y2 + down }
  }
  const moved = <One extends Pick<Box, 'x' | 'y'>>(one: One) => ({ ...one, x: one.x + across, y: one.y + down })
  if (element.t !== 'path') return moved(element)
  const { preset, segs } = element
  return {
    ...moved(element),
    segs: movedPath(segs, across, down),
    ...(preset && { preset: { ...preset, box: moved(preset.box) } }),
  }
}
