import type { RunningSummary } from './conversation'

/** All running summaries that a conversation has, newest first. */
export function summariesOf(newest: RunningSummary | undefined): RunningSummary[] {
  return newest ? [newest, ...summariesOf(newest.before)] : []
}

/** The newest with those before it, as far as they end with one of these messages. */
export function keepSummaries(
  newest: RunningSummary | undefined,
  isKept: (upTo: string) => boolean,
): RunningSummary | undefined {
  if (!newest) return undefined
  const before = keepSummaries(newest.before, isKept)
  if (!isKept(newest.upTo)) return before
  return before === newest.before ? newest : { ...newest, before }
}
