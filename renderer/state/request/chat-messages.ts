/*
 * Settles which messages of a conversation a model reads for a turn and gives them the form of
 * provider messages. windowOf makes the choice: it puts folds in place, looks for a standing
 * summary, takes out withdrawn answers and cuts to the cap or count. Both exports go through it,
 * so what is sent and what is reported as left out come from the same cut. After the system
 * sections the path splits: media models get the bare words through plainMessages, the others a
 * history built up step by step in NotedMessages.
 */
import { activeVariant, type Message } from '../../../shared/chat/conversation'
import { isMediaModel, isPictureModel } from '../../../shared/models/model-kinds'
import { isPicturePart, type ProviderMessage } from '../../../shared/models/provider-messages'
import { answerText, mediaAsPlaceholders, noAnswerNote } from './answer-text'
import {
  applyFolds,
  besideSummary,
  type HistoryMessage,
  isCompactMode,
  isFold,
  keepRecentMessages,
  standingSummary,
  withdrawnBefore,
  withoutWithdrawn,
} from './history'
import { NotedMessages, summaryBlock } from './noted-messages'
import { reshownMedia } from './reshown-media'
import { otherModelsNote, type PromptContext, shortModelName, systemSections } from './system-prompt'
import { longestAddition } from './turn-activity'
import type { TurnFlags } from './turn-flags'
import { userMessageContent } from './user-content'

interface MessagesContext extends PromptContext {
  /** Most tokens of history while older messages are summarised. */
  historyCap: number
  /** What is to be written, as a further variant perhaps. */
  answer?: Message | undefined
}

/** All that the model gets to read for a turn. `history` ends with the message to answer. */
export function buildChatMessages(history: Message[], context: MessagesContext): ProviderMessage[] {
  const { modelId } = context
  const makesMedia = isMediaModel(modelId)
  const { window, summarised, later } = windowOf(history, context)

  const sections = systemSections(context)
  if (summarised) sections.push(summaryBlock(earlierPart, summarised))
  const others = makesMedia ? [] : otherModelNames(window, modelId)
  // Goes in behind the first section, so a summary pushed before it keeps its place at the end.
  if (others.length) sections.splice(1, 0, otherModelsNote(others))

  const system: ProviderMessage[] = sections.length ? [{ role: 'system', content: sections.join('\n\n') }] : []
  return [...system, ...(makesMedia ? plainMessages(window, context) : notedMessages(window, later, context))]
}

/** What the messages for the turn don't hold: it is summarised, or there is no room for it. */
export function messagesLeftOut(history: Message[], context: MessagesContext): Message[] {
  // Compared by object, not by id. A fold placeholder is a new object, so the messages it stands
  // for count as left out.
  const sent = new Set(windowOf(history, context).window)
  // An answer in the window is listed all the same if one of its steer parts is longer than
  // longestAddition.
  return withoutWithdrawn(history).filter(message => !sent.has(message) || hasLongAddition(message))
}

const hasLongAddition = (message: Message) =>
  message.role === 'assistant' &&
  activeVariant(message)?.parts.some(part => part.type === 'steer' && part.text.length > longestAddition)

const earlierPart = 'The earlier part of this conversation, summarised (the original messages are not included):'

function windowOf(history: Message[], { settings, conversation, modelId, historyCap }: MessagesContext) {
  const folded = applyFolds(history, conversation.folds)
  const compact = isCompactMode(settings) && !isMediaModel(modelId)
  // Without compact mode there is no summary, and the last messages are taken by count alone.
  // Media models always go that way.
  const summary = compact ? standingSummary(folded, conversation.summary) : undefined
  const later = besideSummary(folded, summary)
  const open = withoutWithdrawn(later)
  // At least 2, as slice(-0) would return the whole list.
  const recent = compact ? keepRecentMessages(open, historyCap) : open.slice(-Math.max(2, settings.contextCount))
  // The window has to open with a user message, and a fold counts as one. With a count of 4, u1 a1
  // u2 a2 u3 is cut to a1 u2 a2 u3 and then starts at u2. With no user message it is empty.
  const first = recent.findIndex(({ role }) => role === 'user')
  return { window: first < 0 ? [] : recent.slice(first), summarised: summary?.text, later }
}

function otherModelNames(window: HistoryMessage[], modelId: string): string[] {
  const names = window.map(message =>
    message.role === 'assistant' ? shortModelName(activeVariant(message)?.model ?? '') : '',
  )
  // Compared in lower case, so another spelling of the model's own name isn't taken for another
  // model.
  const own = shortModelName(modelId).toLowerCase()
  return [...new Set(names.filter(name => name && name.toLowerCase() !== own))]
}

/** The messages for models that make media: nothing but what was said, and the picture that "make it blue" speaks of. */
function plainMessages(window: HistoryMessage[], { flags, modelId }: MessagesContext): ProviderMessage[] {
  const messages = whatWasSaid(window, flags)
  const asked = messages.at(-1)
  if (asked?.role !== 'user' || typeof asked.content !== 'string') return messages // or it has pictures of its own
  if (!flags.vision || !isPictureModel(modelId)) return messages
  // An index into the window, not into messages, which lacks the folds. In u1 a1 u2 the slice
  // starts at a1, so only media from there on is shown again.
  const lastAnswer = window.findLastIndex(message => message.role === 'assistant' && answerText(activeVariant(message)))
  const made = [...reshownMedia(window.slice(lastAnswer)).values()].flat().filter(isPicturePart)
  return made.length > 0
    ? [...messages.slice(0, -1), { ...asked, content: [...made, { type: 'text', text: asked.content }] }]
    : messages
}

function whatWasSaid(window: HistoryMessage[], flags: TurnFlags): ProviderMessage[] {
  return window
    .filter(message => !isFold(message))
    .map(message =>
      message.role === 'user'
        ? { role: 'user', content: userMessageContent(message, { ...flags, wholeVideo: Infinity }) }
        : { role: 'assistant', content: mediaAsPlaceholders(answerText(activeVariant(message))) || noAnswerNote() },
    )
}

/** It came to its end, and was more than talk. */
function hasWorked(message: HistoryMessage): boolean {
  const answer = message.role === 'assistant' ? activeVariant(message) : undefined
  // A fold has the role user, so it never counts as work.
  return answer?.status === 'done' && !answer.capped && answer.parts.some(({ type }) => type === 'tool')
}

/** `all`: with the exchanges between them that no model reads. */
function notedMessages(
  window: HistoryMessage[],
  all: HistoryMessage[],
  { flags, answer }: MessagesContext,
): ProviderMessage[] {
  const noted = new NotedMessages(flags, flags.see ? reshownMedia(window) : new Map())
  // Only answers after the last one that worked get true below. If those at 1, 3 and 5 are answers
  // and 3 worked, 5 alone gets it; if none worked, the index is -1 and all do.
  const worked = window.findLastIndex(hasWorked)
  for (const [i, message] of window.entries()) {
    if (isFold(message)) noted.addFold(message.folded.text)
    else if (message.role === 'user') {
      // Looked up in the unfiltered list, since the window no longer holds withdrawn answers, and
      // added before the message they preceded.
      noted.addWithdrawn(withdrawnBefore(all, message))
      // The last message has no successor in the window, so the answer about to be written stands
      // in for it.
      noted.addSent(message, window[i + 1] ?? answer, message === window.at(-1))
    } else noted.addAnswer(message, i > worked)
  }
  return noted.messages
}
