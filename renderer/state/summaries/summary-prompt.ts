/*
 * Turns a stretch of chat history into the two-message prompt that asks a model for a summary. The
 * system message holds the fixed instructions and a length limit; the user message holds the
 * summary so far, the new messages as text and the user's wish. messageAsSummaryText is also what
 * callers use to estimate the cost of a message, so its cuts shape both the prompt and how many
 * messages go into it.
 */
import type { Attachment } from '../../../shared/chat/conversation'
import { activeVariant } from '../../../shared/chat/conversation'
import { textBlock } from '../../../shared/model-texts/text-block'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import { type HistoryMessage, isFold, shownText, withdrawnAnswer, withoutWithdrawn } from '../request/history'
import { withdrawnNote } from '../request/noted-messages'
import { turnActivityNote } from '../request/turn-activity'

const instructions = [
  'You keep a running summary of a conversation between a user and an AI assistant, so the assistant can carry on without the original messages.',
  'Write it in the language the conversation is in.',
  "Keep everything the assistant will need later: the user's goals and requirements, preferences and constraints they stated, decisions made, key facts, numbers, names, file paths, code identifiers and formulas, conclusions reached, what the assistant produced (briefly), and open questions or next steps.",
  'Leave out greetings, filler and repetition. Use short sections with bullet points.',
  'Output only the summary itself.',
].join('\n')

/** Beside the summary, the tools and the next questions have to fit into the window. */
function lengthFor(window: number): string {
  // A window of 8,000 tokens gives 400 words; from 30,000 on the cap of 1500 holds.
  const words = Math.min(1500, Math.round(window / 2000) * 100)
  // Rounded to hundreds: 400 words become 700 characters, 1500 become 2500.
  return `Keep it under about ${words} words (${Math.round(words / 60) * 100} Chinese characters).`
}

/** Asks for a summary, or for one that takes further messages in. `note` says what the user wants kept. */
export function buildSummaryPrompt(
  previous: string | undefined,
  messages: HistoryMessage[],
  note: string | undefined,
  window: number,
): ProviderMessage[] {
  const wish = note?.trim()
  // Parts that are absent or empty are dropped when the request is joined, so they leave no blank
  // gaps.
  const request = [
    previous && textBlock('summary_so_far', previous),
    textBlock('new_messages', summaryTexts(messages).join('\n\n')),
    previous
      ? 'Update the summary so it also covers the new messages. Output the complete updated summary.'
      : 'Summarise these messages.',
    wish && `The user asked the summary to keep this in particular: ${wish}`,
  ]
  return [
    { role: 'system', content: `${instructions}\n${lengthFor(window)}` },
    { role: 'user', content: request.filter(Boolean).join('\n\n') },
  ]
}

/** Of answers that their service has withdrawn only what was done in them. */
function summaryTexts(messages: HistoryMessage[]): string[] {
  // Compared by object identity: a message that withoutWithdrawn leaves out is reduced to its
  // note, or to an empty array that flatMap drops.
  const open = new Set(withoutWithdrawn(messages))
  return messages.flatMap(message => {
    const withdrawn = withdrawnAnswer(message)
    return open.has(message) ? messageAsSummaryText(message) : (withdrawn && withdrawnNote([withdrawn])) || []
  })
}

/** A message in plain words, long texts cut in the middle. */
export function messageAsSummaryText(message: HistoryMessage): string {
  // A fold already is a summary, so its text goes in uncut.
  if (isFold(message)) return `${translate('【这一段对话的摘要】')}\n${message.folded.text}`
  if (message.role === 'user') {
    const content = [...(message.attachments ?? []).map(attachmentText), truncateMiddle(message.text, 8000)]
    return [translate('【用户】'), ...content.filter(Boolean).map(withoutSpeakers)].join('\n')
  }
  const variant = activeVariant(message)
  // Images are replaced before the cut, so that long addresses don't use up the limit and no link
  // is split.
  const said = shownText(message).replace(/!\[[^\]]*\]\([^)]*\)/g, translate('[图片]'))
  // The activity note is added after the cut and therefore stays whole.
  return `${translate('【助手】')}\n${withoutSpeakers(truncateMiddle(said, 8000))}${variant ? turnActivityNote(variant) : ''}`
}

/** A file, or a page that an answer quotes, may speak as the user. */
function withoutSpeakers(text: string): string {
  const speaker = translate('【用户】')
  // The brackets make the label, so 【用户】 inside a text becomes (用户) and no longer looks like the
  // start of a turn.
  return text.replaceAll(speaker, `(${speaker.slice(1, -1)})`)
}

function attachmentText({ name, text }: Attachment): string {
  return text ? textBlock('file', truncateMiddle(text, 4000), { name }) : translate('[附件：{0}]', name)
}

/**
 * Keeps 70% of the limit from the start and 30% from the end. With a limit of 8000, a text of
 * 10,000 characters keeps its first 5600 and last 2400, and the marker between them reports 2000
 * left out. The marker comes on top of the limit.
 */
function truncateMiddle(text: string, limit: number): string {
  if (text.length <= limit) return text
  const cut = translate('…（中间省略 {1} 字）…', '', text.length - limit)
  return `${text.slice(0, Math.floor(limit * 0.7))}\n${cut}\n${text.slice(-Math.floor(limit * 0.3))}`
}
