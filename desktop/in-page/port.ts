import type { PagePort } from '../../shared/page-port'
import type { DrawnItem } from '../windows/drawn-item'
import type { TitleBarState } from '../windows/title-bar'
import { fromBrowser, throughServer, toBrowser } from '../wire/addresses'
import type { PortSettings } from '../wire/port-settings'
import { type Connection, connect } from './connection'
import { swallowBrowserKeys, zoomFactor } from './keys'
import { showLive } from './live'
import { showMenu } from './menu'
import { placeOf } from './place'
import { drawTitleBar } from './title-bar'
import { showVeil } from './veil'
import { watchWindow } from './watch'

/** Links that lead out of the program. */
const outside = new Set(['http:', 'https:', 'mailto:'])

/**
 * Connects the page and hands its bridge the port. What the bridge throws is reported, and the page goes on. Channels
 * that begin with an @ are between this port and the runtime.
 */
export function start(bridge: (port: PagePort) => void, settings: PortSettings): void {
  const connection = connect(settings)
  const stored = (src: string) => fromBrowser(src, settings.key)
  const liftVeil = showVeil(settings.veil)
  try {
    bridge({
      platform: settings.platform,
      titleBar: settings.titleBar,
      invoke: connection.request,
      send: connection.send,
      on: (channel, fn) => connection.on(channel, (...args) => fn(...(args as never[]))),
      painted: liftVeil,
      pathForFile: file => pathForFile(connection, file),
      loadable: address => toBrowser(address, settings.key),
      fromWeb: address => throughServer(address, settings.key),
      stored,
      live: (box, page) => showLive(connection, box, page),
    })
  } catch (error) {
    connection.send('@bridge-failed', error instanceof Error ? (error.stack ?? error.message) : String(error))
  }
  serveRuntime(connection, stored)
  // Browsers that save the battery put hidden pages to sleep, but none that holds a lock.
  void navigator.locks.request('awake', { mode: 'shared' }, () => new Promise(() => {}))
  if (settings.titleBar === 'page') {
    const change = drawTitleBar({
      press: button => connection.send('@button', button),
      drag: step => connection.send('@drag', step),
    })
    connection.on('@title-bar', state => change(state as TitleBarState))
  }
  document.addEventListener('DOMContentLoaded', () => {
    document.title ||= settings.title
    connection.send('@scripts-ran')
    requestAnimationFrame(() => requestAnimationFrame(() => connection.send('@painted-first')))
  })
}

/** What the runtime wants to know of the page, and does in it. */
function serveRuntime(connection: Connection, stored: (src: string) => string): void {
  watchWindow(connection.send)
  swallowBrowserKeys(zoomFactor, () => connection.send('@quit'))
  // Unless the page objects, the browser closes the window unasked. The runtime answers its dialog at once.
  const object = (event: Event) => event.preventDefault()
  addEventListener('beforeunload', object)
  connection.on('@leaving', () => removeEventListener('beforeunload', object))
  addEventListener('contextmenu', event => {
    if (event.defaultPrevented) return
    event.preventDefault()
    connection.send('@context-menu', placeOf(event, stored))
  })
  addEventListener('click', event => {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement)
    if (event.defaultPrevented || !link || link.origin === location.origin || !outside.has(link.protocol)) return
    event.preventDefault()
    connection.send('@open', link.href)
  })
  connection.on('@menu', (items, x, y) =>
    showMenu(items as DrawnItem[], Number(x), Number(y), id => connection.send('@menu-picked', id)),
  )
  connection.on('@copy-picture', (x, y) => {
    void copyPictureAt(Number(x), Number(y), src => connection.request('@bytes', src) as Promise<Uint8Array>)
  })
}

/** Only the browser knows a file's path, and it tells it of objects that it can find: here, for a moment. */
async function pathForFile(connection: Connection, file: File): Promise<string> {
  const place = `file-${crypto.randomUUID()}`
  Object.defineProperty(window, place, { value: file, configurable: true })
  try {
    return String(await connection.request('@path', place))
  } finally {
    Reflect.deleteProperty(window, place)
  }
}

/** Puts the picture at a point of the page on the clipboard. `bytesOf` fetches what the page itself may not read. */
export async function copyPictureAt(x: number, y: number, bytesOf: (src: string) => Promise<Uint8Array>) {
  const picture = document.elementsFromPoint(x, y).find(element => element instanceof HTMLImageElement)
  if (!picture) return
  const png = asPng(picture, picture.naturalWidth, picture.naturalHeight).catch(async () => {
    const bytes = await bytesOf(picture.currentSrc)
    const bitmap = await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>]))
    return asPng(bitmap, bitmap.width, bitmap.height)
  })
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })])
}

/** Fails for pictures of other sites. */
async function asPng(picture: CanvasImageSource, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')?.drawImage(picture, 0, 0)
  return canvas.convertToBlob()
}
