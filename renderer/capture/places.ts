/** Where the things around a selection stand, so that none of them leaves the display. */

import { clamp } from '../../shared/basics/values'
import type { Region } from '../../shared/capture'
import type { Point, Size } from './selection'

export const magnifierSide = 120

export function labelPlace({ x, y }: Region, label: Size, page: Size): Point {
  const inside = y - 30 < 4
  return { x: Math.min(inside ? x + 6 : x, page.w - label.w - 4), y: inside ? y + 6 : y - 30 }
}

/** Below the selection, else above it, else inside. */
export function toolbarPlace({ x, y, w, h }: Region, toolbar: Size, page: Size): Point {
  const below = y + h + 10
  const above = y - 10 - toolbar.h
  const top = below + toolbar.h <= page.h - 6 ? below : above >= 6 ? above : y + h - 10 - toolbar.h
  return { x: clamp(x + w - toolbar.w, 6, page.w - toolbar.w - 6), y: top }
}

export function magnifierPlace({ x, y }: Point, page: Size): Point {
  return {
    x: x + 22 + magnifierSide + 8 > page.w ? x - 142 : x + 22,
    y: y + 22 + magnifierSide + 40 > page.h ? y - 172 : y + 22,
  }
}
