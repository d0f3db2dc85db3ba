/*
 * Starts a headless desktop, serves the program's schemes on its platform and puts a slides window
 * on top, for tests that need real drawing. The attachments and site icons live under the
 * desktop's own root. Whoever starts it has to call stop when done.
 */
import { join } from 'node:path'
import { startDesktop } from '../../../desktop/headless.fixture'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { AttachmentStore } from '../../shell'
import { CapturePictures } from '../../shell/pages/capture-pictures'
import { Previews } from '../../shell/pages/previews'
import { serveSchemes } from '../../shell/pages/schemes'
import { SiteIcons } from '../../shell/pages/site-icons'
import { SlidesWindow } from './slides-window'

/**
 * The window loads built files, so a change to its page shows up here only after a build.
 */
const appDir = join(import.meta.dirname, '../../../dist')

/** The built slides window in a real browser, without the program around it. */
export async function startSlidesWindow() {
  const { platform, root, stop } = await startDesktop()
  const attachments = new AttachmentStore(root)
  const [captures, previews] = [new CapturePictures(), new Previews(platform.schemes)]
  serveSchemes({ platform, appDir, attachments, captures, previews, siteIcons: new SiteIcons(root, platform.net) })
  // No main window exists here, so the listener is never called and unsubscribing does nothing.
  return {
    window: new SlidesWindow({ platform, appDir, onMainWindowClosed: () => () => {} }),
    platform,
    previews,
    attachments,
    /** Answers the address. */
    store: async (name: string, bytes: Uint8Array) => attachmentUrl(await attachments.saveAttachment(name, bytes)),
    stop,
  }
}

export type RunningSlidesWindow = Awaited<ReturnType<typeof startSlidesWindow>>
