import { oneLine } from '../../shared/basics/values'
import {
  allMessages,
  type Conversation,
  type Message,
  type SentMessage,
  wordsShown,
} from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { type UserTurn, userTurns } from '../state'

/** A message of the user that the conversation can go back to. */
export interface RewindTurn extends UserTurn {
  /** A summary stands for it. */
  folded: boolean
}

/** Oldest first. */
export function rewindTurns(conversation: Conversation): RewindTurn[] {
  const { messages, folds = [] } = conversation
  const places = new Map(messages.map(({ id }, index) => [id, index]))
  const covered = folds.map(({ from, to }) => [places.get(from) ?? Number.NaN, places.get(to) ?? Number.NaN] as const)
  return userTurns(conversation).map(turn => ({
    ...turn,
    folded: covered.some(([from, to]) => from <= turn.index && turn.index <= to),
  }))
}

/** How many versions there are of messages beside those that are shown. */
export function otherVersionsOf(messages: Message[]): number {
  return allMessages(messages).reduce((sum, one) => sum + (one.role === 'user' ? (one.versions?.length ?? 0) : 0), 0)
}

/** The words of a message on one line, or how many files it brought. */
export function turnWords(message: SentMessage): string {
  const { attachments = [] } = message
  const words = oneLine(wordsShown(message))
  if (!words) return translate('（{0} 个附件）', attachments.length)
  return attachments.length > 0 ? `${words} ${translate('· {0} 个附件', attachments.length)}` : words
}
