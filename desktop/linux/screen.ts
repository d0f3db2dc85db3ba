import type { Picture, Pictures, Point, Rect } from '../api'
import { KnownScreen } from '../system/screen'
import { type Monitor, watchMonitors } from './monitors'
import { call, type X11 } from './x11'

/** Picture format in which every pixel is one 32-bit number. */
const zPixmap = 2
const allPlanes = 0xffffffff

/** X counts in pixels over all monitors together. The browser, and with it the program, counts in scaled units. */
export async function createX11Screen(x11: X11, pictures: Pictures): Promise<KnownScreen> {
  const { client, root, atom } = x11
  let monitors: Monitor[] = []
  const screen = new KnownScreen(takePictures, findPointer)

  async function takePictures(): Promise<Map<string, Picture>> {
    const taken = await Promise.all(monitors.map(monitor => takePicture(monitor).catch(() => null)))
    return new Map(monitors.flatMap(({ id }, index) => (taken[index] ? [[id, taken[index]]] : [])))
  }

  async function findPointer(): Promise<Point> {
    const { rootX, rootY } = await call<{ rootX: number; rootY: number }>(done => client.QueryPointer(root, done))
    return { x: rootX, y: rootY }
  }

  async function takePicture({ x, y, width, height }: Rect): Promise<Picture> {
    const { data } = await call<{ data: Buffer }>(done =>
      client.GetImage(zPixmap, root, x, y, width, height, allPlanes, done),
    )
    for (let alpha = 3; alpha < data.length; alpha += 4) data[alpha] = 255 // X leaves it undefined
    return pictures.fromPixels(data, { width, height })
  }

  async function look(): Promise<void> {
    monitors = await listMonitors()
    const scale = scaleOf(String(await x11.property(root, atom.RESOURCE_MANAGER)))
    const area = await x11.property(root, atom._NET_WORKAREA)
    screen.setDisplays(
      monitors.map(monitor => ({
        id: monitor.id,
        bounds: scaled(monitor, scale),
        workArea: scaled(area.length < 16 ? monitor : common(monitor, readRect(area)), scale),
        scale,
      })),
    )
  }

  const listMonitors = await watchMonitors(x11, () => void look())
  client.on('event', event => {
    const telling = event.atom === atom._NET_WORKAREA || event.atom === atom.RESOURCE_MANAGER
    if (telling && event.wid === root) void look()
  })
  await look()
  return screen
}

/**
 * The browser enlarges everything by the desktop's resolution for letters, where 96 dots per inch mean no enlargement,
 * and by the whole number that a user without a desktop's settings gives to GTK.
 */
export function scaleOf(resources: string): number {
  const dpi = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1])
  const times = Number.parseInt(process.env.GDK_SCALE ?? '', 10)
  return (dpi > 0 ? dpi / 96 : 1) * (times > 0 ? times : 1)
}

function readRect(area: Buffer): Rect {
  const [x = 0, y = 0, width = 0, height = 0] = [0, 4, 8, 12].map(offset => area.readUInt32LE(offset))
  return { x, y, width, height }
}

function common(a: Rect, b: Rect): Rect {
  const x = Math.max(a.x, b.x)
  const y = Math.max(a.y, b.y)
  const width = Math.min(a.x + a.width, b.x + b.width) - x
  const height = Math.min(a.y + a.height, b.y + b.height) - y
  return width > 0 && height > 0 ? { x, y, width, height } : a
}

function scaled({ x, y, width, height }: Rect, scale: number): Rect {
  const [left, top] = [Math.round(x / scale), Math.round(y / scale)]
  return { x: left, y: top, width: Math.round(width / scale), height: Math.round(height / scale) }
}
