/** By service: when the last of those who wait for it asks again. */
const returns = new Map<string, number>()

/** Nobody sits in front of a request for longer than that. */
export const longestPause = 60_000

/**
 * Milliseconds until a refused request is repeated. Agents that work side by side are refused together, and would be
 * again if they came back together: each leaves a gap to the one before.
 */
export function retryPause(service: string, pause: number, gap: number, now = Date.now()): number {
  const afterOthers = (returns.get(service) ?? 0) + gap
  const at = Math.min(Math.max(now + pause, afterOthers), now + longestPause)
  returns.set(service, at)
  return at - now
}
