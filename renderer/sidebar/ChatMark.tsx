/*
 * Works out one mark for a group of chats and draws it: a spinner for busy, a labelled dot or
 * nothing otherwise.
 */
import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { chatWaits, useStore } from '../state'
import './ChatMark.css'

type Mark = 'waiting' | 'busy' | 'unseen'

/** What a row says of its chats: the most urgent of it. */
export function useChatMark(chats: readonly ConversationIndexEntry[]): Mark | null {
  // The order is the rank: a chat that streams and also waits counts as waiting. Waiting and
  // streaming come from the store, `unseen` from the entries passed in.
  return useStore(state => {
    if (chats.some(({ id }) => chatWaits(state, id))) return 'waiting'
    if (chats.some(({ id }) => id in state.streaming)) return 'busy'
    return chats.some(({ unseen }) => unseen) ? 'unseen' : null
  })
}

export function ChatMark({ mark }: { mark: Mark | null }) {
  if (mark === null) return null
  if (mark === 'busy') return <span className="spin" />
  const says = translate(mark === 'waiting' ? '等你确认' : '有新消息')
  return <span className="waits" role="img" aria-label={says} title={says} />
}
