import type { AnswerMessage, Message, SentMessage } from '../../../shared/chat/conversation'

/** A question and its answer. */
export interface Turn {
  q: SentMessage
  a?: AnswerMessage
}

export function pairTurns(messages: Message[]): Turn[] {
  const turns: Turn[] = []
  for (const message of messages) {
    if (message.role === 'user') {
      if (!message.notice) turns.push({ q: message }) // news from agents is no question
    } else {
      const turn = turns.at(-1)
      if (turn) turn.a ??= message
    }
  }
  return turns
}
