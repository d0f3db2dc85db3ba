import { commonest } from '../../../../shared/basics/commonest'
import type { Box } from '../../../../shared/slides/elements'
import type { StopLook } from '../../../../shared/slides/house/form-looks'
import { middleAcross, middleDown, rightOf } from '../../layouts/pieces/geometry'
import type { DrawnShape } from './drawn-shapes'

/**
 * How a template's people draw dates on a line. Where they draw none, a single disc on the line that each page has is the
 * house's own sign, and stands for them.
 */
export function stopLook(sheets: DrawnShape[][], usualPage: DrawnShape[], page: Box): StopLook | undefined {
  const rows = sheets.flatMap(shapes => rowsOn(shapes, page)).filter(({ discs }) => discs.length >= 3)
  const [{ rail, discs } = {}] = rows.length > 0 ? rows : rowsOn(usualPage, page)
  // The first or the last may be stressed.
  const [usual] = commonest(discs ?? [], ({ fill, stroke }) => `${fill} ${stroke}`)
  if (!rail || !usual) return undefined
  const { w: size, fill, stroke, strokeW } = usual
  return {
    size,
    fill,
    ...(stroke && { stroke, strokeW }),
    rail: { color: rail.stroke ?? rail.fill ?? '', w: rail.strokeW ?? rail.h, dash: rail.dash },
  }
}

const rowsOn = (shapes: DrawnShape[], page: Box) =>
  shapes
    .filter(({ h, w, fill, stroke }) => h < 5 && w > 0.4 * page.w && !!(stroke ?? fill))
    .map(rail => ({ rail, discs: shapes.filter(one => isDiscOn(rail, one)) }))
    .filter(({ discs }) => discs.length > 0)

function isDiscOn(rail: Box, disc: DrawnShape): boolean {
  const { shape, w, h, words } = disc
  const across = middleAcross(disc)
  const isSmall = shape === 'ellipse' && !words && w >= 5 && w <= 30 && Math.abs(w - h) < 1
  const isAlong = across > rail.x - w && across < rightOf(rail) + w
  return isSmall && isAlong && Math.abs(middleDown(disc) - middleDown(rail)) < 2.5
}
