/*
 * Stops a conversation's turn in one of two ways: a request still in preparing gets its aborted
 * event right here, any other is stopped through the main process.
 */
import { ipcClient } from '../ipc'
import { getStoreState } from '../renderer-store'
import { handleChatEvent } from './events/handle-chat-event'
import { preparing } from './events/live-requests'
import { skipCron } from './schedules/schedules'

/** Asks the running turn to stop; its last event follows. */
export function abortChat(convId = getStoreState().currentId): void {
  // False without an open chat, undefined when nothing streams.
  const requestId = convId !== null && getStoreState().streaming[convId]
  if (!requestId) return
  const cronId = preparing.get(requestId)
  if (cronId) skipCron(convId, cronId)
  if (preparing.delete(requestId)) handleChatEvent({ requestId, seq: 0, type: 'aborted' })
  else ipcClient.chatAbort(requestId).catch(error => console.error('stopping failed', error))
}
