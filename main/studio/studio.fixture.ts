/*
 * Sets up the real studio for browser tests and gives each test a turn in which to call video
 * tools. startStudio starts a headless desktop, serves the built pages and attachments on it, and
 * hands everything to setup. turnOn puts a fresh media list and stop signal around that shared
 * studio; files enter the list through send, and call runs a tool on them and reads back the file
 * it made.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { startDesktop } from '../../desktop/headless.fixture'
import type { MediaItem } from '../../shared/media/media-item'
import type { VideoToolMeta } from '../../shared/tools/tool-cards'
import { MediaList } from '../chat/state/media-list'
import { AttachmentStore, storeFile } from '../shell'
import { CapturePictures } from '../shell/pages/capture-pictures'
import { Previews } from '../shell/pages/previews'
import { serveSchemes } from '../shell/pages/schemes'
import { SiteIcons } from '../shell/pages/site-icons'
import { type Studio, setup } from './setup'
import type { VideoContext } from './tool-context'
import { runVideoTool } from './video-tools'

const appDir = join(import.meta.dirname, '../../dist')

/** The built studio in a real browser, without the program around it. */
export async function startStudio() {
  // The attachments lie under the desktop's own root, while the pages come from the build in dist,
  // which has to exist before the tests run.
  const { platform, root, stop } = await startDesktop()
  const attachments = new AttachmentStore(root)
  const [captures, previews] = [new CapturePictures(), new Previews(platform.schemes)]
  serveSchemes({ platform, appDir, attachments, captures, previews, siteIcons: new SiteIcons(root, platform.net) })
  // Hears no words at all. A test that needs some passes its own transcriber to turnOn.
  const deaf = { transcribeSubtitles: async () => ({ texts: [], via: '' }) }
  return { ...setup({ platform, appDir, attachments, previews, onMainWindowClosed: () => () => {} }, deaf), root, stop }
}

export type RunningStudio = Awaited<ReturnType<typeof startStudio>>

/** A turn of its own. */
export function turnOn(studio: Studio, more: Partial<VideoContext> = {}) {
  // Values in `more` win over the defaults; a signal given there replaces the one that stop()
  // aborts.
  const stopper = new AbortController()
  const context: VideoContext = {
    ...studio,
    index: new MediaList(),
    signal: stopper.signal,
    look: false,
    assertOpen: async () => {},
    meta() {},
    ...more,
  }
  const bytesOf = (address = '') => readFileSync(studio.attachments.attachmentPathOfRef(address) ?? '')
  return {
    index: context.index,
    stop: () => stopper.abort(),
    /** As if the user had sent it. */
    async send(
      name: string,
      bytes: Uint8Array | Promise<Uint8Array>,
      item: Partial<MediaItem> = {},
    ): Promise<MediaItem> {
      // Goes by the ending alone, and anything unknown counts as video. `item` is spread last, so
      // a test can set another kind, or a ref that leads nowhere.
      const kind = /\.(png|jpg)$/.test(name) ? 'image' : /\.(wav|mp3)$/.test(name) ? 'audio' : 'video'
      return context.index.add({ kind, name, ref: await storeFile(studio, name, await bytes), from: 'user', ...item })
    },
    async call(name: string, args: Record<string, unknown>, meta = context.meta) {
      const result = await runVideoTool(name, args, { ...context, meta })
      const card = result.meta as VideoToolMeta
      // A refused call has made nothing, so its bytes are an empty buffer.
      const made = result.ok ? (card.file ?? card.src) : undefined
      return { ...result, meta: card, bytes: made ? bytesOf(made) : Buffer.alloc(0) }
    },
    bytesOf,
  }
}

/** The name of the nearest of these colours, if one is near. */
export function colourName(pixel: number[]): string {
  // Each channel may be off by up to 12, as encoding shifts colours a little: 250,5,0 is still
  // red, while 240,0,0 comes back as '240,0,0'.
  const colours = { black: [0, 0, 0], white: [255, 255, 255], red: [255, 0, 0], blue: [0, 0, 255], green: [0, 128, 0] }
  const isNear = (colour: number[]) => colour.every((value, i) => Math.abs(value - (pixel[i] ?? 0)) <= 12)
  return Object.entries(colours).find(([, colour]) => isNear(colour))?.[0] ?? pixel.slice(0, 3).join()
}
