/*
 * Keeps totals of what model requests used in one object in memory and mirrors it to usage.json. A
 * record goes into the sums by day, hour and feature, into the account of its chat turn and into a
 * bounded list of recent ones; then a write is scheduled and listeners are told. A turn has to be
 * opened by startTask first, since records and counts for an unknown id change no account.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { dayKey, hourKey } from '../../../../shared/basics/format'
import { lookUp } from '../../../../shared/basics/look-up'
import { oneLine } from '../../../../shared/basics/values'
import {
  accumulateUsage,
  type NewUsageRecord,
  type UsageRecord,
  type UsageStats,
  type UsageTask,
  type UsageTotals,
  usageModelKey,
} from '../../../../shared/chat/usage'
import { Postponed } from '../../../../shared/pacing/postponed'
import { Signal } from '../../signal'
import { JsonFile } from '../writing/json-file'
import { bookShape } from './usage-shape'

const recordsKept = 400
const tasksKept = 300
const hoursKept = 72

/** The book of what every model request used. */
export class UsageStore {
  private readonly file: JsonFile<UsageStats>
  private readonly recorded = new Signal<[UsageRecord]>()
  private book: UsageStats
  private readonly saving = new Postponed(() => this.flush(), 800)

  constructor(dataDir: string) {
    this.file = new JsonFile(join(dataDir, 'usage.json'), bookShape)
    // Content is null for a missing, damaged or unreadable file, and then counting starts from
    // nothing.
    this.book = this.file.content ?? emptyBook()
  }

  /** The live book: for reading only. */
  get(): UsageStats {
    return this.book
  }

  onRecord(listener: (record: UsageRecord) => void): () => void {
    return this.recorded.on(listener)
  }

  record(entry: NewUsageRecord): UsageRecord {
    const record: UsageRecord = {
      ...entry,
      id: randomUUID().slice(0, 12),
      t: entry.t ?? Date.now(),
      input: count(entry.input),
      output: count(entry.output),
    }
    const { book } = this
    // The first record may carry an earlier time than the moment in which the empty book was made.
    if (book.recent.length === 0 && Object.keys(book.days).length === 0) book.since = record.t
    const model = usageModelKey(record)
    book.models[model] = { provider: record.provider, model: record.model }
    const date = dayKey(record.t)
    addTo((book.days[date] ??= {}), model, record)
    addTo(book.hours, hourKey(record.t), record)
    addTo((book.features[date] ??= {}), record.feature ?? record.kind, record)
    this.addToTask(record)
    // Counted back from the record's time, not from now: one in hour 100 removes the buckets
    // before hour 28. The keys are compared as text, so they have to sort in the order of time.
    const oldestHour = hourKey(record.t - hoursKept * 3_600_000)
    for (const hour of Object.keys(book.hours)) if (hour < oldestHour) delete book.hours[hour]
    book.recent = [...book.recent, record].slice(-recordsKept)
    this.save()
    this.recorded.emit(record)
    return record
  }

  /** Opens the account of one chat turn. */
  startTask(task: Pick<UsageTask, 'id' | 'convId' | 'title' | 'model' | 'provider' | 'mode'>): void {
    // Starting a turn again keeps the sums it has.
    if (this.task(task.id)) return
    const now = Date.now()
    const title = oneLine(task.title).slice(0, 80)
    const sums = { steps: 0, input: 0, output: 0, cached: 0, reasoning: 0, tools: {}, helperPages: 0 }
    this.book.tasks = [...this.book.tasks, { ...task, title, start: now, end: now, ...sums }].slice(-tasksKept)
  }

  /** Of chats that are gone only the numbers stay. */
  forgetTitles(isGone: (convId: string) => boolean): void {
    // Tasks without a title are passed over, so a repeated call finds nothing and writes nothing.
    const gone = this.book.tasks.filter(task => task.title && isGone(task.convId))
    for (const task of gone) task.title = ''
    if (gone.length > 0) this.save()
  }

  taskTool(taskId: string, tool: string): void {
    const task = this.task(taskId)
    if (task) task.tools[tool] = (lookUp(task.tools, tool) ?? 0) + 1
  }

  taskHelperPage(taskId: string): void {
    const task = this.task(taskId)
    if (task) task.helperPages++
  }

  clear(): void {
    // Open turns go too: what still comes in for them counts in the totals, but in no account.
    this.book = emptyBook()
    this.flush()
  }

  /** Within 800 ms, however many records follow. */
  save(): void {
    this.saving.soon()
  }

  flush(): void {
    // The write below holds everything up to now, so the one that waits has nothing to add.
    this.saving.cancel()
    this.file.tryWrite(JSON.stringify(this.book))
  }

  private task(id: string | undefined): UsageTask | undefined {
    return this.book.tasks.find(task => task.id === id)
  }

  private addToTask(record: UsageRecord): void {
    const task = this.task(record.taskId)
    if (!task) return
    task.end = record.t
    task.steps++
    task.input += record.input
    task.output += record.output
    task.cached += record.cached ?? 0
    task.reasoning += record.reasoning ?? 0
  }
}

function addTo(buckets: Record<string, UsageTotals>, name: string, record: UsageRecord): void {
  buckets[name] = accumulateUsage(buckets[name], record)
}

function count(tokens: number): number {
  // Turns 2.6 into 3, and a negative number or NaN into 0, so that one bad count can't spoil a
  // sum.
  return Math.max(0, Math.round(tokens) || 0)
}

function emptyBook(): UsageStats {
  return { since: Date.now(), days: {}, hours: {}, models: {}, recent: [], features: {}, tasks: [] }
}
