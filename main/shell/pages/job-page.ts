import { randomBytes } from 'node:crypto'
import type { HiddenOptions, HiddenPage, Page } from '../../../desktop'
import type { HelperTable, Message } from '../../../shared/helper-pages/table'
import { Slots } from '../../../shared/pacing/slots'
import { log } from '../log'
import type { Program } from '../program'
import { helperPageOptions, tellHelperPage } from './helper-pages'

export interface JobPageOptions<Job> {
  /** With the rows of `jobRows`. */
  table: HelperTable & { hears: { onJob: Message<[Job & { id: string }]> } }
  /** How failures speak of it, such as "the slides window". */
  name: string
  look: Pick<HiddenOptions, 'size' | 'scale' | 'transparent'>
  /** It is closed after this long without work. */
  idleMs: number
  /** What jobs fail with when the page has died. Default: "<name> stopped (<reason>)". */
  goneMessage?(reason: string): string | undefined
}

/** The page, as one operation has it to itself. */
export interface OpenJobPage<Job, Result> {
  readonly page: HiddenPage
  /** Without `timeoutMs` the job may take as long as it likes. */
  start(job: Job, timeoutMs?: number): StartedJob<Result>
}

export interface StartedJob<Result> {
  id: string
  result: Promise<Result>
  /** Fails the job, unless it has ended. Its page is closed, so that a late job never works beside the next one. */
  giveUp(error: Error): void
}

type Host = Pick<Program, 'appDir' | 'onMainWindowClosed'> & { platform: Pick<Program['platform'], 'hidden'> }

const readyWithin = 30_000

/**
 * A hidden page that does jobs for the main process. It opens on first use, serves one operation at a time, and closes
 * when it has been idle for a while, hangs or dies. The next operation then gets a new one.
 */
export class JobPage<Job extends { type: string }, Result> {
  private life: PageLife<Job, Result> | null = null
  private readonly queue = new Slots(1)
  private idle: NodeJS.Timeout | undefined

  /** To be given to `answerHelperPage`, with those of the table's other rows. */
  readonly handlers = {
    ready: (from: Page) => this.lifeOf(from)?.markReady(),
    done: (from: Page, id: string, result: Result) => this.lifeOf(from)?.take(id)?.resolve(result),
    fail: (from: Page, id: string, message: string) => this.lifeOf(from)?.take(id)?.reject(new Error(message)),
  }

  constructor(
    private readonly host: Host,
    private readonly options: JobPageOptions<Job>,
  ) {
    host.onMainWindowClosed(() => this.close())
  }

  /** Whoever comes now has to wait. */
  get isBusy(): boolean {
    return this.queue.isFull
  }

  /** Runs when all earlier operations have ended, however they did. One that is stopped before that ends at once. */
  use<T>(operation: (open: OpenJobPage<Job, Result>) => Promise<T>, signal?: AbortSignal): Promise<T> {
    return this.queue.use(async () => {
      signal?.throwIfAborted()
      clearTimeout(this.idle)
      try {
        if (!this.life || this.life.ended) this.life = new PageLife(this.host, this.options)
        return await operation(await this.life.opened)
      } finally {
        this.idle = setTimeout(() => this.close(), this.options.idleMs).unref()
      }
    }, signal)
  }

  /** Whether a message comes from the page that is open now. */
  isCurrent(page: Page): boolean {
    return this.lifeOf(page) !== null
  }

  close(): void {
    clearTimeout(this.idle)
    this.life?.close(new Error('closed'))
  }

  private lifeOf(page: Page): PageLife<Job, Result> | null {
    return this.life?.page === page && !this.life.ended ? this.life : null
  }
}

interface Waiting<T> {
  resolve(value: T): void
  reject(error: Error): void
}

/** One page from its opening to its end, with all that waits for it. */
class PageLife<Job extends { type: string }, Result> {
  readonly opened: Promise<OpenJobPage<Job, Result>>
  page: HiddenPage | null = null
  ended = false
  private starting: Waiting<OpenJobPage<Job, Result>> | undefined
  private readonly jobs = new Map<string, Waiting<Result>>()

  constructor(
    host: Host,
    private readonly options: JobPageOptions<Job>,
  ) {
    const giveUp = () => this.close(new Error(`${options.name} did not start`))
    const timer = setTimeout(giveUp, readyWithin)
    this.opened = new Promise<OpenJobPage<Job, Result>>((resolve, reject) => {
      this.starting = { resolve, reject }
    }).finally(() => clearTimeout(timer))
    this.open(host).catch(error => {
      if (!this.ended) log(`${options.table.kind} load failed`, error)
      giveUp()
    })
  }

  markReady(): void {
    const { page } = this
    if (page) this.starting?.resolve({ page, start: (job, timeoutMs) => this.start(page, job, timeoutMs) })
  }

  take(id: string): Waiting<Result> | undefined {
    const job = this.jobs.get(id)
    this.jobs.delete(id)
    return job
  }

  close(error: Error): void {
    this.ended = true
    this.starting?.reject(error)
    for (const id of [...this.jobs.keys()]) this.take(id)?.reject(error)
    if (!this.page?.destroyed) this.page?.destroy()
  }

  private async open({ platform, appDir }: Host): Promise<void> {
    const { table, name, look, goneMessage } = this.options
    const { address, ...helper } = helperPageOptions(appDir, table)
    const profile = { name: table.kind, proxy: 'offline' } as const
    // Loaded only once it is known here: it may say that it is ready before its load has ended.
    const page = await platform.hidden.open({ ...helper, ...look, profile, popups: 'refuse', stayOn: true })
    this.page = page
    if (this.ended) return page.destroy()
    page.on('gone', ({ reason }) => {
      log(`${table.kind}: window gone`, reason)
      this.close(new Error(goneMessage?.(reason) ?? `${name} stopped (${reason})`))
    })
    page.on('console', ({ level, text }) => {
      if (level !== 'info') log(`${table.kind} console:`, text.slice(0, 400))
    })
    await page.load(address)
  }

  private start(page: HiddenPage, job: Job, timeoutMs?: number): StartedJob<Result> {
    const { table, name } = this.options
    const id = randomBytes(6).toString('hex')
    const giveUp = (error: Error) => {
      if (this.jobs.has(id)) this.close(error)
    }
    const timer = timeoutMs && setTimeout(() => giveUp(new Error(`${name} took too long (${job.type})`)), timeoutMs)
    const result = new Promise<Result>((resolve, reject) => this.jobs.set(id, { resolve, reject }))
    if (!tellHelperPage(page, table.hears.onJob, { ...job, id })) giveUp(new Error(`${name} closed`))
    return { id, result: result.finally(() => clearTimeout(timer)), giveUp }
  }
}
