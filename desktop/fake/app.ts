/*
 * Takes an app through its life in memory: quitting asks `quitAsked` first, then destroys the
 * windows, raises `quitting` and sets `exited` once the work handed to `wait` has settled. The
 * windows come from a function, so each look sees those open at that moment. Whoever owns them
 * must drop a closed window from that list before calling `windowClosed`, or the last one is not
 * noticed.
 */
import type { App, AppEvents, MenuItem } from '../api'
import { Emitter, heldEvent } from '../emitter'
import type { FakeWindow } from './window'

/** Quitting runs through all its events, but the process goes on. Tests raise the other events with `emit`. */
export class FakeApp extends Emitter<AppEvents> implements App {
  /** The exit code, once the program has ended. */
  exited: number | null = null
  menu: MenuItem[] | null = null
  readonly started: { path: string; args: string[]; hidden?: boolean }[] = []
  private quittingNow = false
  private exitCode = 0

  constructor(private readonly windows: () => FakeWindow[]) {
    super()
  }

  quit(code = 0): void {
    // The first code other than 0 stays: `quit(3)` and then `quit(5)` end with 3.
    this.exitCode ||= code
    const event = heldEvent()
    this.emit('quitAsked', event)
    if (event.held) return
    // Set before the windows go, or the last of them would raise `allWindowsClosed` in the middle
    // of quitting.
    this.quittingNow = true
    for (const window of this.windows()) window.destroy()
    const work: Promise<unknown>[] = []
    this.emit('quitting', { wait: promise => work.push(promise) })
    // Listeners must call `wait` while `quitting` is being raised, as later promises are not
    // looked at. A rejected one does not stop the end. Even without any work, `exited` is still
    // null when `quit` returns.
    void Promise.allSettled(work).then(() => {
      this.exited ??= this.exitCode
    })
  }

  /** A window has gone. */
  windowClosed(): void {
    if (!this.quittingNow && this.windows().length === 0) this.emit('allWindowsClosed')
  }

  exit(code: number): never {
    this.exited = code
    // Throwing keeps the code after the call from running, as a real exit would.
    throw new Error(`The program ended with code ${code}`)
  }

  startProgram(path: string, args: string[], o: { hidden?: boolean } = {}): void {
    this.started.push({ path, args, ...o })
  }

  setMenu(items: MenuItem[] | null): void {
    this.menu = items
  }

  ownProcesses(): number[] {
    return [process.pid]
  }

  async gpu(): Promise<string> {
    return 'disabled_software'
  }

  async access(): Promise<boolean> {
    return true
  }
}
