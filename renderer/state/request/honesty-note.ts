import { activeVariant, type Message, type MessageVariant } from '../../../shared/chat/conversation'
import { unmadeNotice } from '../../../shared/chat/unmade'
import { translate } from '../../../shared/texts/translate'
import { flattenParts } from '../conversations/message-parts'
import { listNote, turnToolLines } from './turn-activity'

/** The tools called for answers, by agents too. */
export function toolsCalled(messages: readonly Message[]): string[] {
  const parts = messages.flatMap(message => (message.role === 'assistant' ? (activeVariant(message)?.parts ?? []) : []))
  return [...new Set(flattenParts(parts).flatMap(part => (part.type === 'tool' ? part.name : [])))]
}

/** Goes before the user's next message: the tools that the answer really called, or that it claimed what never was. */
export function honestyNote(variant: MessageVariant): string {
  const called = turnToolLines(variant)
  if (called.length) {
    return listNote(translate('[Tavrin: 记录，不是用户写的：你上一条回答实际调用过的工具：'), called)
  }
  const unmade = Object.values(unmadeNotice).map(text => text())
  return listNote(
    translate('[Tavrin: 记录，不是用户写的：你上一条回答下面写着：'),
    variant.notices?.filter(notice => unmade.includes(notice)) ?? [],
  )
}
