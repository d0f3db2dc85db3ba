/*
 * Drives a small always-on-top pill window and a light around the display from one record of what
 * should be shown. Callers change that record through show, set, hide and close, and draw then
 * passes it to the light, the page and the window. The window is opened on demand, kept for a
 * while after hiding, and reopened by a later show if it has gone. Failing to open it is logged
 * and not thrown, so callers carry on.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { AppWindow, Display, HelperWindow, Point, Rect } from '../../../desktop'
import { overlayPage } from '../../../shared/helper-pages/overlay'
import { accentColors } from '../../../shared/settings/accent-colors'
import { localeTag, translate } from '../../../shared/texts/translate'
import type { OverlayPhase, OverlayState } from '../../../shared/tools/computer'
import { helperPageOptions, log, type Program, tellHelperPage } from '../../shell'

const pillSize = { width: 460, height: 52 }
const fadeMs = 360
/** Until the screen has been drawn without it. */
const unseenAfterMs = 40
/** The next task often follows soon, and a window takes a moment to open. */
const keptMs = 60_000

/** Shows, above all windows, that the model has the computer and what it is doing. */
export class Overlay {
  private window: AppWindow | null = null
  private opening: Promise<void> | null = null
  /**
   * Null once closed. After a hide it stays, with the phase 'hidden', until the window is given
   * up.
   */
  private shown: { display: Display; phase: OverlayPhase; text: string } | null = null
  private timers: NodeJS.Timeout[] = []

  constructor(private readonly program: Pick<Program, 'platform' | 'appDir' | 'settings'>) {}

  /** Resolves when it is on the screen, or can't be: the work goes on without it then. */
  async show(display: Display, phase: OverlayPhase, text: string): Promise<void> {
    this.clearTimers()
    this.shown = { display, phase, text }
    // Calls that overlap share one opening. Each draws from the shown field afterwards, so the
    // latest state wins, not the one a call came with.
    if (!this.window) await (this.opening ??= this.open(display))
    this.draw()
  }

  /** Changes what it says, if it is there. */
  set(phase: OverlayPhase, text = this.shown?.text ?? ''): void {
    // A late status can't bring back an overlay that is hidden or closed; that takes a new show.
    if (!this.shown || this.shown.phase === 'hidden') return
    this.shown = { ...this.shown, phase, text }
    this.draw()
  }

  hide(delayMs = 0): void {
    this.clearTimers()
    // With no delay the page hears 'hidden' at once, the window goes at 360 ms and is destroyed at
    // 60 s. A show in between cancels what is left of this.
    this.timers = [
      setTimeout(() => this.set('hidden'), delayMs),
      setTimeout(() => this.window?.hide(), delayMs + fadeMs),
      setTimeout(() => this.close(), delayMs + keptMs),
    ]
  }

  close(): void {
    this.clearTimers()
    this.shown = null
    // With nothing shown, this just puts out the light.
    this.draw()
    this.forget(this.window)
  }

  /** Shows a click at a place, given in pixels. */
  ripple(at: Point, count: number): void {
    const { colour, still } = this.looks()
    if (this.window && !still) this.program.platform.light.ripple(at, colour, count)
  }

  /** The system photographs all that is on the screen. */
  async unseen<T>(photograph: () => Promise<T>): Promise<T> {
    const { window } = this
    // Without a visible window, or where it can't be left out of pictures, the photograph is taken
    // straight away.
    if (!window?.visible || !window.setSeen(false)) return photograph()
    try {
      await wait(unseenAfterMs)
      return await photograph()
    } finally {
      window.setSeen(true)
    }
  }

  is({ hwnd }: HelperWindow): boolean {
    // NaN equals nothing, so without a window or handle no window matches.
    return Number(this.window?.nativeHandle ?? Number.NaN) === hwnd
  }

  private async open(display: Display): Promise<void> {
    const { platform, appDir } = this.program
    try {
      const window = await platform.windows.create({
        ...helperPageOptions(appDir, overlayPage),
        title: 'Tavrin',
        background: '#202022',
        bounds: pillOn(display),
        overlay: { focusable: false },
      })
      this.window = window
      // The next action opens another.
      window.on('closed', () => this.forget(window))
      window.page.on('gone', () => this.forget(window))
      // Closed while it was still opening: the new window is destroyed at once.
      if (!this.shown) this.close()
    } catch (error) {
      log('overlay: load failed', error)
    } finally {
      this.opening = null
    }
  }

  private forget(window: AppWindow | null): void {
    // A late event from an old window must not drop its successor. Clearing the field before
    // destroying also makes the resulting 'closed' event do nothing.
    if (this.window !== window) return
    this.window = null
    window?.destroy()
  }

  private draw(): void {
    // Comes before the window check, so the light works even if the pill could not open.
    this.glow()
    const { window, shown } = this
    if (!window || !shown) return
    const { display, phase, text } = shown
    tellHelperPage(window.page, overlayPage.hears.onState, this.buildOverlayState(phase, text))
    window.setMouse(phase === 'paused' ? 'take' : 'pass') // its buttons need the mouse
    // The page has been told and can fade; hide's second timer takes the window away.
    if (phase === 'hidden') return
    window.setBounds(pillOn(display))
    window.show({ focus: false })
    window.raise()
  }

  private glow(): void {
    const { shown } = this
    const { colour, still } = this.looks()
    const acts = shown?.phase === 'acting'
    const glows = acts || shown?.phase === 'paused' || shown?.phase === 'asking'
    const look = { colour, strength: acts ? 1 : 0.35, breathes: acts && !still }
    this.program.platform.light.surround(glows ? shown.display : null, look)
  }

  private looks(): { colour: string; still: boolean } {
    const { accent, motion } = this.program.settings.current
    const { dark } = accentColors.find(({ id }) => id === accent) ?? accentColors[0]
    return { colour: dark, still: motion === 'reduced' } // the lighter of the two: it has to shine on any desktop
  }

  private buildOverlayState(phase: OverlayPhase, text: string): OverlayState {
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
    return { phase, text, labels, accent, dark, lang: localeTag(), reducedMotion: motion === 'reduced' }
  }

  private clearTimers(): void {
    for (const timer of this.timers.splice(0)) clearTimeout(timer)
  }
}

function pillOn({ workArea }: Display): Rect {
  // Centred at the top of the work area: one that starts at x 1920 and is 1280 wide gives 1920 +
  // (1280 - 460) / 2 = 2330.
  return { x: Math.round(workArea.x + (workArea.width - pillSize.width) / 2), y: workArea.y + 8, ...pillSize }
}
