/*
 * Carries the program from start to exit, turning second starts, signals and closed windows into
 * events. A quit first asks the listeners, who may hold it. Otherwise the windows go, the
 * listeners' last work gets its time, and the browser and services close before the process exits.
 * The quitting flag and the exit code are shared by these steps.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { App, AppEvents, AppWindow } from './api'
import { closeBrowser, type RunningBrowser } from './browser/launch'
import { Emitter, heldEvent } from './emitter'
import { makeWayForNextCopy, onSecondStart } from './system/single-copy'
import { startOrTell } from './system/start-or-tell'

interface AppServices {
  browser(): RunningBrowser
  windows(): AppWindow[]
  log(...parts: unknown[]): void
  /** Closes what would keep the process alive. */
  close(): void
}

/** What the whole program gets to finish its work when it quits. */
const patience = 10_000
/** A browser that hangs must not keep the program alive. */
const browserPatience = 2000

export class RunningApp extends Emitter<AppEvents> implements App {
  private quittingNow = false
  private exitCode = 0
  /**
   * As last answered, so that `ownProcesses` need not wait; empty until the first answer and after
   * a failed one.
   */
  private browserProcesses: number[] = []

  constructor(private readonly services: AppServices) {
    super()
    onSecondStart(() => this.emit('secondStart'))
    for (const signal of ['SIGTERM', 'SIGHUP', 'SIGINT'] as const) process.on(signal, () => this.endBySignal(signal))
    void this.askForProcesses()
  }

  quit(code = 0): void {
    // The first code other than zero stays: 0, then 3, then 2 ends with 3, even when quitting has
    // begun.
    this.exitCode ||= code
    if (this.quittingNow) return
    const event = heldEvent()
    this.emit('quitAsked', event)
    // A held quit leaves `quittingNow` false, so the next one asks again.
    if (!event.held) void this.end()
  }

  exit(code: number): never {
    process.exit(code)
  }

  startProgram(path: string, args: string[], o: { hidden?: boolean } = {}): void {
    startOrTell(path, args, { detached: true, stdio: 'ignore', windowsHide: o.hidden })
      .on('error', () => {}) // a program that has gone in the meantime
      .unref()
  }

  setMenu(): void {}

  ownProcesses(): number[] {
    void this.askForProcesses()
    return [process.pid, ...this.browserProcesses]
  }

  async gpu(): Promise<string> {
    const { gpu } = await this.services.browser().tools.root.send('SystemInfo.getInfo')
    return String(gpu.featureStatus?.gpu_compositing ?? '')
  }

  async access(): Promise<boolean> {
    return true
  }

  /** A window has closed. */
  windowClosed(): void {
    if (!this.quittingNow && this.services.windows().length === 0) this.emit('allWindowsClosed')
  }

  private endBySignal(signal: NodeJS.Signals): void {
    this.services.log('ending:', signal)
    // A second signal cuts short whatever the ending still waits for.
    if (this.quittingNow) process.exit(this.exitCode)
    if (signal === 'SIGINT') this.quit()
    else this.endWithSystem()
  }

  /** The user logs off, or the computer shuts down. */
  endWithSystem(): void {
    this.emit('systemEnding')
    this.quit()
  }

  private async end(): Promise<void> {
    // Set before the windows go, or the last one would emit `allWindowsClosed`.
    this.quittingNow = true
    makeWayForNextCopy()
    const windows = this.services.windows()
    // Listens before destroying, so that no `closed` is missed.
    const closed = windows.map(window => new Promise(resolve => window.on('closed', resolve)))
    for (const window of windows) window.destroy()
    await Promise.race([Promise.all(closed), wait(browserPatience)])
    const work: Promise<unknown>[] = []
    // Listeners must call `wait` during the event itself, as the list is read right after it.
    this.emit('quitting', { wait: promise => work.push(promise) })
    await Promise.race([Promise.allSettled(work), wait(patience)])
    await closeBrowser(this.services.browser())
    this.services.close()
    process.exit(this.exitCode)
  }

  private async askForProcesses(): Promise<void> {
    const answer = await this.services
      .browser()
      .tools.root.send('SystemInfo.getProcessInfo')
      .catch(() => null)
    this.browserProcesses = answer?.processInfo.map(entry => entry.id) ?? []
  }
}
