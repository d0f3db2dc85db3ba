import { randomId } from '../../../shared/basics/random-id'
import type { SteerMessage } from '../../../shared/chat/turn-events'
import { allAnswers } from '../conversations/message-parts'
import { ipcClient } from '../ipc'
import { fillComposer } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'

/** Sends words into the running turn; it reads them before its next step. False when there is none. */
export function steerTask(text: string, convId = getStoreState().currentId): boolean {
  const requestId = convId !== null && getStoreState().streaming[convId]
  const trimmed = text.trim()
  if (!requestId || !trimmed) return false
  const item = { id: randomId(10), text: trimmed }
  setStoreState(({ steerQueue }) => ({
    steerQueue: { ...steerQueue, [convId]: [...(steerQueue[convId] ?? []), item] },
  }))
  sendSteer(requestId, item)
  return true
}

/** The main process has refused what was said while it didn't know the turn yet. */
export function sendWaitingSteers(requestId: string, convId: string): void {
  for (const item of getStoreState().steerQueue[convId] ?? []) sendSteer(requestId, item)
}

function sendSteer(requestId: string, { id, text }: SteerMessage): void {
  ipcClient.chatSteer(requestId, id, text).catch(() => {}) // what isn't taken in is dealt with at the turn's end
}

/** Takes such words back into the composer, unless the turn has read them. */
export async function withdrawSteer(itemId: string, convId = getStoreState().currentId): Promise<void> {
  const item = convId !== null && getStoreState().steerQueue[convId]?.find(({ id }) => id === itemId)
  if (!item) return
  const requestId = getStoreState().streaming[convId]
  dropSteerItem(convId, itemId)
  if (requestId) await ipcClient.chatUnsteer(requestId, itemId).catch(() => {}) // the turn may just have ended
  // What was read a moment before stands in the answer by now.
  if (!isInAnswer(convId, itemId)) fillComposer({ convId, text: item.text, atts: [], replace: false })
}

function isInAnswer(convId: string, itemId: string): boolean {
  const answers = allAnswers(getStoreState().cache[convId]?.messages ?? [])
  return answers.some(({ parts }) => parts.some(part => part.type === 'steer' && part.id === itemId))
}

export function dropSteerItem(convId: string, itemId: string): void {
  setStoreState(({ steerQueue }) => ({
    steerQueue: { ...steerQueue, [convId]: (steerQueue[convId] ?? []).filter(({ id }) => id !== itemId) },
  }))
}
