import type { Protocol } from 'devtools-protocol'
import type { ProfileOptions } from '../api'
import type { Session } from '../browser/devtools'
import { ownHosts } from '../wire/addresses'

/** Where a profile lives in the browser. Undefined is the browser's own place, the only one that outlives it. */
export type Context = string | undefined

/** Only our own hosts get past a proxy that isn't there. A page's policy stops requests, but not connections made ahead. */
const offline = { proxyServer: 'http://127.0.0.1:1', proxyBypassList: ['<-loopback>', ...ownHosts].join(';') }

/** The profiles of one run of the hidden browser: pages that share cookies, storage and cache. */
export class Profiles {
  private readonly contexts = new Map<string, Promise<Context>>()

  constructor(
    private readonly browser: Session,
    private readonly proxy: string,
  ) {}

  use(profile: ProfileOptions): Promise<Context> {
    const context = this.contexts.get(profile.name) ?? this.create(profile)
    this.contexts.set(profile.name, context)
    return context
  }

  /** Everything goes with the place. Pages that are still open there close. */
  async drop(name: string): Promise<void> {
    const browserContextId = await this.contexts.get(name)
    this.contexts.delete(name)
    if (browserContextId) await this.browser.send('Target.disposeBrowserContext', { browserContextId })
  }

  private async create({ keep, proxy, allow = [] }: ProfileOptions): Promise<Context> {
    const route = { app: { proxyServer: this.proxy }, system: {}, offline }[proxy]
    const browserContextId = keep
      ? undefined
      : (await this.browser.send('Target.createBrowserContext', route)).browserContextId
    const permissions = allow.map(camelCase) as Protocol.Browser.PermissionType[]
    await Promise.all([
      this.browser.send('Browser.grantPermissions', { permissions, browserContextId }), // and refuse all others
      this.browser.send('Browser.setDownloadBehavior', { behavior: 'deny', eventsEnabled: true, browserContextId }),
    ])
    return browserContextId
  }
}

const camelCase = (name: string) => name.replace(/-(\w)/g, (_, letter) => letter.toUpperCase())
