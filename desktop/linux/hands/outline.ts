import type { HelperWindow } from '../../hands/protocol'
import { call, numbersOf, type X11 } from '../x11'

type Outline = Pick<HelperWindow, 'x' | 'y' | 'w' | 'h' | 'shape'>
type Geometry = { xPos: number; yPos: number; width: number; height: number; borderWidth: number }

/** What a child of the root really covers: without the transparent edges around the `window` in it, and without its holes. */
export async function outlineOf(x11: X11, frame: number, window: number): Promise<Outline> {
  const geometry = await call<Geometry>(done => x11.client.GetGeometry(frame, done))
  const { xPos, yPos, width, height, borderWidth } = geometry
  const [pieces, shadow, margins] = await Promise.all([
    piecesOf(x11, frame),
    numbersOf(x11, window, x11.atom._GTK_FRAME_EXTENTS),
    frame === window ? [] : marginsOf(x11, frame, geometry, window),
  ])
  const [left = 0, right = 0, top = 0, bottom = 0] = [0, 1, 2, 3].map(
    side => (shadow[side] ?? 0) + (margins[side] ?? 0),
  )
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

/** Some window managers add an unseen edge to their frames, by which the window can be resized. */
async function marginsOf(x11: X11, frame: number, outer: Geometry, window: number): Promise<number[]> {
  const { client, atom } = x11
  const [[left, right = 0, top = 0, bottom = 0], inner, { destX, destY }] = await Promise.all([
    numbersOf(x11, window, atom._NET_FRAME_EXTENTS),
    call<Geometry>(done => client.GetGeometry(window, done)),
    call<{ destX: number; destY: number }>(done => client.TranslateCoordinates(window, frame, 0, 0, done)),
  ])
  if (left === undefined) return []
  const border = inner.borderWidth
  return [
    destX - border - left,
    outer.width - destX - inner.width - border - right,
    destY - border - top,
    outer.height - destY - inner.height - border - bottom,
  ].map(margin => Math.max(0, margin))
}

async function piecesOf(x11: X11, window: number) {
  const { shape } = x11
  if (!shape) return null
  type Pieces = { rectangles: [x: number, y: number, width: number, height: number][] }
  return (await call<Pieces>(done => shape.GetRectangles(window, shape.Kind.Bounding, done))).rectangles
}

const opaque = 0xffffffff

/** Whether what lies below a window shows through it. Programs tell which part of theirs is solid. */
export async function isGlass(x11: X11, window: number): Promise<boolean> {
  const { client, atom } = x11
  const [[opacity = opaque], [left = 0, right = 0, top = 0, bottom = 0], region, { width, height }] = await Promise.all(
    [
      numbersOf(x11, window, atom._NET_WM_WINDOW_OPACITY),
      numbersOf(x11, window, atom._GTK_FRAME_EXTENTS),
      call<{ format: number; data: Buffer }>(done =>
        client.GetProperty(0, window, atom._NET_WM_OPAQUE_REGION, 0, 0, 1024, done),
      ),
      call<Geometry>(done => client.GetGeometry(window, done)),
    ],
  )
  if (opacity < 0.98 * opaque) return true
  if (region.format === 0) return false // it tells nothing, as most do that are solid
  let solid = 0
  for (let at = 0; at + 16 <= region.data.length; at += 16) {
    solid += region.data.readUInt32LE(at + 8) * region.data.readUInt32LE(at + 12)
  }
  return solid < 0.9 * (width - left - right) * (height - top - bottom) // corners may be round
}
