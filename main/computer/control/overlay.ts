import { setTimeout as wait } from 'node:timers/promises'
import type { AppWindow, Display, HelperWindow, Rect } from '../../../desktop'
import type { OverlayPhase, OverlayRipple, OverlayState } from '../../../shared/computer'
import { overlayPage } from '../../../shared/helper-pages/overlay'
import { localeTag, translate } from '../../../shared/texts/translate'
import { helperPageOptions, log, type Program, tellHelperPage } from '../../shell'

const pillSize = { width: 460, height: 52 }
const fadeMs = 360
/** The next task often follows soon, and a window takes a moment to open. */
const keptMs = 60_000

/** Shows, above all windows, that the model has the computer and what it is doing. */
export class Overlay {
  private window: AppWindow | null = null
  private opening: Promise<void> | null = null
  private shown: { display: Display; phase: OverlayPhase; text: string } | null = null
  private timers: NodeJS.Timeout[] = []

  /** Where windows can be, it may cover the display. */
  private readonly seeThrough: boolean

  constructor(private readonly program: Pick<Program, 'platform' | 'appDir' | 'settings'>) {
    this.seeThrough = program.platform.caps.opacity
  }

  /** Resolves when it is on the screen, or can't be: the work goes on without it then. */
  async show(display: Display, phase: OverlayPhase, text: string): Promise<void> {
    this.clearTimers()
    this.shown = { display, phase, text }
    if (!this.window) await (this.opening ??= this.open(display))
    this.draw()
  }

  /** Changes what it says, if it is there. */
  set(phase: OverlayPhase, text = this.shown?.text ?? ''): void {
    if (!this.shown || this.shown.phase === 'hidden') return
    this.shown = { ...this.shown, phase, text }
    this.draw()
  }

  hide(delayMs = 0): void {
    this.clearTimers()
    this.timers = [
      setTimeout(() => this.set('hidden'), delayMs),
      setTimeout(() => this.window?.hide(), delayMs + fadeMs),
      setTimeout(() => this.close(), delayMs + keptMs),
    ]
  }

  close(): void {
    this.clearTimers()
    this.shown = null
    this.forget(this.window)
  }

  ripple(ripple: OverlayRipple): void {
    if (this.window && this.seeThrough) tellHelperPage(this.window.page, overlayPage.hears.onRipple, ripple)
  }

  is({ hwnd }: HelperWindow): boolean {
    return Number(this.window?.nativeHandle ?? Number.NaN) === hwnd
  }

  /** The glow must not be in the model's pictures. */
  async withOverlayHidden<T>(capture: () => Promise<T>): Promise<T> {
    const { window } = this
    if (!window?.visible || !this.seeThrough) return capture()
    window.setOpacity(0)
    await wait(40)
    return capture().finally(() => window.setOpacity(1))
  }

  private async open(display: Display): Promise<void> {
    const { platform, appDir } = this.program
    try {
      const window = await platform.windows.create({
        ...helperPageOptions(appDir, overlayPage),
        title: 'Tavrin',
        background: this.seeThrough ? '#00000000' : '#202022',
        bounds: pillOn(display),
        overlay: { focusable: false },
      })
      this.window = window
      // The next action opens another.
      window.on('closed', () => this.forget(window))
      window.page.on('gone', () => this.forget(window))
      if (!this.shown) this.close()
    } catch (error) {
      log('overlay: load failed', error)
    } finally {
      this.opening = null
    }
  }

  private forget(window: AppWindow | null): void {
    if (this.window !== window) return
    this.window = null
    window?.destroy()
  }

  private draw(): void {
    const { window, shown } = this
    if (!window || !shown) return
    const { display, phase, text } = shown
    // Its buttons need the mouse, and a window that takes it must not lie over what the user works in.
    const pill = !this.seeThrough || phase === 'paused'
    tellHelperPage(window.page, overlayPage.hears.onState, this.buildOverlayState(phase, text, pill))
    window.setMouse(phase === 'paused' ? 'take' : 'pass')
    if (phase === 'hidden') return
    window.setBounds(pill ? pillOn(display) : display.bounds)
    window.show({ focus: false })
    window.raise()
  }

  private buildOverlayState(phase: OverlayPhase, text: string, pill: boolean): OverlayState {
    const { theme, accent, motion } = this.program.settings.current
    const dark = theme === 'dark' || (theme === 'system' && this.program.platform.theme.systemDark)
    const labels = {
      stop: translate('停止'),
      resume: translate('继续'),
      esc: 'Esc',
      paused: translate('你在用电脑，Tavrin 暂停了'),
      asking: translate('等你在 Tavrin 里确认'),
      stopped: translate('已停止'),
      brand: 'Tavrin',
    }
    return { phase, text, labels, accent, dark, lang: localeTag(), reducedMotion: motion === 'reduced', pill }
  }

  private clearTimers(): void {
    for (const timer of this.timers.splice(0)) clearTimeout(timer)
  }
}

function pillOn({ workArea }: Display): Rect {
  return { x: Math.round(workArea.x + (workArea.width - pillSize.width) / 2), y: workArea.y + 8, ...pillSize }
}
