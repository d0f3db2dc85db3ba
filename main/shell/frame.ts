/*
 * Builds the parts of the running program in the order in which they need each other, then
 * connects them to the page requests and to the events of the platform. One `services` object is
 * spread into most parts, and the `Program` made from it is what the request handlers get. The
 * window is created but not opened here: the caller does that with `window.open`. On quitting,
 * what is still unsaved is flushed before the remaining sessions are ended.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Platform } from '../../desktop'
import type { Stores } from './data/stores'
import { lateWrites } from './disk/late-writes'
import { log } from './log'
import { MediaSources } from './media/media-source'
import { answerApplication } from './pages/application-requests'
import { Artifacts } from './pages/artifacts'
import { CapturePictures } from './pages/capture-pictures'
import { answerConversations } from './pages/conversation-requests'
import { answerFiles } from './pages/file-requests'
import { Previews } from './pages/previews'
import { SaveTrouble } from './pages/save-trouble'
import { serveSchemes } from './pages/schemes'
import { answerSettings } from './pages/settings-effects'
import { SiteIcons } from './pages/site-icons'
import { answerUsage } from './pages/usage-requests'
import { endAllSessions } from './processes/process-sessions'
import type { Program } from './program'
import { keepAwake } from './window/keep-awake'
import { MainWindow } from './window/main-window'
import { Notifier } from './window/notices'
import { Quitting } from './window/quitting'
import { Tray } from './window/tray'
import { Work } from './work'

export interface FrameOptions extends Stores {
  platform: Platform
  version: string
  appDir: string
}

/** Puts the program together on a running platform: its window, tray and notices, and what its pages load and ask. */
export function openFrame(options: FrameOptions): { program: Program; window: MainWindow } {
  const { platform, appDir, dataDir, attachments } = options
  const work = new Work()
  const captures = new CapturePictures()
  const previews = new Previews(platform.schemes)
  const services = {
    ...options,
    work,
    captures,
    previews,
    icon: join(appDir, 'icons/logo.png'),
    // This and `open` refer to `window`, which is declared further down. They may be handed on
    // here, but calling one before that line has run would throw, so no constructor in between may
    // do so.
    mainWindow: () => window.current,
    open: (convId?: string) => window.show(convId),
  }
  const quitting = new Quitting(platform, work, services.mainWindow)
  // `icon` comes after the spread, so the tray gets its own picture in place of the logo.
  const tray = new Tray({ ...services, quitting, icon: join(appDir, 'icons/tray.png') })
  const notices = new Notifier(services)
  const media = new MediaSources(services)
  const bridge = readFileSync(join(appDir, 'bridges/zivel.js'), 'utf8')
  // The type is written out because `services`, which goes into the constructor, itself refers to
  // `window`; inferring it would be circular.
  const window: MainWindow = new MainWindow({ ...services, quitting, tray, notices, media, bridge })
  const program: Program = {
    ...services,
    opened: window.opened,
    onMainWindowClosed: listener => window.closed.on(listener),
    onIdle: listener => tray.idle.on(listener),
    notify: note => notices.notify(note),
    quit: reason => quitting.quit(reason),
  }

  const trouble = new SaveTrouble(program)
  // Connected before the pages can ask for anything, so that the first refused write is noted too.
  // A later successful write of the same path takes its trouble back.
  lateWrites.refused.on((path, error) => trouble.note(path, error))
  lateWrites.written.on(path => trouble.forget(path))
  serveSchemes({ platform, appDir, attachments, captures, previews, siteIcons: new SiteIcons(dataDir, platform.net) })
  answerApplication(program, new Artifacts(previews))
  answerSettings(program, trouble)
  answerConversations(program, trouble)
  answerFiles(program, media)
  answerUsage(program)
  keepAwake(program)
  tray.refresh()
  // A window that exists, even a hidden one, is shown; otherwise a new one is opened. Nobody
  // awaits that, so a failure is caught and logged here.
  const comeForward = () => {
    if (window.current) window.show()
    else window.open().catch(error => log('window: not opened', error))
  }
  platform.app.on('secondStart', comeForward)
  platform.app.on('activated', comeForward)
  platform.app.on('quitting', ({ wait }) => {
    // Before areas end what still runs: an answer that is cut off here can go on after the next start.
    options.checkpoints.closeAll(quitting.reason)
    options.agentRuns.flush()
    options.conversations.flush()
    options.usage.flush()
    // After the stores, so that whatever their flushes leave to it is still included.
    lateWrites.flush()
    // The sessions end asynchronously; `wait` is given the promise, while the calls above are not
    // awaited.
    wait(endAllSessions())
  })
  return { program, window }
}
