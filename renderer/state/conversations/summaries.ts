import { openFold, openSummary } from '../panels'
import { without } from '../without'
import { updateConversation } from './conversation-cache'

export function removeSummary(convId: string): void {
  updateConversation(convId, conversation => without(conversation, 'summary'), { save: 'now' })
  openSummary(null)
}

/** Brings back the messages that a fold stands for. */
export function dropFold(convId: string, foldId: string): void {
  updateConversation(
    convId,
    conversation => ({ ...conversation, folds: conversation.folds?.filter(({ id }) => id !== foldId) }),
    { save: 'now' },
  )
  openFold(null)
}

/** Replaces the messages from one on by a summary, which may keep something in particular in mind. */
export async function foldMessages(_convId: string, _msgId: string, _note?: string): Promise<boolean> {
  return false
}

/** Summarises everything before a message. */
export async function summarizeUpTo(_convId: string, _msgId: string, _note?: string): Promise<boolean> {
  return false
}
