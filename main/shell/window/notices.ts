import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { AppWindow, Platform } from '../../../desktop'
import type { DesktopNote } from '../../../shared/channels/application'
import { translate } from '../../../shared/texts/translate'
import { log } from '../log'
import type { Work } from '../work'

interface NoticeServices {
  platform: Pick<Platform, 'caps' | 'notices'>
  dataDir: string
  work: Work
  icon: string
  mainWindow(): AppWindow | null
  /** Brings the main window back, and a conversation in it. */
  open(convId?: string): void
}

/** Desktop notifications for a user who looks elsewhere. */
export class Notifier {
  private toldOfTasks = false

  constructor(private readonly services: NoticeServices) {}

  /** Answers whether it was shown. */
  notify({ title, body, convId, hiddenOnly }: DesktopNote): boolean {
    const window = this.services.mainWindow()
    const inSight = window?.visible && !window.minimised
    if (inSight && (hiddenOnly || window.focused)) return false
    return this.show(title, body, { convId })
  }

  /** Tells where the window went: once in every run while tasks go on, and once for all while none do. */
  tellOfTray(): void {
    const running = this.services.work.count('running')
    if (running > 0 && !this.toldOfTasks) {
      this.toldOfTasks = true
      this.show(
        'Tavrin',
        translate('还有 {0} 个任务在进行，Tavrin 在后台接着做，做完会通知你。点托盘图标可以打开。', running),
        { silent: true },
      )
    } else if (running === 0 && firstTime(this.services.dataDir, 'tray-told')) {
      this.show('Tavrin', translate('Tavrin 还在托盘里，点图标就能打开；要退出，右键点托盘图标，选「退出 Tavrin」。'), {
        silent: true,
      })
    }
  }

  private show(title: string, body: string, { convId, silent }: { convId?: string; silent?: boolean }): boolean {
    const { platform, icon, open } = this.services
    const shown = platform.caps.notices
    const [kind = ''] = title.split(' · ') // what follows names a chat, which may be incognito
    log(`notify: ${kind.slice(0, 60)}${shown ? '' : ' (this system shows no notifications)'}`)
    if (!shown) return false
    const note = { title: title.slice(0, 120) || 'Tavrin', body: body.slice(0, 300), icon, silent }
    platform.notices.show({ ...note, click: () => open(convId) }).catch(error => log('notify: failed', error))
    return true
  }
}

/** Whether something is told for the first time; a file in the data folder remembers it. */
export function firstTime(dataDir: string, name: string): boolean {
  const mark = join(dataDir, name)
  if (existsSync(mark)) return false
  try {
    writeFileSync(mark, String(Date.now()), { mode: 0o600 })
  } catch {
    // Then it is told once more next time.
  }
  return true
}
