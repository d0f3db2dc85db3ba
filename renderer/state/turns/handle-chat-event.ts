/*
 * Routes each event of a running turn to its answer, found in liveRequests by request id, and
 * applies it there. A terminal event then clears what is kept for the request and passes on the
 * conversation's queued steering texts.
 */
import type { ChatEvent, ReplyTarget } from '../../../shared/chat'
import { updateVariant } from '../conversations/conversation-cache'
import { fillComposer } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'
import { without } from '../without'
import { applyChatEvent } from './apply-chat-event'
import { effortRequests, liveRequests, requestModels } from './live-requests'
import { sendMessage } from './send-message'
import { dropSteerItem } from './steering'

type EndEvent = Extract<ChatEvent, { type: 'done' | 'error' | 'aborted' }>

/** Takes in what the main process tells of running turns. */
export function handleChatEvent(event: ChatEvent): void {
  const target = liveRequests.get(event.requestId)
  // Ended requests are dropped here too, since endTurn deletes their entry: a second terminal
  // event changes nothing.
  if (!target) return
  const ends = isTerminalEvent(event)
  updateVariant(target, variant => applyChatEvent(variant, event), ends || event.type === 'steer' ? 'now' : 'later')
  if (event.type === 'steer') dropSteerItem(target.convId, event.id)
  if (ends) endTurn(event, target)
}

export function isTerminalEvent(event: ChatEvent): event is EndEvent {
  return event.type === 'done' || event.type === 'error' || event.type === 'aborted'
}

function endTurn(event: EndEvent, { convId }: ReplyTarget): void {
  const { requestId } = event
  for (const requests of [liveRequests, requestModels, effortRequests]) requests.delete(requestId)
  // Read before the queue is emptied below; queued "a" and "b" become one text with a blank line
  // between.
  const left = (getStoreState().steerQueue[convId] ?? []).map(item => item.text).join('\n\n')
  setStoreState(({ streaming, steerQueue }) => ({
    ...(streaming[convId] === requestId && { streaming: without(streaming, convId) }),
    steerQueue: without(steerQueue, convId),
  }))
  if (!left) return
  // Only a finished answer is followed up unasked; after an error or abort the text returns to the
  // composer.
  if (event.type === 'done') void sendMessage(left, [], convId)
  else fillComposer({ convId, text: left, atts: [], replace: false })
}
