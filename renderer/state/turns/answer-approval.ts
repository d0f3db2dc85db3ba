import type { ReplyTarget } from '../../../shared/chat'
import type { MessageVariant, ToolPart } from '../../../shared/conversation'
import type { ApprovalDecision, ApprovalExtra } from '../../../shared/tool'
import { currentConversation } from '../conversations/choices'
import { updateVariant, variantAt } from '../conversations/conversation-cache'
import { ipcClient } from '../ipc'
import { without } from '../records'
import { getStoreState } from '../renderer-store'
import { liveRequests } from './live-requests'

/** Services number the calls of each request anew, so an id alone may fit the calls of several agents. */
interface AskedCall {
  callId: string
  /** Id of the sub-agent's run that made it; none for the answer's own. */
  owner?: string
}

/** A call that waits for the user: where its card is, and the request that is to be told. */
interface WaitingCall {
  target: ReplyTarget
  requestId: string
}

/** Answers the question on a call's card in the open conversation, also on one inside a sub-agent's work. */
export function answerApproval(asked: AskedCall, decision: ApprovalDecision, extra?: ApprovalExtra): void {
  const call = findWaitingCall(asked)
  if (!call) return
  updateVariant(call.target, variant => withDecision(variant, asked, decision))
  ipcClient
    .approveTool(call.requestId, asked.callId, decision, extra)
    .catch(error => console.error('answering an approval failed', error))
}

function findWaitingCall(asked: AskedCall): WaitingCall | undefined {
  const conversation = currentConversation(getStoreState())
  for (const [id, target] of liveRequests) {
    if (target.convId !== conversation?.id) continue // a call there may have the same id
    const variant = variantAt(target)
    const requestId = variant && askingRequest(variant, asked, id)
    if (requestId) return { target, requestId }
  }
  // Sub-agents in the background ask on after the answer that started them has ended.
  for (const message of conversation?.messages.toReversed() ?? []) {
    for (const variant of message.role === 'assistant' ? message.variants : []) {
      const requestId = variant.status === 'streaming' ? undefined : askingRequest(variant, asked)
      if (conversation && requestId) {
        return { target: { convId: conversation.id, msgId: message.id, variantId: variant.id }, requestId }
      }
    }
  }
  return undefined
}

/** The request behind a waiting call: that of the innermost run which holds it. */
function askingRequest(
  variant: MessageVariant,
  asked: AskedCall,
  requestId?: string,
  run?: string,
): string | undefined {
  for (const part of variant.parts) {
    if (part.type !== 'tool') continue
    if (isAsked(part, asked, run)) return requestId
    const inside = part.sub && askingRequest(part.sub, asked, part.sub.rid, part.sub.id)
    if (inside) return inside
  }
  return undefined
}

function withDecision(
  variant: MessageVariant,
  asked: AskedCall,
  decision: ApprovalDecision,
  run?: string,
): MessageVariant {
  const parts = variant.parts.map(part => {
    if (part.type !== 'tool') return part
    if (isAsked(part, asked, run)) {
      return decision === 'deny'
        ? { ...part, status: 'denied' as const }
        : { ...without(part, 'approval'), status: 'running' as const }
    }
    return part.sub ? { ...part, sub: withDecision(part.sub, asked, decision, part.sub.id) } : part
  })
  return { ...variant, parts }
}

function isAsked({ id, status }: ToolPart, { callId, owner }: AskedCall, run: string | undefined): boolean {
  return id === callId && status === 'waiting' && run === owner
}
