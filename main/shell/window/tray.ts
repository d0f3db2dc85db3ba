import { readFile } from 'node:fs/promises'
import { type AppWindow, facts, type MenuItem, type Picture, type Platform, type TrayIcon } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import type { SettingsStore } from '../data/settings/settings-store'
import { log } from '../log'
import { Signal } from '../signal'
import type { Work } from '../work'
import type { Quitting } from './quitting'

interface TrayServices {
  platform: Pick<Platform, 'app' | 'caps' | 'pictures' | 'tray'>
  settings: SettingsStore
  work: Work
  quitting: Quitting
  /** Path of a PNG. */
  icon: string
  /** Brings the main window back. */
  open(): void
}

const idleAfter = Number(process.env.TAVRIN_TRAY_UPDATE_MS) || 300_000

/**
 * The tray icon, and the window hidden behind it. On Windows the icon stands there as long as the user wants the program
 * to stay, elsewhere only while the window is hidden.
 */
export class Tray {
  /** Since when the window is hidden here. */
  hiddenSince: number | null = null
  /** Nobody looks and nothing runs: the moment for an update. Comes again as long as it stays so. */
  readonly idle = new Signal<[]>()
  private icon: TrayIcon | null = null
  private making = false
  private timer: NodeJS.Timeout | null = null

  constructor(private readonly services: TrayServices) {
    services.settings.onChange(() => this.refresh())
    services.platform.app.on('quitAsked', () => this.refresh())
    setInterval(() => this.lookForIdle(), Math.min(60_000, idleAfter)).unref()
  }

  /** Closing the window keeps the program here instead of ending it. */
  get staysOnClose(): boolean {
    return this.services.platform.caps.tray && this.services.settings.current.background?.tray !== false
  }

  hide(window: AppWindow): void {
    window.hide()
    this.hiddenSince = Date.now()
    this.refresh()
    log(`tray: window hidden, ${this.services.work.count('running')} task(s) running`)
  }

  /** The window is on the screen: the one that was hidden, or another that has taken its place. */
  windowShown(): void {
    this.hiddenSince = null
    this.refresh()
  }

  /** Makes, changes or removes the icon, as things are now. */
  refresh(): void {
    if (!this.needed()) this.remove()
    else if (this.icon) this.icon.set(this.texts())
    else if (!this.making) void this.make()
  }

  private lookForIdle(): void {
    const hidden = this.hiddenSince !== null && Date.now() - this.hiddenSince >= idleAfter
    const { work } = this.services
    if (hidden && work.count('running') + work.count('background') === 0) this.idle.emit()
  }

  private needed(): boolean {
    if (this.services.quitting.begun) return false
    if (this.hiddenSince !== null) return true
    const always = facts.platform === 'win32' || (facts.platform === 'linux' && process.env.TAVRIN_TRAY_ALWAYS === '1')
    return always && this.staysOnClose
  }

  private async make(): Promise<void> {
    const { platform, icon, open } = this.services
    this.making = true
    try {
      const picture = await platform.pictures.decode(await readFile(icon))
      const sized = await this.sized(picture)
      if (!this.needed()) return
      this.icon = platform.tray.create({ icon: sized, ...this.texts(), click: open })
      if (this.icon) this.timer = setInterval(() => this.refresh(), 3000)
      else log('tray: could not make it')
    } catch (error) {
      log('tray: could not make it', error)
    } finally {
      this.making = false
    }
  }

  private remove(): void {
    if (this.timer) clearInterval(this.timer)
    this.icon?.destroy()
    this.timer = null
    this.icon = null
  }

  private async sized(picture: Picture): Promise<Picture> {
    const width = { win32: 0, darwin: 16, linux: 22 }[facts.platform]
    return picture.empty || width === 0 ? picture : picture.resize({ width })
  }

  private texts(): { tooltip: string; menu: MenuItem[] } {
    const { work, open, platform } = this.services
    const running = work.count('running')
    const scheduled = work.count('scheduled') + work.count('wakeUps')
    return {
      tooltip: running > 0 ? translate('Tavrin — {0} 个任务在进行', running) : 'Tavrin',
      menu: [
        { label: translate('打开 Tavrin'), click: open },
        {
          label: running > 0 ? translate('{0} 个任务在进行', running) : translate('没有进行中的任务'),
          enabled: false,
        },
        ...(scheduled > 0 ? [{ label: translate('{0} 个定时任务等着运行', scheduled), enabled: false }] : []),
        { separator: true },
        { label: translate('退出 Tavrin'), click: () => platform.app.quit() },
      ],
    }
  }
}
