import type { ChatRequest } from '../../../shared/chat/chat'
import { lastUserText } from '../../models'

/** Who has begun a request: the user, a timer, or the program for the news that there was. */
export type Cause = 'user' | 'timer' | 'news'

export function causeOf({ cronId, messages }: ChatRequest): Cause {
  if (cronId) return 'timer'
  return deliversNews(lastUserText(messages)) ? 'news' : 'user'
}

/** The page's own message that background work has news. */
export function deliversNews(message: string): boolean {
  return /\[Tavrin: (?:\(\w+\) )?(news from your background tasks|sub-agents working in the background have news)/.test(
    message,
  )
}
