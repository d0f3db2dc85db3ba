import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import type { ChatEvent } from '../../../../shared/chat/turn-events'
import type { TaskRunStatus } from '../../../../shared/schedule'
import { variantAt } from '../../conversations/conversation-cache'

export type EndEvent = Extract<ChatEvent, { type: 'done' | 'error' | 'aborted' }>

/** What an answer's end means for its task. Done is only what is whole, with nothing more to come. */
export function outcomeOf(event: EndEvent, target: ReplyTarget): TaskRunStatus {
  if (event.type === 'error') return 'failed'
  if (event.type === 'aborted') return 'stopped'
  if (event.awaits) return 'running'
  const { cut, capped, unmet } = variantAt(target) ?? {}
  return cut || capped || unmet ? 'stopped' : 'done'
}
