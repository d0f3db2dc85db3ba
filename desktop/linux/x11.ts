import x11, { type Client, type Display, type Event } from 'x11'

/** Interned once at the start, because windows must be changed in the moment in which they appear. */
const atomNames = [
  'WM_CLASS',
  'WM_WINDOW_ROLE',
  'WM_NORMAL_HINTS',
  '_MOTIF_WM_HINTS',
  '_NET_WM_STATE',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
] as const

export interface X11 {
  client: Client
  root: number
  atom: Record<(typeof atomNames)[number], number>
  mask: typeof x11.eventMask
  /** Empty when the window lacks the property, or has gone. */
  property(window: number, name: number): Promise<Buffer>
  onEvent(fn: (event: Event) => void): void
}

/** Null without an X display. */
export async function connectX11(display = process.env.DISPLAY): Promise<X11 | null> {
  if (!display) return null
  const connection = await call<Display>(done => x11.createClient({ display }, done)).catch(() => null)
  const root = connection?.screen[0]?.root
  if (!connection || root === undefined) return null
  const { client } = connection
  client.on('error', () => {}) // windows go at any time, and requests for them then fail
  const atoms = await Promise.all(atomNames.map(name => call<number>(done => client.InternAtom(false, name, done))))
  return {
    client,
    root,
    atom: Object.fromEntries(atomNames.map((name, index) => [name, atoms[index]])) as X11['atom'],
    mask: x11.eventMask,
    property: (window, name) =>
      call<{ data: Buffer }>(done => client.GetProperty(0, window, name, 0, 0, 1024, done)).then(
        answer => answer.data,
        () => Buffer.alloc(0),
      ),
    onEvent: fn => client.on('event', fn),
  }
}

export function call<T>(request: (done: (error: Error | null, answer: T) => void) => void): Promise<T> {
  return new Promise((resolve, reject) => request((error, answer) => (error ? reject(error) : resolve(answer))))
}
