/**
 * Each answer notes whether memory was on for it. What was said while it was off stays so, whatever the user switches
 * afterwards.
 */
import type { Conversation, MessageVariant } from '../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import type { Settings } from '../../../shared/settings/settings'
import { updateConversation, variantAt } from '../conversations/conversation-cache'
import { allAnswers, withAnswers } from '../conversations/message-parts'
import { getStoreState } from '../renderer-store'
import { flushPendingSettings, patchSettings } from '../settings'

/** For an answer that is asked for now, or once more. What was said into another one holds as that does. */
export function noteMemory({ convId, variantId }: ReplyTarget, { memory }: Settings, saidInto?: ReplyTarget): void {
  const wasOn = !saidInto || variantAt(saidInto)?.memory !== false
  const isOn = (conversation: Conversation) => wasOn && memory.enabled && !conversation.noMemory
  updateConversation(
    convId,
    conversation =>
      withNotes(conversation, answer =>
        answer.id === variantId ? isOn(conversation) && answer.memory !== false : answer.memory,
      ),
    { save: 'later' },
  )
}

/**
 * Before memory goes on or off in a conversation: a no holds for the whole answer that is being written, and those of
 * earlier versions, which have no note, keep what held until now.
 */
export function keepNotes(conversation: Conversation, settings: Settings, willBeOn: boolean): Conversation {
  const wasOn = settings.memory.wasOn && !conversation.noMemory
  return withNotes(conversation, ({ memory = wasOn, status }) => memory && (willBeOn || status !== 'streaming'))
}

/** Switches all of memory. Who is about to write something in it must know of a no at once. */
export function enableMemory(on: boolean): void {
  patchSettings('memory', { enabled: on })
  flushPendingSettings()
  const { settings, streaming } = getStoreState()
  if (!settings || on) return
  for (const id of Object.keys(streaming)) {
    updateConversation(id, conversation => keepNotes(conversation, settings, on), { save: 'now' })
  }
}

function withNotes(conversation: Conversation, noteOf: (answer: MessageVariant) => boolean | undefined): Conversation {
  const messages = withAnswers(conversation.messages, answer => {
    const memory = noteOf(answer)
    return memory === undefined || memory === answer.memory ? answer : { ...answer, memory }
  })
  const isPrivate = allAnswers(messages).some(({ memory }) => memory === false)
  return { ...conversation, messages, ...(isPrivate && { memoryWasOff: true }) }
}
