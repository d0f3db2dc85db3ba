import type { MessagePart, ToolPart } from '../../../shared/chat/conversation'
import type { ApprovalDecision, ApprovalExtra, ApprovalRequest } from '../../../shared/tools/tool'
import { currentConversation } from '../conversations/choices'
import { updateConversation } from '../conversations/conversation-cache'
import { withParts } from '../conversations/message-parts'
import { ipcClient } from '../ipc'
import { mapChanged, without } from '../records'
import { getStoreState } from '../renderer-store'
import { liveRequests } from './events/live-requests'

/**
 * Answers a question that the open conversation shows, also one inside a sub-agent's work. It is the very question that
 * stands on the card: services number their calls anew, so another call may have the same id.
 */
export function answerApproval(question: ApprovalRequest, decision: ApprovalDecision, extra?: ApprovalExtra): void {
  const conversation = currentConversation(getStoreState())
  if (!conversation) return
  const live = [...liveRequests].filter(([, { convId }]) => convId === conversation.id)
  const asked: { requestId: string; callId: string }[] = []
  const messages = withParts(conversation.messages, (parts, { id }) => {
    const [requestId] = live.find(([, { variantId }]) => variantId === id) ?? []
    return withAnswer(parts, requestId)
  })

  /** `requestId`: of the innermost run that the parts belong to. Of an answer that has ended nobody asks. */
  function withAnswer(parts: MessagePart[], requestId: string | undefined): MessagePart[] {
    return mapChanged(parts, part => {
      if (part.type !== 'tool') return part
      if (part.approval === question && part.status === 'waiting' && requestId) {
        asked.push({ requestId, callId: part.id })
        return answered(part, decision)
      }
      const inside = part.sub && withAnswer(part.sub.parts, part.sub.rid)
      return part.sub && inside && inside !== part.sub.parts ? { ...part, sub: { ...part.sub, parts: inside } } : part
    })
  }

  const [call] = asked
  if (!call) return
  updateConversation(conversation.id, current => ({ ...current, messages }))
  ipcClient
    .approveTool(call.requestId, call.callId, decision, extra)
    .catch(error => console.error('answering an approval failed', error))
}

function answered(part: ToolPart, decision: ApprovalDecision): ToolPart {
  return decision === 'deny' ? { ...part, status: 'denied' } : { ...without(part, 'approval'), status: 'running' }
}
