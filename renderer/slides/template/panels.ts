// The boxes in which a template's designs and slides have figures and remarks: a new slide's look like these.

import { commonest } from '../../../shared/basics/commonest'
import { colorDistance, mixColor } from '../../../shared/slides/colors'
import type { Box, RectElement, SlideElement } from '../../../shared/slides/elements'
import type { PanelLook } from '../../../shared/slides/house/box-looks'
import { areaOf, bottomOf, rightOf } from '../layouts/pieces/geometry'

/** The commonest of them. `sheets`: what each design or slide draws. */
export function panelLook(sheets: SlideElement[][], page: Box, paper: string): PanelLook | undefined {
  const found = sheets.flatMap(els => {
    const all = els.flatMap(one => (one.t === 'rect' && !one.alpha ? [one] : []))
    const rects = all.filter(one => !isPartOfBar(one, all))
    return rowsOf(rects.filter(one => isPanel(one, page, paper))).map(row => lookOf(row, rects, paper))
  })
  const weightOf = (look: PanelLook) => found.filter(other => kindOf(other) === kindOf(look)).length
  // Several in a row say more than one alone, and a bar along each is never by chance.
  const worth = (look: PanelLook) => (look.h ? 2 : 0) + (look.edge ? 1 : 0)
  return found.toSorted((a, b) => worth(b) - worth(a) || weightOf(b) - weightOf(a))[0]
}

/** Three or more fields in a row that touch each other show shares of a whole. */
export function isPartOfBar(one: Box, all: Box[]): boolean {
  const row = all
    .filter(other => Math.abs(other.y - one.y) < 2 && Math.abs(other.h - one.h) < 2)
    .toSorted((a, b) => a.x - b.x)
  const isJoined = (field: Box, i: number) => i === 0 || Math.abs(field.x - rightOf(row[i - 1] ?? field)) < 2
  return row.length > 2 && row.every(isJoined)
}

function isPanel(one: RectElement, page: Box, paper: string): boolean {
  const { x, y, w, h, fill, stroke } = one
  const isInside = x > 8 && y > 0.12 * page.h && rightOf(one) < page.w - 8 && bottomOf(one) < page.h - 8
  const isSeen = (!!fill && colorDistance(fill, paper) > 8) || !!stroke
  const share = areaOf(one) / areaOf(page)
  return isInside && isSeen && w > 0.12 * page.w && h > 0.11 * page.h && share > 0.02 && share < 0.5
}

/** Those of one size together, in the order in which they are read. */
function rowsOf(panels: RectElement[]): RectElement[][] {
  const isAlike = (one: RectElement, other: RectElement) =>
    Math.abs(one.w - other.w) < 3 && Math.abs(one.h - other.h) < 3
  const firsts = panels.filter((one, i) => !panels.slice(0, i).some(other => isAlike(one, other)))
  return firsts.map(first =>
    panels.filter(one => isAlike(one, first)).toSorted((one, other) => one.x - other.x || one.y - other.y),
  )
}

function lookOf(row: RectElement[], all: RectElement[], paper: string): PanelLook {
  const [first] = row
  const edges = row.flatMap(panel => all.flatMap(one => edgeOf(one, panel, paper) ?? []))
  const [edge] = edges
  const strokes = new Set(row.flatMap(one => outlineOf(one) ?? []))
  return {
    fills: fillsOf(row.flatMap(({ fill }) => fill ?? [])),
    radius: first?.radius,
    stroke: first && outlineOf(first),
    ...(strokes.size > 2 && row.length % strokes.size === 0 && { strokes: [...strokes] }),
    strokeW: first?.strokeW,
    edge:
      edge && edges.length === row.length ? { ...edge, colors: barsOf(edges.map(({ color }) => color)) } : undefined,
    h: row.length > 1 ? first?.h : undefined,
  }
}

/** A faint one in the colour that it seems to have on its box. */
export function outlineOf({ stroke, strokeAlpha = 1, fill }: RectElement): string | undefined {
  return stroke && fill && strokeAlpha < 1 ? mixColor(stroke, fill, strokeAlpha) : stroke
}

/** A bar along the panel's left or upper side. One in the panel's own colour would only hide its outline there. */
export function edgeOf(bar: Box & Pick<RectElement, 'fill'>, panel: Box & Pick<RectElement, 'fill'>, paper: string) {
  const isAlong = (from: number, length: number, side: number, whole: number) =>
    Math.abs(from - side) < 3 && Math.abs(length - whole) < 6
  const isAtLeft = Math.min(Math.abs(bar.x - panel.x), Math.abs(rightOf(bar) - panel.x)) < 3
  const isAtTop = Math.min(Math.abs(bar.y - panel.y), Math.abs(bottomOf(bar) - panel.y)) < 3
  if (!bar.fill || bar === panel || colorDistance(bar.fill, panel.fill ?? paper) < 8) return undefined
  if (bar.w <= 14 && isAtLeft && isAlong(bar.y, bar.h, panel.y, panel.h))
    return { side: 'left' as const, size: bar.w, color: bar.fill }
  if (bar.h <= 14 && isAtTop && isAlong(bar.x, bar.w, panel.x, panel.w))
    return { side: 'top' as const, size: bar.h, color: bar.fill }
}

/** Of two in turns, one would look stressed among equals: the commoner is for all. More are a colour for each. */
function fillsOf(colors: string[]): string[] {
  const fills = [...new Set(colors)]
  return fills.length === 2 ? commonest(colors).slice(0, 1) : fills
}

/** The same for the bars along them. Two that are there as often are a colour for each side. */
function barsOf(colors: string[]): string[] {
  const alike = commonest(colors)
  return 2 * alike.length > colors.length && new Set(colors).size === 2 ? alike.slice(0, 1) : colors
}

const kindOf = ({ fills, radius, edge }: PanelLook) => `${fills.join()} ${!!radius} ${edge?.side}`
