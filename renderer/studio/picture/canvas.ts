/*
 * Creates offscreen canvases, fills and clips boxes on them, and works out where something of a
 * given size belongs. Boxes are measured from their top left corner. Clips and scalings stay on
 * the context until it is restored, so they belong inside `isolated`.
 */
import type { FramePosition } from '../../../shared/studio/edit-spec'

export type Context = OffscreenCanvasRenderingContext2D

export interface Size {
  width: number
  height: number
}

export interface Box extends Size {
  x: number
  y: number
}

export function createContext({ width, height }: Size, settings?: CanvasRenderingContext2DSettings): Context {
  const context = new OffscreenCanvas(width, height).getContext('2d', settings)
  if (!context) throw new Error('out of memory')
  context.imageSmoothingQuality = 'high'
  return context
}

/** Nothing that `draw` sets reaches what is drawn after it. */
export function isolated(context: Context, draw: () => void): void {
  // The state is restored as soon as `draw` returns, so it must not leave drawing for later.
  context.save()
  draw()
  context.restore()
}

export function fillBox(context: Context, { x, y, width, height }: Box, style: Context['fillStyle']): void {
  context.fillStyle = style
  context.fillRect(x, y, width, height)
}

export function clipTo(context: Context, { x, y, width, height }: Box): void {
  context.beginPath()
  context.rect(x, y, width, height)
  context.clip()
}

export function wholeOf({ width, height }: Size): Box {
  return { x: 0, y: 0, width, height }
}

/** A box of that size around the middle of another. */
export function centredIn(box: Box, width: number, height: number): Box {
  // A larger size sticks out evenly: 108 in a box of 100 at 0 begins at -4.
  return { x: box.x + (box.width - width) / 2, y: box.y + (box.height - height) / 2, width, height }
}

export function scaleAbout(context: Context, { x, y, width, height }: Box, scale: number): void {
  // The last call acts on the drawing first: the middle moves to the origin, is scaled there and
  // moves back.
  context.translate(x + width / 2, y + height / 2)
  context.scale(scale, scale)
  context.translate(-x - width / 2, -y - height / 2)
}

/** Where in the frame something of that size stands. */
export function anchorBox(position: FramePosition, frame: Size, { width, height }: Size, margin: number): Box {
  // With a room of 1620 and a margin of 54, near gives 54, far 1566 and neither 810.
  const along = (room: number, near: string, far: string) =>
    position.includes(near) ? margin : position.includes(far) ? room - margin : room / 2
  return {
    x: along(frame.width - width, 'left', 'right'),
    y: along(frame.height - height, 'top', 'bottom'),
    width,
    height,
  }
}
