/** What mouse and keys do to the selection. Everything is in CSS pixels of the page. */

import { clamp } from '../../shared/basics/values'
import type { Region } from '../../shared/capture'

export interface Point {
  x: number
  y: number
}
export interface Size {
  w: number
  h: number
}

/** Each letter names an edge that the handle moves. */
export const handles = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type Handle = (typeof handles)[number]

/** `before` is the selection as it was when the button went down at `start`. */
export type Drag = { start: Point; before: Region } & ({ mode: 'draw' | 'move' } | { mode: 'resize'; handle: Handle })

export function beginDrag(selection: Region | null, start: Point, handle: Handle | undefined): Drag {
  if (selection && handle) return { mode: 'resize', handle, start, before: selection }
  if (selection && contains(selection, start)) return { mode: 'move', start, before: selection }
  return { mode: 'draw', start, before: { ...start, w: 0, h: 0 } }
}

export function dragged(drag: Drag, point: Point, page: Size): Region {
  const { start, before } = drag
  if (drag.mode !== 'resize') {
    return drag.mode === 'draw' ? spanning(start, point) : moved(before, point.x - start.x, point.y - start.y, page)
  }
  const edge = (letter: string, dragged: number, kept: number) => (drag.handle.includes(letter) ? dragged : kept)
  return spanning(
    { x: edge('w', point.x, before.x), y: edge('n', point.y, before.y) },
    { x: edge('e', point.x, before.x + before.w), y: edge('s', point.y, before.y + before.h) },
  )
}

/** A click takes the whole display. */
export function dropped({ mode }: Drag, selection: Region, page: Size): Region {
  return mode === 'draw' && selection.w < 4 && selection.h < 4 ? { x: 0, y: 0, ...page } : selection
}

/** Where a selection begins that is made with the keyboard. */
export const middleOf = ({ w, h }: Size): Region => ({
  x: Math.round(w / 4),
  y: Math.round(h / 4),
  w: Math.round(w / 2),
  h: Math.round(h / 2),
})

/** An arrow key moves the selection, or with Alt its right or lower edge. */
export function nudged(selection: Region, by: Point, resize: boolean, page: Size): Region {
  const { x, y, w, h } = selection
  if (!resize) return moved(selection, by.x, by.y, page)
  return { x, y, w: clamp(w + by.x, 1, page.w - x), h: clamp(h + by.y, 1, page.h - y) }
}

/** The pointer stops on the last pixel, not behind it: there it means the edge, or that pixel could never be taken. */
export function onPage({ x, y }: Point, { w, h }: Size): Point {
  return { x: x >= w - 1 ? w : Math.max(0, x), y: y >= h - 1 ? h : Math.max(0, y) }
}

/** The pixel that the pointer is at, or was when it left the display in a drag. */
export function pixelOn({ x, y }: Point, { w, h }: Size): Point {
  return { x: clamp(x, 0, w - 1), y: clamp(y, 0, h - 1) }
}

export function contains({ x, y, w, h }: Region, point: Point): boolean {
  return point.x >= x && point.x <= x + w && point.y >= y && point.y <= y + h
}

function spanning(a: Point, b: Point): Region {
  return { x: Math.min(a.x, b.x), y: Math.min(a.y, b.y), w: Math.abs(a.x - b.x), h: Math.abs(a.y - b.y) }
}

function moved({ x, y, w, h }: Region, dx: number, dy: number, page: Size): Region {
  return { x: clamp(x + dx, 0, page.w - w), y: clamp(y + dy, 0, page.h - h), w, h }
}
