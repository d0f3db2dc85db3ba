import { type LaunchOptions, launchBrowser, openAppWindow, type RunningBrowser } from '../browser/launch'
import { holdTargets, type Target } from '../browser/targets'
import { appOrigin } from '../wire/addresses'

/** The user has installed the program; the browser need not ask about its pages. */
const ownPermissions = ['clipboard-read', 'clipboard-write', 'microphone']

/** The browser that draws the windows. When it has gone, it starts again for the next window. */
export class MainBrowser {
  private prepared: Promise<RunningBrowser> | null = null
  private restarting: Promise<void> | null = null

  /** `adopt` takes over each target that the browser holds back. */
  constructor(
    public current: RunningBrowser,
    private readonly launch: LaunchOptions,
    private readonly adopt: (target: Target) => Promise<void>,
  ) {}

  /** Resolves when it can open windows. */
  async ready(): Promise<RunningBrowser> {
    if (this.prepared && this.current.tools.root.hasEnded) await (this.restarting ??= this.restart())
    this.prepared ??= this.prepare(this.current)
    return this.prepared
  }

  async openWindow(address: string): Promise<void> {
    if (!this.launch.headless) return openAppWindow(this.launch, address)
    await this.current.tools.root.send('Target.createTarget', { url: address, newWindow: true })
  }

  private async restart(): Promise<void> {
    await this.current.exited // until then its profile is locked
    this.restarting = null
    this.current = launchBrowser(this.launch)
    this.prepared = null
  }

  private async prepare(browser: RunningBrowser): Promise<RunningBrowser> {
    const { root } = browser.tools
    for (const name of ownPermissions) {
      root.tell('Browser.setPermission', { permission: { name }, setting: 'granted', origin: appOrigin })
    }
    await holdTargets(root, this.adopt).catch(() => {
      throw new Error(`The browser did not start: ${this.launch.path}\n${browser.lastErrors().slice(-500)}`.trim())
    })
    return browser
  }
}
