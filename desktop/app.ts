import { spawn } from 'node:child_process'
import type { App, AppEvents, AppWindow } from './api'
import type { RunningBrowser } from './browser/launch'
import { Emitter, heldEvent } from './emitter'
import { onSecondStart } from './single-copy'

interface AppServices {
  browser: RunningBrowser
  windows(): AppWindow[]
  /** Closes what would keep the process alive. */
  close(): void
}

export class RunningApp extends Emitter<AppEvents> implements App {
  private quittingNow = false

  constructor(private readonly services: AppServices) {
    super()
    onSecondStart(() => this.emit('secondStart'))
  }

  quit(): void {
    if (this.quittingNow) return
    const event = heldEvent()
    this.emit('quitAsked', event)
    if (!event.held) void this.end()
  }

  exit(code: number): never {
    process.exit(code)
  }

  startProgram(path: string, args: string[], o: { hidden?: boolean } = {}): void {
    spawn(path, args, { detached: true, stdio: 'ignore', windowsHide: o.hidden }).unref()
  }

  setMenu(): void {}

  ownProcesses(): number[] {
    return [process.pid, this.services.browser.process.pid ?? process.pid]
  }

  async gpu(): Promise<string> {
    const { gpu } = await this.services.browser.tools.root.send('SystemInfo.getInfo')
    return String(gpu.featureStatus?.gpu_compositing ?? '')
  }

  async access(): Promise<boolean> {
    return true
  }

  private async end(): Promise<void> {
    this.quittingNow = true
    const closed = this.services.windows().map(window => new Promise<void>(resolve => window.on('closed', resolve)))
    for (const window of this.services.windows()) window.destroy()
    await Promise.all(closed)
    const work: Promise<unknown>[] = []
    this.emit('quitting', { wait: promise => work.push(promise) })
    await Promise.race([Promise.allSettled(work), new Promise(resolve => setTimeout(resolve, 10_000))])
    await this.closeBrowser()
    this.services.close()
    process.exit()
  }

  /** Asked to close, the browser writes what pages have stored. Without an answer it ends with this process. */
  private async closeBrowser(): Promise<void> {
    const { tools, process: browser } = this.services.browser
    if (browser.exitCode !== null || browser.signalCode !== null) return
    const ended = new Promise(resolve => browser.once('exit', resolve))
    tools.root.tell('Browser.close')
    await Promise.race([ended, new Promise(resolve => setTimeout(resolve, 2000))])
  }
}
