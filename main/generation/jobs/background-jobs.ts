import { shape } from '../../../shared/basics/shape'
import { isRecord, messageOf } from '../../../shared/basics/values'
import { type BackgroundGenEvent, type GenJob, type GenTarget, genJobKey } from '../../../shared/chat/generation'
import type { RequestUsage } from '../../../shared/chat/usage'
import { Postponed } from '../../../shared/pacing/postponed'
import { JsonFile, log } from '../../shell'
import { type GenTicket, ticketShape } from './ticket'

/** One slot of a generation, as jobs.json holds it. */
interface StoredJob {
  key: string
  target: GenTarget
  job: GenJob
  /** Once the service has taken the job. */
  ticket?: GenTicket
  usage?: RequestUsage
  ended?: number
}

interface Entry extends StoredJob {
  stop: AbortController
  /** A page has put the result into its conversation. */
  taken?: boolean
  /** The job's answer waits for it and tells of it. The job is only written down in case the program ends first. */
  inTurn?: boolean
  /** Its answer is gone. */
  isUnwanted?: boolean
}

/** What the code that follows a job holds. Once the job has ended, or was dropped or replaced, it changes nothing. */
export interface BackgroundSlot {
  /** Aborted when nobody wants the result any more. Whoever follows the job then ends it. */
  signal: AbortSignal
  update(change: Partial<GenJob>): void
  handed(ticket: GenTicket): void
  /** The job's answer has stopped: from now on pages hear of the job from here. */
  leaveTurn(): void
  end(job: GenJob, usage?: RequestUsage): void
}

interface Outlets {
  announce(event: BackgroundGenEvent): void
  /** A result belongs to this conversation, and goes with it. */
  keep(convId: string, src: string): void
  /** Deletes a result that will never be shown. */
  discard(src: string): void
}

const { text, number, record, or } = shape
const jobShape = record<StoredJob>(
  {
    key: text,
    target: record({ convId: text, msgId: text, variantId: text, genId: text, index: number }),
    job: or(record({}, { src: text }), {}),
  },
  { ticket: ticketShape, usage: record(), ended: number },
)

/** A page that is loaded just then still learns of a job that another one has taken. */
const takenForMs = 5 * 60_000

/** Jobs that go on whatever becomes of their answer, the window or the program, until a page has taken their results. */
export class BackgroundGenJobs {
  private readonly entries = new Map<string, Entry>()
  /** Jobs in the file that only another version can follow. They are paid for too. */
  private strange: Record<string, unknown>[] = []
  private readonly saving = new Postponed(() => this.flush(), 200)
  private readonly file: JsonFile<Record<string, unknown>[]>

  constructor(
    path: string,
    private readonly outlets: Outlets,
  ) {
    this.file = new JsonFile(path, shape.list(record()))
  }

  /** Reads what an earlier run has left, and has all followed that had not ended. */
  start(follow: (ticket: GenTicket, slot: BackgroundSlot) => Promise<void>): void {
    const kept: StoredJob[] = []
    for (const stored of this.file.content ?? []) {
      const job = jobShape(stored)
      if (job?.ended || job?.ticket) kept.push(job)
      else if (stored.ticket) this.strange.push(stored)
    }
    for (const { key, target, job, ticket, usage, ended } of kept) {
      const entry: Entry = { key, target, job, ticket, usage, ended, stop: new AbortController() }
      this.entries.set(key, entry)
      if (ended || !ticket) continue
      job.status = 'running'
      const slot = this.slotOf(entry)
      follow(ticket, slot).catch(error => slot.end({ status: 'error', error: messageOf(error), endedAt: Date.now() }))
    }
    const ended = kept.filter(stored => stored.ended).length
    if (kept.length > 0) log('bg jobs:', kept.length - ended, 'followed again,', ended, 'ended, waiting for the window')
  }

  /** A running job, in place of an earlier one of the same slot. */
  add(target: GenTarget, job: Partial<GenJob>, { stop = new AbortController(), inTurn = false } = {}): BackgroundSlot {
    const key = genJobKey(target.genId, target.index)
    const former = this.entries.get(key)
    if (former) this.drop(former)
    const entry: Entry = { key, target, job: { status: 'running', ...job }, stop, inTurn }
    this.entries.set(key, entry)
    this.announce(entry)
    return this.slotOf(entry)
  }

