/** What becomes of an answer's unfinished parts when its turn ends before them. */

import { fieldsOf, jsonIn } from '../../../../shared/basics/values'
import type { OpenQuestion } from '../../../../shared/channels/chat'
import type { Conversation, MessagePart, MessageVariant, ToolPart } from '../../../../shared/chat/conversation'
import { type GenPart, genJobKey, stoppedGenJob } from '../../../../shared/chat/generation'
import { translate } from '../../../../shared/texts/translate'
import type { ToolMeta } from '../../../../shared/tools/tool'
import { withAnswers, withParts } from '../../conversations/message-parts'
import { backgroundJobs } from '../../media/background-jobs'
import { mapChanged, without } from '../../records'

/** Thinking ends where something else begins. */
export function closeReasoning(parts: MessagePart[], now: number): MessagePart[] {
  const last = parts.at(-1)
  if (last?.type !== 'reasoning' || last.endedAt) return parts
  return [...parts.slice(0, -1), { ...last, endedAt: now }]
}

/** What has come to an end: a turn, which agents in the background outlive, or all work, as with the program. */
type Ended = 'turn' | 'all'

/** Questions count as declined, running calls as stopped, and so does all that their sub-agents were doing. */
export function settleToolsOnStop(parts: MessagePart[], now: number, ended: Ended = 'turn'): MessagePart[] {
  return mapChanged(parts, part => {
    if (part.type === 'gen') return stopRunningGenJobs(part, now)
    return part.type === 'tool' ? stopTool(part, now, ended) : part
  })
}

export function stopStreamingVariant(variant: MessageVariant, now: number, ended: Ended = 'all'): MessageVariant {
  if (variant.status !== 'streaming') return variant
  return {
    ...without(variant, 'progress'),
    parts: settleToolsOnStop(closeReasoning(variant.parts, now), now, ended),
    status: 'stopped',
    finishedAt: now,
  }
}

/** Jobs that the main process goes on with stay as they are, also those that the answer was waiting for. */
function stopRunningGenJobs(part: GenPart, now: number): GenPart {
  const goesOn = (index: number) => backgroundJobs.has(genJobKey(part.id, index))
  const jobs = mapChanged(part.jobs, (job, index) =>
    job.status === 'running' && !goesOn(index) ? { ...job, ...stoppedGenJob(now) } : job,
  )
  if (!part.bg && jobs.some((_, index) => goesOn(index))) return { ...part, jobs, bg: true }
  return jobs === part.jobs ? part : { ...part, jobs }
}

/** Nobody has answered the question of a call: the user hasn't refused what it asks. */
function unanswered(part: ToolPart): Pick<ToolPart, 'status' | 'meta'> {
  if (part.approval?.midway) return { status: 'error', meta: stopCard(part) }
  return { status: 'denied', meta: { kind: 'held' } }
}

function stopTool(part: ToolPart, now: number, ended: Ended): ToolPart {
  if (part.status === 'done' && ended === 'turn') return part
  const sub = part.sub && stopStreamingVariant(part.sub, now, ended)
  const stopped = sub === part.sub ? part : { ...part, sub }
  if (part.status === 'waiting') return { ...stopped, ...unanswered(part), endedAt: now }
  if (part.status !== 'running') return stopped
  return { ...without(stopped, 'output'), status: 'error', endedAt: now, meta: stopCard(part) }
}

/** The card of a call that was cut short, with what it had told by then. */
function stopCard({ name, args, output, meta }: ToolPart): ToolMeta {
  const error = translate('已停止')
  if (name === 'run_command') {
    const command = String(fieldsOf(jsonIn(args)).command ?? '')
    return { kind: 'cmd', command, cwd: '', ...(meta?.kind === 'cmd' && meta), ...(output && { output }), error }
  }
  if (name === 'agent') return { kind: 'agent', name: subAgentLabel(args), error }
  return { kind: 'other', ...meta, error }
}

/** What to call a sub-agent of which only the call's arguments are known. */
function subAgentLabel(args: string): string {
  const { description, name } = fieldsOf(jsonIn(args))
  return String(description || name || '').trim() || translate('子智能体')
}

/** Ends every answer that was still being written when the program stopped. What its cards showed by then stays. */
export function settleInterruptedConversation(conversation: Conversation): Conversation {
  const now = Date.now()
  const messages = withAnswers(conversation.messages, variant => interrupted(variant, now))
  return messages === conversation.messages ? conversation : { ...conversation, messages }
}

/**
 * A stored question waits only while the main process still asks it, and then in its words. Those of an answer that is
 * still being written come with its events.
 */
export function settleQuestions(conversation: Conversation, open: readonly OpenQuestion[]): Conversation {
  const settle = (parts: MessagePart[], requestId?: string): MessagePart[] =>
    mapChanged(parts, part => {
      if (part.type !== 'tool') return part
      const inside = part.sub && settle(part.sub.parts, part.sub.rid)
      const settled =
        part.sub && inside !== part.sub.parts ? { ...part, sub: { ...part.sub, parts: inside ?? [] } } : part
      if (part.status !== 'waiting') return settled
      const asked = open.find(question => question.requestId === requestId && question.callId === part.id)
      return asked ? { ...settled, approval: asked.approval } : { ...without(settled, 'approval'), ...unanswered(part) }
    })
  const messages = withParts(conversation.messages, (parts, { status }) =>
    status === 'streaming' ? parts : settle(parts),
  )
  return messages === conversation.messages ? conversation : { ...conversation, messages }
}

function interrupted(variant: MessageVariant, now: number): MessageVariant {
  if (variant.status !== 'streaming') return variant
  const parts = mapChanged(variant.parts, part => interruptedPart(part, now))
  return { ...variant, status: 'stopped', interrupted: true, parts }
}

function interruptedPart(part: MessagePart, now: number): MessagePart {
  if (part.type === 'gen') return stopRunningGenJobs(part, now)
  if (part.type !== 'tool') return part
  const sub = part.sub && stopStreamingVariant(part.sub, now)
  const settled = sub === part.sub ? part : { ...part, sub }
  if (part.status === 'running') {
    return { ...without(settled, 'approval', 'output'), status: 'error', meta: stopCard(part) }
  }
  if (part.status === 'waiting') return { ...without(settled, 'approval'), ...unanswered(part) }
  return settled
}
