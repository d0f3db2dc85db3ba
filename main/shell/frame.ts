import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Platform } from '../../desktop'
import { answerApplication } from './application-requests'
import { Artifacts } from './artifacts'
import { CapturePictures } from './capture-pictures'
import { answerConversations } from './conversation-requests'
import { answerFiles } from './file-requests'
import { keepAwake } from './keep-awake'
import { log } from './log'
import { MainWindow } from './main-window'
import { MediaSources } from './media-source'
import { Notifier } from './notices'
import type { Program } from './program'
import { Quitting } from './quitting'
import { SaveTrouble } from './save-trouble'
import { serveSchemes } from './schemes'
import { answerSettings } from './settings-effects'
import { SiteIcons } from './site-icons'
import type { Stores } from './stores'
import { Tray } from './tray'
import { answerUsage } from './usage-requests'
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
  const services = {
    ...options,
    work,
    captures,
    icon: join(appDir, 'icons/logo.png'),
    mainWindow: () => window.current,
    open: (convId?: string) => window.show(convId),
  }
  const quitting = new Quitting(platform, work, services.mainWindow)
  const tray = new Tray({ ...services, quitting, icon: join(appDir, 'icons/tray.png') })
  const notices = new Notifier(services)
  const media = new MediaSources(services)
  const bridge = readFileSync(join(appDir, 'bridges/zivel.js'), 'utf8')
  const window: MainWindow = new MainWindow({ ...services, quitting, tray, notices, media, bridge })
  const program: Program = {
    ...services,
    onMainWindowClosed: listener => window.closed.on(listener),
    onIdle: listener => tray.idle.on(listener),
    notify: note => notices.notify(note),
    quit: reason => quitting.quit(reason),
  }

  const trouble = new SaveTrouble(program)
  const artifacts = new Artifacts(platform.schemes)
  serveSchemes({ platform, appDir, attachments, captures, artifacts, siteIcons: new SiteIcons(dataDir, platform.net) })
  answerApplication(program, artifacts)
  answerSettings(program, trouble)
  answerConversations(program, trouble)
  answerFiles(program, media)
  answerUsage(program)
  keepAwake(program)
  tray.refresh()
  const comeForward = () => {
    if (window.current) window.show()
    else window.open().catch(error => log('window: not opened', error))
  }
  platform.app.on('secondStart', comeForward)
  platform.app.on('activated', comeForward)
  platform.app.on('quitting', () => {
    // Before areas end what still runs: an answer that is cut off here can go on after the next start.
    options.checkpoints.closeAll(quitting.reason)
    options.agentRuns.flush()
    options.conversations.flushIndex()
    options.usage.flush()
  })
  return { program, window }
}
