import { useEffect, useSyncExternalStore } from 'react'
import { dayKey } from '../../shared/basics/format'
import {
  accumulateUsage,
  emptyUsageTotals,
  type UsageRecord,
  type UsageStats,
  type UsageTotals,
  usageModelKey,
} from '../../shared/chat/usage'
import { ipcClient } from './ipc'

/**
 * The page's copy of the usage book. It is fetched once; after that every record is added here just as the main process
 * has added it there.
 */
let book: UsageStats | null = null
let load: Promise<void> | undefined
let reload: ReturnType<typeof setTimeout> | undefined
let subscribed = false
let newest: UsageRecord | null = null
const listeners = new Set<() => void>()

/** The usage book, null until it is there. */
export function useUsageStats(): UsageStats | null {
  useEffect(() => {
    subscribeUsage()
    loadUsage().catch(() => {}) // the next one who asks tries again
  }, [])
  return useSyncExternalStore(listen, () => book)
}

/** The record that came in last, for lists that show what is new. */
export function lastUsageRecord(): UsageRecord | null {
  return newest
}

/** Loads the book once for everybody; a failed load is tried again by the next caller. */
function loadUsage(): Promise<void> {
  load ??= ipcClient.getUsage().then(
    stats => setBook(stats),
    error => {
      load = undefined
      throw error
    },
  )
  return load
}

/** Loads the book again for what a record alone does not tell: a new task, a page read by the helper model. */
function refreshUsageSoon(): void {
  if (reload !== undefined) return
  reload = setTimeout(() => {
    reload = undefined
    load = undefined
    loadUsage().catch(() => {}) // the old copy stays
  }, 1200)
}

export async function clearUsageStats(): Promise<void> {
  await ipcClient.clearUsage()
  setBook(null)
  load = undefined
  await loadUsage()
}

export interface UsageRangeTotals {
  all: UsageTotals
  perDay: Record<string, UsageTotals>
  perModel: Record<string, UsageTotals>
}

export function sumUsage({ days }: Pick<UsageStats, 'days'>, dayKeys: string[]): UsageRangeTotals {
  const sum: UsageRangeTotals = { all: emptyUsageTotals(), perDay: {}, perModel: {} }
  for (const day of dayKeys) {
    for (const [model, totals] of Object.entries(days[day] ?? {})) {
      sum.all = accumulateUsage(sum.all, totals)
      sum.perDay[day] = accumulateUsage(sum.perDay[day], totals)
      sum.perModel[model] = accumulateUsage(sum.perModel[model], totals)
    }
  }
  return sum
}

export function totalTokens(totals?: Pick<UsageTotals, 'input' | 'output'> | null): number {
  return totals ? totals.input + totals.output : 0
}

function subscribeUsage(): void {
  if (subscribed) return
  subscribed = true
  ipcClient.onUsage(record => {
    if (!book) return // the load that is on its way brings it
    newest = record
    const isNewTask = record.taskId !== undefined && !book.tasks.some(({ id }) => id === record.taskId)
    if (isNewTask || record.kind === 'digest') refreshUsageSoon()
    setBook(withRecord(book, record))
  })
}

/** A new book; what the record does not touch is shared with the old one. */
export function withRecord(stats: UsageStats, record: UsageRecord): UsageStats {
  const day = dayKey(record.t)
  const hour = `${day} ${String(new Date(record.t).getHours()).padStart(2, '0')}`
  const model = usageModelKey(record)
  const add = (buckets: Record<string, UsageTotals> = {}, name: string) => ({
    ...buckets,
    [name]: accumulateUsage(buckets[name], record),
  })
  return {
    ...stats,
    days: { ...stats.days, [day]: add(stats.days[day], model) },
    features: { ...stats.features, [day]: add(stats.features[day], record.feature ?? record.kind) },
    hours: add(stats.hours, hour),
    models: { ...stats.models, [model]: { provider: record.provider, model: record.model } },
    recent: [...stats.recent.slice(-399), record],
    tasks: stats.tasks.map(task =>
      task.id === record.taskId
        ? {
            ...task,
            end: record.t,
            steps: task.steps + 1,
            input: task.input + record.input,
            output: task.output + record.output,
            cached: task.cached + (record.cached ?? 0),
            reasoning: task.reasoning + (record.reasoning ?? 0),
          }
        : task,
    ),
  }
}

function setBook(stats: UsageStats | null): void {
  book = stats
  for (const listener of listeners) listener()
}

function listen(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
