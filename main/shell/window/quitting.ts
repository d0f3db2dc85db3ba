import { type AppWindow, facts, type Platform } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { log } from '../log'
import type { QuitReason } from '../program'
import type { Work } from '../work'
import { savePage } from './save-page'

/** How the program ends: what is asked before, and why it ends. */
export class Quitting {
  /** From now on nothing holds a window or the program back. */
  begun = false
  /** Absent when no work was cut short. */
  reason: QuitReason | undefined
  /** The page has written what it still held. */
  private saved = false
  private saving: Promise<void> | null = null
  private question: Promise<boolean> | null = null

  constructor(
    private readonly platform: Pick<Platform, 'app' | 'dialogs'>,
    private readonly work: Work,
    private readonly mainWindow: () => AppWindow | null,
  ) {
    const { app } = platform
    app.on('quitAsked', event => {
      if (this.saved) return
      event.preventDefault()
      if (this.begun || this.work.count('running') === 0) this.saveAndQuit()
      else void this.ask()
    })
    app.on('systemEnding', () => this.quit('shutdown'))
    app.on('allWindowsClosed', () => {
      if (facts.platform !== 'darwin') this.quit()
    })
  }

  /** Without asking. */
  quit(reason?: QuitReason): void {
    this.begun = true
    this.reason ??= reason
    this.platform.app.quit()
  }

  /** The program cannot go on. Answers that it cuts off are taken up again as after a crash. */
  fail(): void {
    this.begun = true
    this.platform.app.quit(1)
  }

  /** Quits when the user wants it although tasks are running. */
  async ask(): Promise<void> {
    // One dialog serves all who ask meanwhile. Where none can be shown, nobody could ever answer that he wants to quit.
    this.question ??= this.confirmed().catch(() => true)
    const quit = await this.question
    this.question = null
    if (quit) this.quit('quit')
  }

  private saveAndQuit(): void {
    if (this.saving) return
    this.begun = true
    log('quit:', this.reason ?? 'nothing cut short')
    const window = this.mainWindow()
    this.saving = (window ? savePage(window.page) : Promise.resolve()).then(() => {
      this.saved = true
      this.platform.app.quit()
    })
  }

  private async confirmed(): Promise<boolean> {
    const window = this.mainWindow()
    const running = this.work.count('running')
    const waiting = this.work.count('waiting')
    const texts = running > 0 ? runningTexts(running, waiting) : plannedTexts()
    const choice = await this.platform.dialogs.ask(window?.visible ? window : null, {
      title: 'Tavrin',
      ...texts,
      default: 0,
      cancel: 0,
    })
    return choice === 1
  }
}

function runningTexts(running: number, waiting: number) {
  const whatWaits = waiting > 0 && translate('其中 {0} 个在等你确认，你不答复就不会完成。', waiting)
  const whatEnds = translate(
    '退出会中断它们：还没写完的回答下次打开 Tavrin 时可以接着做，后台的命令会停掉。等它们完成再退出，或者现在就退出。',
  )
  return {
    message: translate('还有 {0} 个任务正在进行', running),
    detail: [whatWaits, whatEnds].filter(Boolean).join('\n'),
    buttons: [translate('继续等待'), translate('仍然退出')],
  }
}

function plannedTexts() {
  return {
    message: translate('退出后，定时任务不会运行'),
    detail: translate(
      '这个系统没有托盘，关掉窗口就退出 Tavrin。想让定时任务按时运行，把窗口最小化就好；下次打开时，错过的任务补跑一次，错过的提醒会列给你看。这条提醒只出现一次。',
    ),
    buttons: [translate('先不退出'), translate('仍然退出')],
  }
}
