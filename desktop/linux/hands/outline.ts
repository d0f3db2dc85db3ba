import type { HelperWindow } from '../../hands'
import { call, type X11 } from '../x11'

type Outline = Pick<HelperWindow, 'x' | 'y' | 'w' | 'h' | 'shape'>
type Geometry = { xPos: number; yPos: number; width: number; height: number; borderWidth: number }

/** What a child of the root really covers: without the `shadow` that it draws around itself, and without its holes. */
export async function outlineOf(x11: X11, frame: number, shadow: number[]): Promise<Outline> {
  const [{ xPos, yPos, width, height, borderWidth }, pieces] = await Promise.all([
    call<Geometry>(done => x11.client.GetGeometry(frame, done)),
    piecesOf(x11, frame),
  ])
  const [left = 0, right = 0, top = 0, bottom = 0] = shadow
  const w = width + 2 * borderWidth - left - right
  const h = height + 2 * borderWidth - top - bottom
  const box = { x: xPos + left, y: yPos + top, w, h }
  if (!pieces || pieces.some(([, , across, down]) => across >= width && down >= height)) return box
  const shape = pieces.map(([x, y, width, height]) => ({
    x: xPos + borderWidth + x,
    y: yPos + borderWidth + y,
    width,
    height,
  }))
  return { ...box, shape }
}

async function piecesOf(x11: X11, window: number) {
  const shape = await x11.shape
  if (!shape) return null
  type Pieces = { rectangles: [x: number, y: number, width: number, height: number][] }
  return (await call<Pieces>(done => shape.GetRectangles(window, shape.Kind.Bounding, done))).rectangles
}
