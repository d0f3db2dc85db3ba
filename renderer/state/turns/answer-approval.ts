import type { ReplyTarget } from '../../../shared/chat'
import type { MessageVariant } from '../../../shared/conversation'
import type { ApprovalDecision, ApprovalExtra } from '../../../shared/tool'
import { currentConversation } from '../conversations/choices'
import { updateVariant, variantAt } from '../conversations/conversation-cache'
import { ipcClient } from '../ipc'
import { getStoreState } from '../renderer-store'
import { without } from '../without'
import { liveRequests } from './live-requests'

/** A call that waits for the user: where its card is, and the request that is to be told. */
interface WaitingCall {
  target: ReplyTarget
  requestId: string
}

/** Answers the question on a call's card, also on one inside a sub-agent's work. */
export function answerApproval(callId: string, decision: ApprovalDecision, extra?: ApprovalExtra): void {
  const call = findWaitingCall(callId)
  if (!call) return
  updateVariant(call.target, variant => withDecision(variant, callId, decision))
  ipcClient
    .approveTool(call.requestId, callId, decision, extra)
    .catch(error => console.error('answering an approval failed', error))
}

function findWaitingCall(callId: string): WaitingCall | undefined {
  for (const [id, target] of liveRequests) {
    const variant = variantAt(target)
    const requestId = variant && askingRequest(variant, callId, id)
    if (requestId) return { target, requestId }
  }
  // Sub-agents in the background ask on after the answer that started them has ended.
  const conversation = currentConversation(getStoreState())
  for (const message of conversation?.messages.toReversed() ?? []) {
    for (const variant of message.role === 'assistant' ? message.variants : []) {
      const requestId = variant.status === 'streaming' ? undefined : askingRequest(variant, callId)
      if (conversation && requestId) {
        return { target: { convId: conversation.id, msgId: message.id, variantId: variant.id }, requestId }
      }
    }
  }
  return undefined
}

/** The request behind a waiting call: that of the innermost run which holds it. */
function askingRequest(variant: MessageVariant, callId: string, requestId?: string): string | undefined {
  for (const part of variant.parts) {
    if (part.type !== 'tool') continue
    if (part.id === callId && part.status === 'waiting') return requestId
    const inside = part.sub && askingRequest(part.sub, callId, part.sub.rid)
    if (inside) return inside
  }
  return undefined
}

function withDecision(variant: MessageVariant, callId: string, decision: ApprovalDecision): MessageVariant {
  const parts = variant.parts.map(part => {
    if (part.type !== 'tool') return part
    if (part.id === callId && part.status === 'waiting') {
      return decision === 'deny'
        ? { ...part, status: 'denied' as const }
        : { ...without(part, 'approval'), status: 'running' as const }
    }
    return part.sub ? { ...part, sub: withDecision(part.sub, callId, decision) } : part
  })
  return { ...variant, parts }
}
