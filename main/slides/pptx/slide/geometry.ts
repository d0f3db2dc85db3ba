/*
 * Turns boxes, corners and path segments into the DrawingML for a shape's place and outline.
 * Lengths pass through emu with the given scale. A rectangle takes the simplest form that can hold
 * its corners: a plain preset, a rounded one, or a path from writeCustomGeometry.
 */
import { el, wrap } from '../../../../shared/office/write-xml'
import { boxOutline, type Corners } from '../../../../shared/slides/corners'
import type { Box, PathElement, Size } from '../../../../shared/slides/elements'
import type { PathSegment } from '../../../../shared/slides/paths'
import { angle, emu, percent, type Scaled } from './units'

export function position(box: Box, scale: Scaled, turn = 0): string {
  return el('a:xfrm', { rot: turn ? angle(turn) : undefined }, offsetAndExtent(box, scale))
}

/** Only a line may be without width or height. */
export function offsetAndExtent({ x, y, w, h }: Box, scale: Scaled, least = 1): string {
  const extent = { cx: Math.max(least, emu(w, scale)), cy: Math.max(least, emu(h, scale)) }
  return el('a:off', { x: emu(x, scale), y: emu(y, scale) }) + el('a:ext', extent)
}

/** The place of a group whose shapes say where they are on the slide. */
export function groupPosition(box: Box, scale: Scaled): string {
  const place = offsetAndExtent(box, scale)
  // The group's inner coordinates equal its outer ones, so its shapes are neither moved nor
  // stretched. A string replace changes the first match only, which relies on each element being a
  // single tag.
  return wrap('a:xfrm', place, place.replace('a:off', 'a:chOff').replace('a:ext', 'a:chExt'))
}

export function presetGeometry(prst: string, guides = ''): string {
  return el('a:prstGeom', { prst }, wrap('a:avLst', guides))
}

export function readyMade({ name, handles }: NonNullable<PathElement['preset']>): string {
  const guides = Object.entries(handles).map(([handle, share]) =>
    el('a:gd', { name: handle, fmla: `val ${percent(share)}` }),
  )
  return presetGeometry(name, guides.join(''))
}

export function rectangle({ w, h }: Size, corners: Corners, scale: Scaled): string {
  const { radius, roundAt } = corners
  if (!radius) return presetGeometry('rect')
  // The outline is made from the size alone, so its box starts at 0, 0 and not where the shape
  // stands.
  if (roundAt) return writeCustomGeometry(boxOutline({ w, h }, corners), { x: 0, y: 0, w, h }, true, scale)
  // The preset counts its radius as a share of the shorter side, at most half. A radius of 12 on
  // 200 by 60 gives 0.2. The inner maximum prevents a division by zero.
  const share = Math.min(0.5, radius / Math.max(1, Math.min(w, h)))
  return presetGeometry('roundRect', el('a:gd', { name: 'adj', fmla: `val ${percent(share)}` }))
}

const pathSteps = { M: 'a:moveTo', L: 'a:lnTo', C: 'a:cubicBezTo', Q: 'a:quadBezTo', Z: 'a:close' }

export function writeCustomGeometry(
  segments: readonly PathSegment[],
  box: Box,
  filled: boolean,
  scale: Scaled,
): string {
  // Points count from the corner of the box: x 130 in a box at 100 is written as 30, scaled.
  const point = (x: number, y = 0) => el('a:pt', { x: emu(x - box.x, scale), y: emu(y - box.y, scale) })
  // Numbers come in pairs, and odd places are skipped as they were taken as y. C with 10 20 30 40
  // 50 60 gives three points, Z none.
  const steps = segments.map(([letter, ...numbers]) =>
    wrap(pathSteps[letter], ...numbers.map((x, i) => i % 2 === 0 && point(x, numbers[i + 1]))),
  )
  // The path's own size matches the box, so its points aren't stretched.
  const size = { w: Math.max(1, emu(box.w, scale)), h: Math.max(1, emu(box.h, scale)) }
  return wrap(
    'a:custGeom',
    '<a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/>',
    wrap('a:pathLst', el('a:path', { ...size, fill: !filled && 'none' }, steps.join(''))),
  )
}
