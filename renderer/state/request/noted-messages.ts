import type { AgentNoteView } from '../../../shared/agents'
import { wordsInChat } from '../../../shared/basics/word-count'
import {
  type AnswerMessage,
  activeVariant,
  type Message,
  type MessageVariant,
  type SentMessage,
} from '../../../shared/chat/conversation'
import { ownNote } from '../../../shared/model-texts/own-notes'
import { sentNote } from '../../../shared/model-texts/sent-note'
import { textBlock } from '../../../shared/model-texts/text-block'
import type { ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import { allAnswers } from '../conversations/message-parts'
import { answerText, mediaAsPlaceholders, noAnswerNote } from './answer-text'
import { honestyNote } from './honesty-note'
import {
  changesLeft,
  doneOutside,
  filesMade,
  listNote,
  tasksPlanned,
  turnActivityNote,
  workBegun,
} from './turn-activity'
import type { TurnFlags } from './turn-flags'
import { unfinishedAnswer } from './unfinished-answer'
import { userMessageContent } from './user-content'

/**
 * A conversation as the model reads it: what was said, and with it what the program has to note, such as when it was said
 * and what else was done. The notes on an answer stand before the user's next words.
 */
export class NotedMessages {
  readonly messages: ProviderMessage[] = []
  private pending: Pending = {}
  private lastAnswer = ''
  /** How the last answer ended before its time. */
  private end: (string | false)[] = []

  constructor(
    private readonly flags: TurnFlags,
    /** Media that the model is shown again, by the answer that made them. */
    private readonly shownAgain: ReadonlyMap<string, ContentPart[]>,
  ) {}

  /** A part of the conversation that the user had summarised. */
  addFold(text: string): void {
    this.pending = { fold: `${this.pending.fold ?? ''}${summaryBlock(foldedPart, text)}\n\n` }
  }

  addWithdrawn(answers: MessageVariant[]): void {
    this.pending = { ...this.pending, withdrawn: withdrawnNote(answers) }
  }

  /** `isLast`: it is the message to answer. */
  addSent(message: SentMessage, answer: Message | undefined, isLast: boolean): void {
    const { text, notice, scheduled } = message
    const news = notice && ownNote(isLast ? agentNewsNote : earlierNews(notice.items))
    const content = userMessageContent({ ...message, text: news ?? text }, this.flags)
    const byTimer = scheduled !== undefined && scheduled.kind !== 'loop' // that begins with the user's own message
    const more = [wordsInChat(text, this.lastAnswer), ...this.end].filter(Boolean).join('; ')
    const sent = sentNote(timeOf(message, isLast), byTimer, more)
    const others = otherAnswersNotes(message, answer)
    this.messages.push({ role: 'user', content: withPending(content, { ...this.pending, others, sent }) })
    this.pending = {}
  }

  /** `isLatestWork`: later answers that came to their end were only talk. */
  addAnswer(message: AnswerMessage, isLatestWork: boolean): void {
    const variant = activeVariant(message)
    if (!variant) return
    this.lastAnswer = mediaAsPlaceholders(answerText(variant))
    const text = this.lastAnswer + turnActivityNote(variant, { tools: false })
    const isStopped = variant.status === 'stopped' && !variant.interrupted
    this.end = [isStopped && 'the user had stopped you', isBrokenOff(variant) && goesOn]
    const instead = isStopped ? translate('[用户停下了这一轮]') : turnActivityNote(variant).trim() || noAnswerNote()
    const isUnfinished = variant.status !== 'done' || variant.capped !== undefined
    const unfinished = isLatestWork && isUnfinished && { _unfinished: unfinishedAnswer(variant) }
    this.messages.push({ role: 'assistant', content: text || instead, ...unfinished })
    this.pending = { fold: this.pending.fold, note: honestyNote(variant), media: this.shownAgain.get(message.id) }
  }
}

/** What goes before the next message of the user, where a model reads it last. */
interface Pending {
  sent?: string
  fold?: string
  note?: string
  withdrawn?: string
  others?: string[]
  media?: ContentPart[]
}

function withPending(
  content: string | ContentPart[],
  { fold = '', note, withdrawn, others = [], sent = '', media = [] }: Pending,
): string | ContentPart[] {
  const notes = [note, withdrawn, ...others].map(one => (one ? `${ownNote(one)}\n\n` : ''))
  const before = fold + notes.join('') + sent
  if (typeof content === 'string') {
    return media.length ? [...media, { type: 'text', text: before + content }] : before + content
  }
  const [first, ...rest] = content
  const opening: ContentPart[] = first?.type === 'text' ? [{ ...first, text: before + first.text }] : []
  return [...media, ...opening, ...rest]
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

/** What is left of answers that the model doesn't read: those to other versions of the message, and other variants. */
function otherAnswersNotes({ versions = [], doneBefore = [] }: SentMessage, answer: Message | undefined): string[] {
  const variants = answer?.role === 'assistant' ? answer.variants.filter(one => one !== activeVariant(answer)) : []
  const others = [...allAnswers(versions.flat()), ...variants]
  return [
    ...doneBefore,
    listNote(
      translate('[Tavrin: 记录，不是用户写的：这条消息不止回答过一次。其他回答改过的文件没有还原，不要再改一遍：'),
      changesLeft(others),
    ),
    listNote(
      translate('[Tavrin: 记录，不是用户写的：这条消息的其他回答里做过这些文件，用户按旁边的 ‹ › 就能翻到：'),
      filesMade(others),
    ),
    ...doneForGood(others),
    listNote(
      translate('[Tavrin: 记录，不是用户写的：这条消息之前的回答中途出错了。它派出去的这些工作还算数，不要再派一遍：'),
      workBegun(variants.filter(({ status }) => status === 'error')),
    ),
  ]
}

/** Nothing takes it back, and whoever is asked again would do it again. */
export function doneForGood(others: MessageVariant[]): string[] {
  return [
    listNote(
      translate(
        '[Tavrin: 记录，不是用户写的：这条消息的其他回答在网站、应用和工具服务器上做过这些。下过的单、订好的、发出去的和删掉的都还算数：要再做哪一件，先看看那边现在是什么样：',
      ),
      doneOutside(others),
    ),
    listNote(
      translate(
        '[Tavrin: 记录，不是用户写的：这条消息的其他回答里建过这些定时任务，用户没删的话就还在，不要再建一遍。要改就用 scheduled_task_update：',
      ),
      tasksPlanned(others),
    ),
  ].filter(Boolean)
}

/** What was done in withdrawn answers is all that a model reads of them. Empty where nothing was. */
export function withdrawnNote(answers: MessageVariant[]): string {
  return listNote(
    translate(
      '[Tavrin: 记录，不是用户写的：在这之前还有问题的回答被服务商撤回了，问和答都不在这里。那时做过的这些还算数，不要再做一遍：',
    ),
    [changesLeft, filesMade, doneOutside, tasksPlanned, workBegun].flatMap(done => done(answers)),
  )
}

/** Stands for the user's words where the program has the model go on. Only this very text is ours, whatever a chat holds. */
export const agentNewsNote =
  '[Tavrin: news from your background tasks (sub-agents, commands, monitors) — this is not a message from the user. Carry on with the task with it, and tell the user what it means for them.]'

/** It was written for that one turn; what the news said is no longer there. */
function earlierNews(items: AgentNoteView[]): string {
  const lines = items.map(({ label, agent, kind }) => `"${label}" (${agent}): ${kind}`)
  return listNote("[Tavrin: you were given your background tasks' news here (task_output reads a report again):", lines)
}

const foldedPart =
  "A part of this conversation, summarised at the user's request (its original messages are not included):"

export function summaryBlock(heading: string, text: string): string {
  return textBlock('conversation_summary', `${heading}\n\n${text}`)
}
