import { setTimeout as wait } from 'node:timers/promises'
import type { Display } from '../../../desktop'
import type { Program } from '../../shell'
import type { Computer } from '../computer'
import { areaOf, overlapOf } from '../sight/geometry'

const harmlessOverlap = 1600
/** Desktops animate a window that goes. */
const goneAfterMs = 320

/** Our main window steps aside while the model works, and comes back for questions and at the end. */
export class OwnWindow {
  /** By us, not by the user. */
  minimized = false

  constructor(
    private readonly program: Pick<Program, 'mainWindow'>,
    private readonly computer: Pick<Computer, 'helper' | 'apps' | 'onWindows'>,
  ) {}

  async minimizeIfInWay({ bounds }: Display): Promise<void> {
    const window = this.program.mainWindow()
    if (!window?.visible || window.minimised || areaOf(overlapOf(window.bounds, bounds)) < harmlessOverlap) return
    this.minimized = true
    // A busy desktop may take longer, or have been about to bring the window up.
    for (let tries = 0; this.minimized && tries < 10; tries++) {
      window.minimise()
      await wait(goneAfterMs)
      const front = await this.computer.helper.front()
      if (!front || this.computer.apps.identify(front).key !== 'tavrin') return
    }
  }

  async restore(): Promise<void> {
    if (this.minimized) await this.comeUp()
  }

  /** Wherever it stands, and whoever has put it out of the way. One that was closed stays so. */
  async comeUp(): Promise<void> {
    const window = this.program.mainWindow()
    this.minimized = false
    if (!window?.visible) return
    if (window.minimised) window.restore()
    const { helper, onWindows } = this.computer
    // Windows lets only the program that made the last input bring a window to the front.
    if (onWindows && window.nativeHandle !== null) await helper.attempt('focus', Number(window.nativeHandle))
    window.focus()
  }
}
