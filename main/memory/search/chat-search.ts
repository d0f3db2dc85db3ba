import { type ConversationStore, giveWay, inThread } from '../../shell'
import type { ChatWorks } from './chat-thread'
import type { ChatSearchResult, OpenedChat } from './search-chats'

/** Chats hold what strangers wrote. */
export const workOnChats = inThread<ChatWorks>(() => import('./chat-thread?thread-file'))

/** Finds and reads earlier conversations. Incognito ones and the one that asks, `current`, don't exist for it. */
export class ChatSearch {
  constructor(private readonly conversations: ConversationStore) {}

  /** Without keywords the newest, with a date all that were last written in then. */
  async search(keywords: string, current?: string, signal?: AbortSignal): Promise<ChatSearchResult> {
    const listed = this.conversations.listConversations()
    await giveWay() // to put ten thousand in order takes a while, and so does handing them over
    const chats = listed.flatMap(({ id, updatedAt }) => {
      const content = id === current ? null : this.conversations.contentOf(id)
      return content ? { updatedAt, content } : []
    })
    return workOnChats('searchChats', { chats, keywords }, signal)
  }

  /** With a query, the places that have its words, also in the files. */
  async open(id: string, current?: string, query = '', signal?: AbortSignal): Promise<OpenedChat | null> {
    const content = id === current ? null : this.conversations.contentOf(id)
    return content ? workOnChats('openChat', { content, query }, signal) : null
  }
}
