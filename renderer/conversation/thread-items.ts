import type { Conversation, Message, MessageFold, RunningSummary } from '../../shared/chat/conversation'
import { shownSummary } from '../state'

/** What the thread draws: messages, and the marks of summaries that the model gets in their place. */
export type ThreadItem = MessageItem | FoldItem | SummaryItem

export interface MessageItem {
  kind: 'msg'
  message: Message
  /** Replaced by a summary, and shown because the user opened it. */
  folded: boolean
  /** The conversation's last message. */
  last: boolean
}

export interface FoldItem {
  kind: 'fold'
  fold: MessageFold
  open: boolean
}

export interface SummaryItem {
  kind: 'summary'
  summary: RunningSummary
}

type Source = Pick<Conversation, 'messages' | 'folds' | 'summary'>

export function threadItems(source: Source, openFolds: ReadonlySet<string>): ThreadItem[] {
  const { messages, folds = [] } = source
  const summary = shownSummary(source)
  const items: ThreadItem[] = []
  const lastId = messages.at(-1)?.id
  const markSummary = (id: string) => {
    if (summary && summary.upTo === id && id !== lastId) items.push({ kind: 'summary', summary })
  }
  const addMessage = (message: Message, folded: boolean) => {
    items.push({ kind: 'msg', message, folded, last: message.id === lastId })
    markSummary(message.id)
  }
  let next = 0
  for (const [i, message] of messages.entries()) {
    if (i < next) continue
    const fold = folds.find(({ from }) => from === message.id)
    const end = fold ? messages.findIndex(({ id }, at) => at >= i && id === fold.to) : -1
    if (!fold || end < 0) {
      addMessage(message, false)
      continue
    }
    const open = openFolds.has(fold.id)
    items.push({ kind: 'fold', fold, open })
    if (open) for (const inside of messages.slice(i, end + 1)) addMessage(inside, true)
    else markSummary(fold.to)
    next = end + 1
  }
  return items
}

/** The fold that hides a message, if any. */
export function foldOver({ messages, folds = [] }: Source, msgId: string): MessageFold | undefined {
  const placeOf = (wanted: string) => messages.findIndex(({ id }) => id === wanted)
  const place = placeOf(msgId)
  return folds.find(({ from, to }) => placeOf(from) >= 0 && placeOf(from) <= place && place <= placeOf(to))
}

/** So many items are compared and drawn as one. */
const groupSize = 40

/**
 * The items in groups, of which those without a change are the very same as before: a thread of thousands of messages
 * goes through one group only when a word is added to its end.
 */
export function groupItems(items: ThreadItem[], before: ThreadItem[][]): ThreadItem[][] {
  const groups: ThreadItem[][] = []
  for (let start = 0; start < items.length; start += groupSize) {
    const group = items.slice(start, start + groupSize)
    const old = before[groups.length]
    const same = old?.length === group.length && group.every((item, i) => isSameItem(item, old[i]))
    groups.push(same ? old : group)
  }
  return groups
}

/** Items are made anew each time; what they hold is not. */
export function isSameItem(one: ThreadItem, other: ThreadItem | undefined): boolean {
  const members = Object.entries(one)
  return other !== undefined && members.every(([name, value]) => Reflect.get(other, name) === value)
}
