/*
 * Sums up message counts from a cache that is kept by conversation id. An entry whose `updatedAt`
 * differs from the listed one is counted anew through `workOnFiles`; the totals are then made from
 * the cache.
 */
import type { ConversationIndexEntry, ConversationStats } from '../../../../shared/chat/conversation'
import { inThread } from '../../in-thread'
import type { CountWorks } from './count-messages-thread'

export interface MessageCounts {
  replies: number
  /** Sent messages by day. */
  days: Record<string, number>
}

const workOnFiles = inThread<CountWorks>(() => import('./count-messages-thread?thread-file'))

/** What the user and the models have written, over all conversations. Only those that have changed are read again. */
export class ConversationStatistics {
  private readonly known = new Map<string, { updatedAt: number; counts: MessageCounts }>()

  async of(conversations: ConversationIndexEntry[], fileOf: (id: string) => string): Promise<ConversationStats> {
    const changed = conversations.filter(({ id, updatedAt }) => this.known.get(id)?.updatedAt !== updatedAt)
    if (changed.length > 0) {
      const counted = await workOnFiles(
        'countMessages',
        changed.map(({ id }) => fileOf(id)),
      )
      // Results belong to `changed` by position. Where one is lacking, the former entry stays with
      // its old time, so that the next call asks for that file again.
      for (const [i, { id, updatedAt }] of changed.entries()) {
        const counts = counted[i]
        if (counts) this.known.set(id, { updatedAt, counts })
      }
    }
    const stats: ConversationStats = {
      conversations: conversations.length,
      userMessages: 0,
      replies: 0,
      firstAt: conversations.length > 0 ? Math.min(...conversations.map(entry => entry.createdAt)) : null,
      days: {},
    }
    // Goes by the given list, not by `known`, which may still hold conversations that are gone.
    for (const { id } of conversations) {
      const { replies = 0, days = {} } = this.known.get(id)?.counts ?? {}
      stats.replies += replies
      for (const [day, count] of Object.entries(days)) {
        stats.userMessages += count
        stats.days[day] = (stats.days[day] ?? 0) + count
      }
    }
    return stats
  }
}
