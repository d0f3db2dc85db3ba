// Whether two things that slides draw are the same, or much alike.
import type { Box, SlideElement } from '../../../../../shared/slides/elements'
import { runsText } from '../../../../../shared/slides/paragraphs'
import { areaOf, bottomOf, overlapOf, rightOf } from '../../../layouts/pieces/geometry'
import type { TemplateLayout } from '../../layouts'
import type { SlideLook } from '../slide-look'

export const isNear = (one: Box, other: Box) => Math.abs(one.x - other.x) < 3 && Math.abs(one.y - other.y) < 3

/** The drawing without its place, which a hand never hits exactly. */
export function keyOf({ els, box }: SlideLook): string {
  const origin: Record<string, number> = { x: box.x, x1: box.x, x2: box.x, y: box.y, y1: box.y, y2: box.y }
  return JSON.stringify(els, (name, value) => {
    if (typeof value !== 'number') return value
    const own = value - (origin[name] ?? 0)
    return own > 2 || name in origin ? Math.round(own) : own
  })
}

export const isLike = (look: SlideLook) => (other: SlideLook) =>
  keyOf(look) === keyOf(other) && isNear(look.box, other.box)

/** The same small picture, copied by hand from slide to slide. */
export const isSameLogo =
  (look: SlideLook, { w, h }: Box) =>
  (other: SlideLook): boolean =>
    look.hasPicture &&
    look.share < 0.08 &&
    Math.abs(look.box.x - other.box.x) < 0.06 * w &&
    Math.abs(look.box.y - other.box.y) < 0.06 * h &&
    Math.abs(look.box.w - other.box.w) < 0.2 * look.box.w &&
    picturesIn(look) === picturesIn(other)

export const picturesIn = ({ els }: Pick<SlideLook, 'els'>) =>
  JSON.stringify(els.map(one => (one.t === 'image' ? one.src : '')))

export function takesPlaceOf(other: SlideLook, look: SlideLook): boolean {
  return other.hasPicture && picturesIn(other) !== picturesIn(look) && covers(other.box, look.box)
}

/** Two boxes are much the same. */
export function covers(one: Box, other: Box): boolean {
  return areaOf(overlapOf(one, other)) > 0.6 * Math.max(areaOf(one), areaOf(other))
}

/** A thin line up and down within the content, as it marks a time in a chart. */
export function isUprightInMidst({ box }: SlideLook, { w, h }: Box): boolean {
  const isInside = box.x > 0.1 * w && rightOf(box) < 0.9 * w && box.y > 0.1 * h && bottomOf(box) < 0.86 * h
  return isInside && box.w < 4 && box.h > 0.35 * h
}

/** It goes along one side of the page, from edge to edge. */
export function isSidePanel(look: SlideLook, page: Box): boolean {
  const { box } = look
  const isAtSide = box.x <= 2 !== rightOf(box) >= page.w - 2
  return isUpright(look, page) && isAtSide && box.w >= 0.15 * page.w
}

/** From the upper edge of the page to the lower one, as a panel and the stripe beside it. */
export function isUpright({ box, held, hasPicture }: SlideLook, page: Box): boolean {
  return !hasPicture && held.length === 0 && box.y <= 2 && bottomOf(box) >= page.h - 2 && box.w < 0.6 * page.w
}

/** On a layout that hides its master, people write by hand what that says on every page, such as "Confidential". */
export function isOfMaster({ els }: SlideLook, { hidden }: TemplateLayout): boolean {
  const said = wordsIn(els)
  return !!said && hidden.some(one => wordsIn([one]) === said)
}

const wordsIn = (els: SlideElement[]) =>
  els.flatMap(one => (one.t === 'text' ? one.paras.map(({ runs }) => runsText(runs)) : [])).join(' ')
