import {
  activeVariant,
  type Conversation,
  type Message,
  type MessageFold,
  type MessageVariant,
  type RunningSummary,
  type SentMessage,
} from '../../../shared/chat/conversation'
import { summariesOf } from '../../../shared/chat/running-summary'
import { estimateTokens } from '../../../shared/models/token-estimate'
import type { Settings } from '../../../shared/settings/settings'
import { answerText } from './answer-text'

/** Stands where a run of messages was folded away. */
export interface FoldPlaceholder extends SentMessage {
  folded: MessageFold
}

export type HistoryMessage = Message | FoldPlaceholder

export function isFold(message: HistoryMessage): message is FoldPlaceholder {
  return 'folded' in message
}

/** The messages with every fold in place of those it stands for. A fold whose last message is gone has no effect. */
export function applyFolds(messages: Message[], folds: MessageFold[] = []): HistoryMessage[] {
  if (folds.length === 0) return messages
  const shown: HistoryMessage[] = []
  let covered = -1
  for (const [i, message] of messages.entries()) {
    if (i <= covered) continue
    const fold = folds.find(({ from }) => from === message.id)
    const last = fold ? messages.findIndex(({ id }, index) => index >= i && id === fold.to) : -1
    if (fold && last >= 0) {
      shown.push({ id: fold.to, role: 'user', createdAt: message.createdAt, text: '', folded: fold })
      covered = last
    } else shown.push(message)
  }
  return shown
}

/** The running summary that counts for these messages: of all that end with one of them, the one that reaches furthest. */
export function standingSummary(messages: HistoryMessage[], newest?: RunningSummary): RunningSummary | undefined {
  const all = summariesOf(newest)
  const last = messages.findLast(({ id }) => all.some(({ upTo }) => upTo === id))
  return all.find(({ upTo }) => upTo === last?.id)
}

/** The one that stands in the thread of a conversation. */
export function shownSummary(conversation: Pick<Conversation, 'messages' | 'folds' | 'summary'>) {
  return standingSummary(applyFolds(conversation.messages, conversation.folds), conversation.summary)
}

/** Where the last message lies that it covers; -1 without one. An answer written anew since is not in it. */
export function lastCovered(messages: HistoryMessage[], summary: RunningSummary | undefined): number {
  const last = messages.findIndex(({ id }) => id === summary?.upTo)
  const answer = messages[last]
  const shown = answer?.role === 'assistant' ? activeVariant(answer) : undefined
  return summary && (shown?.finishedAt ?? 0) > summary.at ? last - 1 : last
}

/** An answer that its service has refused or taken back for what is said in it. */
export function withdrawnAnswer(message: HistoryMessage | undefined): MessageVariant | undefined {
  const variant = message?.role === 'assistant' ? activeVariant(message) : undefined
  return variant?.errorKind === 'filter' ? variant : undefined
}

/**
 * Without withdrawn answers and their questions, whatever had come: with one in the conversation, the service would
 * refuse each later question, too. No model reads them again.
 */
export function withoutWithdrawn<Kept extends HistoryMessage>(messages: Kept[]): Kept[] {
  return messages.filter(
    (message, i) => isFold(message) || !withdrawnAnswer(message.role === 'user' ? messages[i + 1] : message),
  )
}

/** The withdrawn answers that stand between a message and the one before it that is read. */
export function withdrawnBefore(messages: readonly HistoryMessage[], message: HistoryMessage): MessageVariant[] {
  const answers: MessageVariant[] = []
  for (let i = messages.indexOf(message) - 1; i >= 0; i -= 2) {
    const answer = withdrawnAnswer(messages[i])
    if (!answer) break
    answers.unshift(answer)
  }
  return answers
}

/**
 * What is sent word for word: all that the summary doesn't cover, and in any case the last answer, which "translate that"
 * speaks of. No answer goes without its question.
 */
export function besideSummary(messages: HistoryMessage[], summary: RunningSummary | undefined): HistoryMessage[] {
  const lastAnswer = messages.findLastIndex(
    message =>
      isFold(message) ||
      (message.role === 'assistant' && !withdrawnAnswer(message) && answerText(activeVariant(message))),
  )
  const from = Math.min(lastCovered(messages, summary) + 1, lastAnswer)
  const question = messages.findLastIndex(({ role }, i) => i <= from && role === 'user')
  return messages.slice(Math.max(0, question))
}

/** Old messages are summarised. Otherwise only the last few are sent. */
export function isCompactMode(settings: Pick<Settings, 'context'>): boolean {
  return settings.context.mode !== 'window'
}

const attachmentCost = { image: 1000, video: 2600, audio: 400, file: 50 }

/** About how many tokens a message takes in a request. */
export function messageTokenCost(message: HistoryMessage): number {
  if (isFold(message)) return 4 + estimateTokens(message.folded.text)
  if (message.role === 'assistant') return 4 + estimateTokens(shownText(message))
  const attached = (message.attachments ?? []).map(({ text, kind }) =>
    text ? estimateTokens(text) : attachmentCost[kind],
  )
  return attached.reduce((sum, cost) => sum + cost, 4 + estimateTokens(message.text))
}

/** What an answer says, without its media. */
export function shownText(message: Extract<Message, { role: 'assistant' }>): string {
  const variant = activeVariant(message)
  return answerText(variant && { ...variant, parts: variant.parts.filter(({ type }) => type !== 'gen') })
}

/** The newest messages that fit the cap, and always the last two. */
export function keepRecentMessages<Kept extends HistoryMessage>(messages: Kept[], cap: number): Kept[] {
  let from = messages.length
  let cost = 0
  for (const message of messages.toReversed()) {
    cost += messageTokenCost(message)
    if (cost > cap && messages.length - from >= 2) break
    from--
  }
  return messages.slice(from)
}
