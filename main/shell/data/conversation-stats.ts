/*
 * Adds up messages, replies and days into one object, which `count` changes in place. Each call
 * reads and parses the files anew.
 */
import { readFile } from 'node:fs/promises'
import type { Conversation, ConversationIndexEntry, ConversationStats } from '../../../shared/conversation'
import { dayKey } from '../../../shared/format'
import { conversationShape } from './conversation-shape'

/** Reads one file after the other, so that the program goes on answering meanwhile. */
export async function conversationStats(
  conversations: ConversationIndexEntry[],
  fileOf: (id: string) => string,
): Promise<ConversationStats> {
  // `Math.min` of nothing is Infinity, so an empty list gets null instead.
  const stats: ConversationStats = {
    conversations: conversations.length,
    userMessages: 0,
    replies: 0,
    firstAt: conversations.length > 0 ? Math.min(...conversations.map(entry => entry.createdAt)) : null,
    days: {},
  }
  for (const { id } of conversations) {
    try {
      const conversation = conversationShape(JSON.parse(await readFile(fileOf(id), 'utf8')))
      if (conversation) count(conversation, stats)
    } catch {
      // A damaged file has nothing to count.
    }
  }
  return stats
}

function count(conversation: Conversation, stats: ConversationStats): void {
  for (const message of conversation.messages) {
    if (message.role === 'assistant') {
      stats.replies += message.variants.length
      continue
    }
    // A message without a time of its own falls on the day its conversation was created. Replies
    // have no day: an answer with three variants adds 3 to `replies` and nothing here.
    const day = dayKey(message.createdAt ?? conversation.createdAt)
    stats.userMessages++
    stats.days[day] = (stats.days[day] ?? 0) + 1
  }
}
