import { type ConversationStore, giveWay, inThread } from '../../shell'
import type { ChatWorks } from './chat-thread'
import type { ChatSearchResult, Limits, OpenedChat } from './search-chats'

/** Chats hold what strangers wrote. */
export const workOnChats = inThread<ChatWorks>(() => import('./chat-thread?thread-file'))

/** Who asks, and what they may know. */
export interface Searcher {
  /** The conversation that asks doesn't exist for it, nor do incognito ones. */
  current?: string | undefined
  limits: Limits
  signal?: AbortSignal | undefined
}

/** Finds and reads earlier conversations. */
export class ChatSearch {
  constructor(private readonly conversations: ConversationStore) {}

  /** Without keywords the newest, with a date all that were last written in then. */
  async search(keywords: string, { current, limits, signal }: Searcher): Promise<ChatSearchResult> {
    const listed = this.conversations.listConversations()
    await giveWay() // to put ten thousand in order takes a while, and so does handing them over
    const chats = listed.flatMap(({ id, updatedAt }) => {
      const content = id === current ? null : this.conversations.contentOf(id)
      return content ? { updatedAt, content } : []
    })
    return workOnChats('searchChats', { chats, keywords, limits }, signal)
  }

  /** With a query, the places that have its words, also in the files. */
  async open(id: string, query: string, { current, limits, signal }: Searcher): Promise<OpenedChat | null> {
    const content = id === current ? null : this.conversations.contentOf(id)
    return content ? workOnChats('openChat', { content, query, limits }, signal) : null
  }
}
