/*
 * Runs the follow-ups of an ended turn: title and then summary, unread text, the report of a
 * scheduled run, and the next queued run. Unread text is sent on after a finished turn but goes to
 * the composer after a failed or stopped one, and either way it keeps the queued run from being
 * started here.
 */
import type { ReplyTarget } from '../../../shared/chat'
import { generateTitle } from '../conversations/generate-title'
import { fillComposer } from '../panels'
import { getStoreState } from '../renderer-store'
import { compactConversation } from '../summaries/compact-conversation'
import type { EndedTurn } from './end-turn'
import { sendMessage } from './send-message'
import { reportRun, runQueuedCron, scheduledRuns } from './unasked-turns'

/** Does what has waited for the end of a turn. */
export function afterTurn({ event, target, unread }: EndedTurn): void {
  const { convId } = target
  if (event.type === 'done') {
    void generateTitle(convId).then(() => compactConversation(convId))
    if (unread && getStoreState().cache[convId]) void sendMessage(unread, [], convId)
  } else if (unread) fillComposer({ convId, text: unread, atts: [], replace: false })
  reportScheduledRun(event, target)
  // A breath in between, for the user who wants to say something first.
  if (!unread) setTimeout(() => void runQueuedCron(convId), 400)
}

const runStatus = { done: 'done', aborted: 'stopped', error: 'failed' } as const

function reportScheduledRun({ type }: EndedTurn['event'], { convId, variantId }: ReplyTarget): void {
  // The entry may belong to another answer of this conversation; it then stays until that one
  // ends.
  const run = scheduledRuns.get(convId)
  if (run?.variantId !== variantId) return
  scheduledRuns.delete(convId)
  reportRun({ taskId: run.taskId, at: run.at, convId, status: runStatus[type] })
}
