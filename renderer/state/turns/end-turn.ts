/*
 * Closes a turn on its last event. endTurn has release drop the request's bookkeeping and hand
 * over what the turn never read, and only then starts the follow-ups: title and summary, unread
 * text, the scheduled run's report and the next queued run. Unread text is sent on after a
 * finished turn, but goes to the composer after a failed or stopped one.
 */
import type { ChatEvent, ReplyTarget } from '../../../shared/chat'
import { generateTitle } from '../conversations/generate-title'
import { fillComposer } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'
import { compactConversation } from '../summaries/compact-conversation'
import { without } from '../without'
import { effortRequests, liveRequests, requestModels } from './live-requests'
import { notifyTurnEnd } from './notify-turn'
import { sendMessage } from './send-message'
import { reportRun, runQueuedCron, scheduledRuns } from './unasked-turns'

type EndEvent = Extract<ChatEvent, { type: 'done' | 'error' | 'aborted' }>

/**
 * Generic, so that the caller's own event type is narrowed and keeps its other fields.
 */
export function isTerminalEvent<Event extends { type: string }>(
  event: Event,
): event is Event & { type: 'done' | 'error' | 'aborted' } {
  return event.type === 'done' || event.type === 'error' || event.type === 'aborted'
}

/** Sets the conversation free, then does what has waited for that. */
export function endTurn(event: EndEvent, target: ReplyTarget): void {
  const { convId } = target
  if (event.type !== 'aborted') notifyTurnEnd(target, event)
  const unread = release(event.requestId, convId)
  if (event.type === 'done') {
    void generateTitle(convId).then(() => compactConversation(convId))
    if (unread && getStoreState().cache[convId]) void sendMessage(unread, [], convId)
  } else if (unread) fillComposer({ convId, text: unread, atts: [], replace: false })
  reportScheduledRun(event, target)
  // A breath in between, for the user who wants to say something first.
  if (!unread) setTimeout(() => void runQueuedCron(convId), 400)
}

/** Gives what the user said into the turn that it no longer read. */
function release(requestId: string, convId: string): string {
  for (const requests of [liveRequests, requestModels, effortRequests]) requests.delete(requestId)
  // Read before the update below empties the queue. Several queued texts become one, with a blank
  // line between them.
  const unread = (getStoreState().steerQueue[convId] ?? []).map(({ text }) => text).join('\n\n')
  // The streaming entry is removed only while it names this request, so the entry of another turn
  // survives; the queue is emptied in either case.
  setStoreState(({ streaming, steerQueue }) => ({
    ...(streaming[convId] === requestId && { streaming: without(streaming, convId) }),
    steerQueue: without(steerQueue, convId),
  }))
  return unread
}

const runStatus = { done: 'done', aborted: 'stopped', error: 'failed' } as const

function reportScheduledRun({ type }: EndEvent, { convId, variantId }: ReplyTarget): void {
  const run = scheduledRuns.get(convId)
  // Also true when no run is registered, since the variant is then undefined.
  if (run?.variantId !== variantId) return
  scheduledRuns.delete(convId)
  reportRun({ taskId: run.taskId, at: run.at, convId, status: runStatus[type] })
}
