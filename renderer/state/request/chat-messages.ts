import type { AgentNoteView } from '../../../shared/agents'
import { activeVariant, type Message, type MessageVariant, type SentMessage } from '../../../shared/conversation'
import { isMediaModel } from '../../../shared/models/model-kinds'
import type { ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import { ownNote } from '../../../shared/own-notes'
import { sentNote } from '../../../shared/sent-note'
import { textBlock } from '../../../shared/text-block'
import { translate } from '../../../shared/texts/translate'
import { wordsInChat } from '../../../shared/word-count'
import { allAnswers } from '../conversations/message-parts'
import { answerText, mediaAsPlaceholders } from './answer-text'
import { applyFolds, type HistoryMessage, isCompactMode, isFold, keepRecentMessages, summaryPosition } from './history'
import { honestyNote, toolsCalled } from './honesty-note'
import { reshownMedia } from './reshown-media'
import { otherModelsNote, type PromptContext, shortModelName, systemSections } from './system-prompt'
import { changesLeft, filesMade, listNote, longestAddition, turnActivityNote, workBegun } from './turn-activity'
import { userMessageContent } from './user-content'

interface MessagesContext extends PromptContext {
  /** Most tokens of history while older messages are summarised. */
  historyCap: number
  /** What is to be written, as a further variant perhaps. */
  answer?: Message | undefined
}

/** All that the model gets to read for a turn. `history` ends with the message to answer. */
export function buildChatMessages(history: Message[], context: MessagesContext): ProviderMessage[] {
  const { conversation, modelId } = context
  const makesMedia = isMediaModel(modelId)
  const folded = applyFolds(history, conversation.folds)
  const kept = withoutEmptyExchanges(folded, makesMedia)
  const { window, summarised } = windowOf(folded, kept, context)

  const sections = systemSections(context)
  if (summarised) sections.push(summaryBlock(earlierPart, summarised))
  const others = makesMedia ? [] : otherModelNames(window, modelId)
  if (others.length) sections.splice(1, 0, otherModelsNote(others))

  const system: ProviderMessage[] = sections.length ? [{ role: 'system', content: sections.join('\n\n') }] : []
  return [...system, ...(makesMedia ? plainMessages(window, context) : notedMessages(window, history, context))]
}

/** What the messages for the turn don't hold: it is summarised, or there is no room for it. */
export function messagesLeftOut(history: Message[], context: MessagesContext): Message[] {
  const folded = applyFolds(history, context.conversation.folds)
  const kept = withoutEmptyExchanges(folded, false)
  const sent = new Set(windowOf(folded, kept, context).window)
  const worth = new Set(kept)
  const empty = new Set(folded.filter(message => !worth.has(message)))
  return history.filter(message => (!sent.has(message) && !empty.has(message)) || hasLongAddition(message))
}

const hasLongAddition = (message: Message) =>
  message.role === 'assistant' &&
  activeVariant(message)?.parts.some(part => part.type === 'steer' && part.text.length > longestAddition)

const earlierPart = 'The earlier part of this conversation, summarised (the original messages are not included):'
const foldedPart =
  "A part of this conversation, summarised at the user's request (its original messages are not included):"

/** An answer without a word for the model goes, and the question before it too. */
function withoutEmptyExchanges(messages: HistoryMessage[], makesMedia: boolean): HistoryMessage[] {
  const kept: HistoryMessage[] = []
  for (const message of messages) {
    const question = kept.at(-1)
    if (message.role === 'user' || hasWords(activeVariant(message), makesMedia)) kept.push(message)
    else if (question?.role === 'user' && !isFold(question)) kept.pop()
  }
  return kept
}

function hasWords(variant: MessageVariant | undefined, makesMedia: boolean): boolean {
  if (mediaAsPlaceholders(answerText(variant)).trim()) return true
  return variant !== undefined && !makesMedia && turnActivityNote(variant) !== ''
}

function windowOf(folded: HistoryMessage[], kept: HistoryMessage[], context: MessagesContext) {
  const { settings, conversation, modelId, historyCap } = context
  const compact = isCompactMode(settings) && !isMediaModel(modelId)
  const covered = compact ? summaryPosition(folded, conversation.summary) : -1
  const later = new Set(folded.slice(covered + 1))
  const open = kept.filter(message => later.has(message))
  const recent = compact ? keepRecentMessages(open, historyCap) : open.slice(-Math.max(2, settings.contextCount))
  const first = recent.findIndex(({ role }) => role === 'user')
  return {
    window: first < 0 ? [] : recent.slice(first),
    summarised: covered < 0 ? undefined : conversation.summary?.text,
  }
}

function otherModelNames(window: HistoryMessage[], modelId: string): string[] {
  const names = window.map(message =>
    message.role === 'assistant' ? shortModelName(activeVariant(message)?.model ?? '') : '',
  )
  const own = shortModelName(modelId).toLowerCase()
  return [...new Set(names.filter(name => name && name.toLowerCase() !== own))]
}

/** The messages for models that make media: nothing but what was said. */
function plainMessages(window: HistoryMessage[], { flags }: MessagesContext): ProviderMessage[] {
  return window
    .filter(message => !isFold(message))
    .map(message =>
      message.role === 'user'
        ? { role: 'user', content: userMessageContent(message, { ...flags, wholeVideo: Infinity }) }
        : { role: 'assistant', content: mediaAsPlaceholders(answerText(activeVariant(message))) },
    )
}

/** What goes before the next message of the user, where a model reads it last. */
interface Pending {
  sent?: string
  fold?: string
  note?: string
  others?: string[]
  media?: ContentPart[]
}

/** What is left of answers that the model doesn't read: those to other versions of the message, and other variants. */
function otherAnswersNotes({ versions = [] }: SentMessage, answer: Message | undefined): string[] {
  const variants = answer?.role === 'assistant' ? answer.variants.filter(one => one !== activeVariant(answer)) : []
  const others = [...allAnswers(versions.flat()), ...variants]
  return [
    listNote(
      translate(
        '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：这条消息不止回答过一次。其他回答改过的文件没有还原，不要再改一遍：',
      ),
      changesLeft(others),
    ),
    listNote(
      translate(
        '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：这条消息的其他回答里做过这些文件，用户按旁边的 ‹ › 就能翻到：',
      ),
      filesMade(others),
    ),
    listNote(
      translate(
        '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：这条消息之前的回答中途出错了。它派出去的这些工作还算数，不要再派一遍：',
      ),
      workBegun(variants.filter(({ status }) => status === 'error')),
    ),
  ]
}

/** Stands for the user's words where the program has the model go on. Only this very text is ours, whatever a chat holds. */
export const agentNewsNote =
  '[Tavrin: news from your background tasks (sub-agents, commands, monitors) — this is not a message from the user. Carry on with the task with it, and tell the user what it means for them.]'

/** It was written for that one turn; what the news said is no longer there. */
function earlierNews(items: AgentNoteView[]): string {
  const lines = items.map(({ label, agent, kind }) => `"${label}" (${agent}): ${kind}`)
  return listNote("[Tavrin: you were given your background tasks' news here (task_output reads a report again):", lines)
}

function notedMessages(
  window: HistoryMessage[],
  history: Message[],
  { flags, answer }: MessagesContext,
): ProviderMessage[] {
  const shownAgain = flags.see ? reshownMedia(window) : new Map<string, ContentPart[]>()
  const toolsBefore = new Set(toolsCalled(history.filter(message => !window.includes(message))))
  let [question, lastAnswer, brokenOff] = ['', '', false]
  let pending: Pending = {}
  const messages: ProviderMessage[] = []
  for (const [i, message] of window.entries()) {
    if (isFold(message)) pending = { fold: `${pending.fold ?? ''}${summaryBlock(foldedPart, message.folded.text)}\n\n` }
    else if (message.role === 'user') {
      const { text, notice } = message
      const isLast = message === window.at(-1)
      const news = notice && ownNote(isLast ? agentNewsNote : earlierNews(notice.items))
      const content = userMessageContent({ ...message, text: news ?? text }, flags)
      // A loop begins with the user's own message.
      const byTimer = message.scheduled !== undefined && message.scheduled.kind !== 'loop'
      const more = [wordsInChat(text, lastAnswer), brokenOff && goesOn].filter(Boolean).join('; ')
      const sent = sentNote(timeOf(message, isLast), byTimer, more)
      question = typeof content === 'string' ? content : (content.find(part => part.type === 'text')?.text ?? '')
      messages.push({
        role: 'user',
        content: withPending(content, {
          ...pending,
          others: otherAnswersNotes(message, window[i + 1] ?? answer),
          sent,
        }),
      })
      pending = {}
    } else {
      const variant = activeVariant(message)
      if (!variant) continue
      lastAnswer = mediaAsPlaceholders(answerText(variant))
      brokenOff = isBrokenOff(variant)
      const text = lastAnswer + turnActivityNote(variant, { tools: false })
      // Cut short before its first word, it still needs some: strict services refuse an empty answer, and each later one.
      const isStopped = variant.status === 'stopped' && !variant.interrupted
      const instead = isStopped ? translate('[用户停下了这一轮]') : turnActivityNote(variant).trim()
      messages.push({ role: 'assistant', content: text || instead })
      const tools = toolsCalled([message])
      const note = honestyNote(variant, { question, tools, toolsBefore })
      pending = { fold: pending.fold, note, media: shownAgain.get(message.id) }
      for (const tool of tools) toolsBefore.add(tool)
    }
  }
  return messages
}

/** "Go on", the user may say, and half a table row can't be gone on with in a new message. */
const goesOn =
  'the answer above broke off: to go on with it, begin with the whole paragraph, list, table or code block that broke off'

const isBrokenOff = ({ parts, status, cut }: MessageVariant) =>
  (cut || status === 'error' || status === 'stopped') && parts.at(-1)?.type === 'text'

/** The same in each later request, which then costs less. Only a question that is asked again later needs a new time. */
function timeOf(message: Message, isLast: boolean): number {
  const now = Date.now()
  return isLast && now - message.createdAt > 60_000 ? now : message.createdAt
}

function withPending(
  content: string | ContentPart[],
  { fold = '', note, others = [], sent = '', media = [] }: Pending,
): string | ContentPart[] {
  const notes = [note, ...others].map(one => (one ? `${ownNote(one)}\n\n` : ''))
  const before = fold + notes.join('') + sent
  if (typeof content === 'string') {
    return media.length ? [...media, { type: 'text', text: before + content }] : before + content
  }
  const [first, ...rest] = content
  const opening: ContentPart[] = first?.type === 'text' ? [{ ...first, text: before + first.text }] : []
  return [...media, ...opening, ...rest]
}

function summaryBlock(heading: string, text: string): string {
  return textBlock('conversation_summary', `${heading}\n\n${text}`)
}
