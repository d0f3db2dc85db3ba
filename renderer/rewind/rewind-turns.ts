import { oneLine } from '../../shared/basics/values'
import { type Conversation, type SentMessage, wordsShown } from '../../shared/chat/conversation'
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

/** The words of a message on one line, or how many files it brought. */
export function turnWords(message: SentMessage): string {
  const { attachments = [] } = message
  const words = oneLine(wordsShown(message))
  if (!words) return translate('（{0} 个附件）', attachments.length)
  return attachments.length > 0 ? `${words} ${translate('· {0} 个附件', attachments.length)}` : words
}
