import type { Picture, Rect, Size } from '../../../desktop'
import { areaOf, overlapOf } from './geometry'

/** A window, in pixels of the screen. Lists of them begin with the bottom-most one. */
export interface MaskEntry {
  rect: Rect
  /** The pieces that it really covers, when it has holes. */
  shape?: Rect[] | undefined
  /** "backdrop": shown, but so large that it says nothing about what lies within its bounds. */
  show: boolean | 'backdrop'
  /** Of the app that the window belongs to. */
  name: string
}

/** An app that was painted over, in pixels of the picture. */
export interface HiddenArea {
  name: string
  rect: Rect
}

const grey = Uint8Array.of(60, 60, 60, 255)
/** Smaller areas are painted over, but not worth a word. */
const notableArea = 400

/**
 * Takes all that may not be seen out of a picture of `phys`, in place. It is done before any scaling, which would smear
 * the edges of what is hidden into what is shown.
 */
export function paintOver({ bgra, width, height }: Picture, phys: Rect, entries: MaskEntry[]): void {
  const pieces = entries.flatMap(({ rect, shape = [rect], show }) =>
    shape.map(piece => ({ ...overlapOf(overlapOf(piece, rect), phys), show })),
  )
  const pixels = Buffer.from(bgra.buffer, bgra.byteOffset, bgra.length)
  const hidden = new Uint8Array(width + 1) // one more, so that every run has an end
  for (let row = 0; row < height; row++) {
    hidden.fill(0)
    for (const { x, y, width, height, show } of pieces) {
      if (row + phys.y >= y && row + phys.y < y + height) hidden.fill(show ? 0 : 1, x - phys.x, x - phys.x + width)
    }
    for (let start = hidden.indexOf(1); start >= 0; ) {
      const end = hidden.indexOf(0, start)
      pixels.fill(grey, (row * width + start) * 4, (row * width + end) * 4)
      start = hidden.indexOf(1, end)
    }
  }
}

/** What is grey in a picture of `size` that shows the part `shown` of the screen: one area for each app. */
export function hiddenAreas(entries: MaskEntry[], shown: Rect, size: Size): HiddenArea[] {
  const allowed: Rect[] = []
  const hidden = new Map<string, Rect>()
  for (const { rect: onScreen, show, name } of entries) {
    const rect = inPicture(overlapOf(onScreen, shown), shown, size)
    if (show === true) allowed.push(rect)
    else if (!show && areaOf(rect) > notableArea) hidden.set(name, around(rect, hidden.get(name) ?? rect))
  }
  const isCovered = (rect: Rect) => allowed.some(other => areaOf(overlapOf(rect, other)) === areaOf(rect))
  return [...hidden].flatMap(([name, rect]) => (isCovered(rect) ? [] : [{ name, rect }]))
}

function inPicture(rect: Rect, shown: Rect, size: Size): Rect {
  if (areaOf(rect) === 0) return { x: 0, y: 0, width: 0, height: 0 }
  const across = (x: number) => ((x - shown.x) * size.width) / shown.width
  const down = (y: number) => ((y - shown.y) * size.height) / shown.height
  const [x, y] = [Math.floor(across(rect.x)), Math.floor(down(rect.y))]
  return { x, y, width: Math.ceil(across(rect.x + rect.width)) - x, height: Math.ceil(down(rect.y + rect.height)) - y }
}

function around(a: Rect, b: Rect): Rect {
  const x = Math.min(a.x, b.x)
  const y = Math.min(a.y, b.y)
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
  }
}
