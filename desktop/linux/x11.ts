import type { Client, Display } from 'x11'
import type { Size } from '../api'

/** Interned once at the start, because windows must be changed in the moment in which they appear. */
const atomNames = [
  'WM_CLASS',
  'WM_WINDOW_ROLE',
  'WM_NORMAL_HINTS',
  'WM_TRANSIENT_FOR',
  '_NET_WM_PID',
  '_MOTIF_WM_HINTS',
  'RESOURCE_MANAGER',
  '_NET_WORKAREA',
  '_NET_ACTIVE_WINDOW',
  '_NET_WM_STATE',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_MODAL',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_OPACITY',
  '_NET_WM_OPAQUE_REGION',
  '_NET_WM_WINDOW_TYPE_NORMAL',
  'WM_NAME',
  'WM_STATE',
  'WM_PROTOCOLS',
  '_NET_WM_NAME',
  '_NET_WM_PING',
  '_NET_CLIENT_LIST',
  '_GTK_FRAME_EXTENTS',
  '_NET_FRAME_EXTENTS',
  'XIM_SERVERS',
] as const

export type Done<T> = (error: Error | null, answer: T) => void

interface Shape {
  Op: { Set: number }
  Kind: { Bounding: number; Input: number }
  Rectangles(op: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void
  Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: number): void
  GetRectangles(window: number, kind: number, done: Done<{ rectangles: [number, number, number, number][] }>): void
}

export interface X11 {
  client: Client
  root: number
  /** Of all monitors together, in pixels. */
  size: Size
  atom: Record<(typeof atomNames)[number], number>
  mask: typeof import('x11').eventMask
  /** The extension that says where a window is seen and takes clicks; null on the rare server without it. */
  shape: Shape | null
  /** Empty when the window lacks the property, or has gone. */
  property(window: number, name: number): Promise<Buffer>
}

/** Null without an X display. */
export async function connectX11(display = process.env.DISPLAY): Promise<X11 | null> {
  if (!display) return null
  const { default: x11 } = await import('x11') // long to read: not before the browser has been started
  const connection = await call<Display>(done => x11.createClient({ display }, done)).catch(() => null)
  const screen = connection?.screen[0]
  if (!connection || !screen) return null
  const { client } = connection
  client.on('error', () => {}) // windows go at any time, and requests for them then fail
  const { StructureNotify, SubstructureNotify, PropertyChange } = x11.eventMask
  // Qt's programs send their answers to whoever has asked for the first.
  client.ChangeWindowAttributes(screen.root, { eventMask: StructureNotify | SubstructureNotify | PropertyChange })
  const atoms = await Promise.all(atomNames.map(name => call<number>(done => client.InternAtom(false, name, done))))
  const shape = await call<Shape>(done => client.require('shape', done)).catch(() => null)
  return {
    client,
    root: screen.root,
    size: { width: screen.pixel_width, height: screen.pixel_height },
    atom: Object.fromEntries(atomNames.map((name, index) => [name, atoms[index]])) as X11['atom'],
    mask: x11.eventMask,
    shape,
    property: (window, name) =>
      call<{ data: Buffer }>(done => client.GetProperty(0, window, name, 0, 0, 1024, done)).then(
        answer => answer.data,
        () => Buffer.alloc(0),
      ),
  }
}

/** A property that is a list of 32-bit numbers. */
export async function numbersOf({ property }: X11, window: number, name: number): Promise<number[]> {
  const bytes = await property(window, name)
  return Array.from({ length: bytes.length >> 2 }, (_, i) => bytes.readUInt32LE(i * 4))
}

export function call<T>(request: (done: Done<T>) => void): Promise<T> {
  return new Promise((resolve, reject) => request((error, answer) => (error ? reject(error) : resolve(answer))))
}