  list(): BackgroundGenEvent[] {
    return [...this.entries.values()].filter(entry => !entry.inTurn).map(eventOf)
  }

  /** Jobs that quitting would lose: their service has not taken them yet. */
  pending(): number {
    return [...this.entries.values()].filter(({ ended, ticket, inTurn }) => !ended && !ticket && !inTurn).length
  }

  /** Only ends the waiting: the service is not told. False when no such job runs. */
  stop(key: string): boolean {
    const entry = this.entries.get(key)
    if (!entry || entry.ended) return false
    entry.stop.abort()
    return true
  }

  /** What waits for these answers, and no service has taken yet, ends with them. All else is paid for. */
  abandon(convId: string, answers: readonly string[]): void {
    for (const entry of this.entries.values()) {
      const { target, inTurn } = entry
      if (inTurn || target.convId !== convId || !answers.includes(target.variantId)) continue
      entry.isUnwanted = true
      stopWaiting(entry)
    }
  }

  /** `dropped`: the page had no place for the result. */
  ack(key: string, dropped = false): void {
    const entry = this.entries.get(key)
    if (!entry?.ended || entry.taken) return
    if (dropped) {
      this.drop(entry)
      return
    }
    entry.taken = true
    this.save()
    setTimeout(() => this.isCurrent(entry) && this.entries.delete(key), takenForMs).unref()
  }

  dropConv(convId: string): void {
    const strange = this.strange.filter(({ target }) => !isRecord(target) || target.convId !== convId)
    const own = [...this.entries.values()].filter(({ target }) => target.convId === convId)
    if (own.length === 0 && strange.length === this.strange.length) return
    this.strange = strange
    for (const entry of own) this.drop(entry)
    this.save()
  }

  flush(): void {
    this.saving.cancel()
    const stored = [...this.entries.values()]
      .filter(({ taken, ended, ticket }) => !taken && (ended || ticket))
      .map(({ stop, taken, inTurn, ...rest }): StoredJob => rest)
    this.file.tryWrite(JSON.stringify([...stored, ...this.strange]))
  }

  private slotOf(entry: Entry): BackgroundSlot {
    const isRunning = () => this.isCurrent(entry) && !entry.ended
    const update = (change: Partial<GenJob>) => {
      if (!isRunning()) return
      entry.job = { ...entry.job, ...change }
      this.announce(entry)
      stopWaiting(entry) // its service may have turned it away just now
    }
    return {
      signal: entry.stop.signal,
      update,
      handed: ticket => {
        if (!isRunning()) return
        entry.ticket = ticket
        if (ticket.id) update({ taskId: ticket.id })
        this.flush() // at once: it is paid for
      },
      leaveTurn: () => {
        entry.inTurn = false
        update({})
      },
      end: (job, usage) => {
        if (isRunning()) this.end(entry, job, usage)
        else if (job.src && !entry.inTurn) this.outlets.discard(job.src)
      },
    }
  }

  private end(entry: Entry, last: GenJob, usage: RequestUsage | undefined): void {
    const { label, stage, ...rest } = entry.job
    Object.assign(entry, { job: { ...rest, ...last }, usage, ended: Date.now() })
    if (entry.inTurn) {
      this.entries.delete(entry.key)
      this.save() // a moment later: until the answer is written, a crash would lose the result
    } else {
      if (last.src) this.outlets.keep(entry.target.convId, last.src)
      this.flush() // at once: the next run would fetch it, and book it, again
    }
    this.announce(entry)
  }

  private drop(entry: Entry): void {
    this.entries.delete(entry.key)
    entry.stop.abort()
    if (entry.job.src && !entry.taken) this.outlets.discard(entry.job.src)
    this.save()
  }

  private isCurrent(entry: Entry): boolean {
    return this.entries.get(entry.key) === entry
  }

  private announce(entry: Entry): void {
    if (!entry.inTurn) this.outlets.announce(eventOf(entry))
  }

  private save(): void {
    this.saving.soon()
  }
}

function stopWaiting({ isUnwanted, ticket, job, stop }: Entry): void {
  if (isUnwanted && !ticket && job.stage === 'queued') stop.abort()
}

function eventOf({ key, target, job, ended, taken, usage }: Entry): BackgroundGenEvent {
  return { key, target, job, ...(ended && { ended: true }), ...(taken && { taken }), ...(usage && { usage }) }
}
