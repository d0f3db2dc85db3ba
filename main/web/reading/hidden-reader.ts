import { totalmem } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import type { HiddenPage, HiddenPages, PageSource } from '../../../desktop'
import { Slots } from '../../../shared/pacing/slots'
import { within } from '../../../shared/pacing/within'
import { log } from '../../shell'

export interface LoadOptions {
  /** How long the page may take to load. Then it is read as it stands. */
  timeoutMs?: number
  /** How long its scripts may go on building it after that. */
  settleMs?: number
  signal?: AbortSignal | undefined
  /** Hears where all that was read came from. */
  tellSources?(sources: PageSource[]): void
}

/** Foreign pages share cookies and a cache of their own, which end with the program. */
const profile = { name: 'zivel-fetch', proxy: 'app' } as const
const size = { width: 1280, height: 900 }
const pauseMs = 400
const enoughText = 200

/** Loads web pages the way a browser does, scripts and all, where nobody sees them. */
export class HiddenReader {
  private readonly slots: Slots

  constructor(
    private readonly hidden: HiddenPages,
    most = totalmem() < 8 * 1024 ** 3 ? 2 : 3,
  ) {
    this.slots = new Slots(most)
  }

  /**
   * Runs a script in the page until it finds something, and answers its last value. A page that fails, or that is none
   * of the web's, gives null.
   */
  async loadInHiddenWindow(
    address: string,
    script: string,
    { timeoutMs = 20_000, settleMs = 6000, signal, tellSources }: LoadOptions = {},
  ): Promise<unknown> {
    return this.slots.use(async () => {
      const page = await this.open()
      if (!page) return null
      const stop = () => page.destroy()
      signal?.addEventListener('abort', stop)
      try {
        if (signal?.aborted || !(await canBeRead(page, address, timeoutMs))) return null
        const found = await readUntil(page, script, Date.now() + settleMs)
        tellSources?.(page.sources)
        return found
      } finally {
        signal?.removeEventListener('abort', stop)
        if (!page.destroyed) page.destroy()
      }
    }, signal)
  }

  /** Without a browser, addresses can still be downloaded. */
  private async open(): Promise<HiddenPage | null> {
    try {
      return await this.hidden.open({ kind: 'reader', profile, size, images: false, popups: 'refuse' })
    } catch (error) {
      log('web: no hidden page:', error)
      return null
    }
  }
}

/** Waits for the end of the load. After a failure or a download there is nothing; a slow page has something already. */
function canBeRead(page: HiddenPage, address: string, timeoutMs: number): Promise<boolean> {
  const loaded = page.load(address).then(
    () => true,
    () => false,
  )
  return within(timeoutMs, loaded, () => true)
}

async function readUntil(page: HiddenPage, script: string, end: number): Promise<unknown> {
  let value: unknown = null
  while (!page.destroyed) {
    const left = Math.max(1000, end - Date.now())
    const found = await page.run(script, { isolated: true, gesture: true, timeoutMs: left }).catch(() => null)
    value = isOfTheWeb(page) ? found : null
    if (isUseful(value) || Date.now() >= end) break
    await wait(pauseMs)
  }
  return value
}

/** Pages of the program itself have addresses of other kinds. No web page can pass them off as its own. */
function isOfTheWeb({ address }: HiddenPage): boolean {
  return /^https?:/.test(address)
}

/** A list with entries, or a text that is long enough to be more than a page's frame. */
function isUseful(value: unknown): boolean {
  if (Array.isArray(value)) return value.length > 0
  if (typeof value !== 'object' || value === null) return Boolean(value)
  return 'text' in value && String(value.text).length > enoughText
}
