/** The learning that waits, for each conversation. A reload forgets it; `catchUpLearning` makes up for that. */
import { createEmitter } from '../buses'
import { getStoreState } from '../renderer-store'

/** Learning opens conversations, and opening one moves these timers: it listens here, so that they don't need each other. */
export const learningDueBus = createEmitter<{ convId: string; explicit: boolean }>()

const learnTimers = new Map<string, { explicit: boolean; timer: ReturnType<typeof setTimeout> }>()

/** The user asked there to remember or forget something. That holds until it is done, however the chat goes on. */
export const explicitLearnIds = new Set<string>()

const afterLeavingMs = 8000
/** A conversation is learned from when nobody has spoken there for so long. */
export const quietMs = () => getStoreState().info?.learnIdleMs ?? 120_000

export function scheduleLearning(convId: string, delay: number, asked = false): void {
  const explicit = asked || learnTimers.get(convId)?.explicit === true
  cancelLearning(convId)
  if (explicit) explicitLearnIds.add(convId)
  const timer = setTimeout(() => {
    learnTimers.delete(convId)
    learningDueBus.emit({ convId, explicit })
  }, delay)
  learnTimers.set(convId, { explicit, timer })
}

export function isLearningPending(convId: string): boolean {
  return learnTimers.has(convId)
}

/** Learning waits no longer: the conversation goes on. */
export function cancelLearning(convId: string): void {
  clearTimeout(learnTimers.get(convId)?.timer)
  learnTimers.delete(convId)
}

/** Forgets the learning that waits, also what the user asked for. */
export function forgetLearning(convId: string): void {
  cancelLearning(convId)
  explicitLearnIds.delete(convId)
}

/** The user has left the conversation: there is no need to wait for it to fall quiet. */
export function rearmLearning(convId: string): void {
  if (isLearningPending(convId) && !getStoreState().streaming[convId]) scheduleLearning(convId, afterLeavingMs)
}
