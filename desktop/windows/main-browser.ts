import { setTimeout as wait } from 'node:timers/promises'
import { type LaunchOptions, launchBrowser, openAppWindow, type RunningBrowser } from '../browser/launch'
import { holdTargets, type Target } from '../browser/targets'
import { appOrigin } from '../wire/addresses'

/** The user has installed the program; the browser need not ask about its pages. */
const ownPermissions = ['clipboard-read', 'clipboard-write', 'microphone']

/** How long the browser of a copy that was killed, or gave up waiting for it, may still hold the profile. */
const profileFreeWithin = 15_000

/** The slowest computer has long had a first answer by then. */
const answersWithin = 60_000
const whySilent =
  'A policy of your school or company may forbid its developer tools, by which Tavrin draws its windows, or a security program keeps the two apart. TAVRIN_BROWSER can name another browser.'

/** The browser that draws the windows. When it has gone, it starts again for the next window. */
export class MainBrowser {
  private prepared: Promise<RunningBrowser> | null = null
  private restarting: Promise<void> | null = null
  private starting = false

  /** `adopt` takes over each target that the browser holds back. */
  constructor(
    public current: RunningBrowser,
    private readonly launch: LaunchOptions,
    private readonly adopt: (target: Target) => Promise<void>,
  ) {}

  /** Resolves when it can open windows. */
  async ready(): Promise<RunningBrowser> {
    if (this.prepared && !this.starting && this.current.tools.root.hasEnded) await (this.restarting ??= this.restart())
    this.prepared ??= this.prepare()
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

  private async prepare(): Promise<RunningBrowser> {
    const patientUntil = Date.now() + profileFreeWithin
    this.starting = true
    try {
      while (!(await this.takeOver(this.current))) {
        if (Date.now() > patientUntil || !(await foundProfileTaken(this.current))) {
          const reason = this.current.lastErrors().slice(-500)
          throw new Error(`The browser did not start: ${this.launch.path}\n${reason}`.trim())
        }
        await wait(200)
        this.current = launchBrowser(this.launch)
      }
      return this.current
    } finally {
      this.starting = false
    }
  }

  /** Answers false when it ended before that. */
  private takeOver({ tools: { root }, kill }: RunningBrowser): Promise<boolean> {
    for (const name of ownPermissions) {
      root.tell('Browser.setPermission', { permission: { name }, setting: 'granted', origin: appOrigin })
    }
    return new Promise((resolve, reject) => {
      const silence = setTimeout(() => {
        kill() // it would keep its profile from the next one
        reject(new Error(`The browser does not answer: ${this.launch.path}\n${whySilent}`))
      }, answersWithin)
      holdTargets(root, this.adopt)
        .then(
          () => resolve(true),
          () => resolve(false),
        )
        .finally(() => clearTimeout(silence))
    })
  }
}

/** A second browser hands over to the one that has the profile, and ends in order, or complains of it. */
async function foundProfileTaken({ exited, lastErrors }: RunningBrowser): Promise<boolean> {
  const end = await Promise.race([exited, wait(2000)]) // one that lives on without its line is none that we can use
  return end === 'clean' || /ProcessSingleton/.test(lastErrors())
}
