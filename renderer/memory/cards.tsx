/*
 * Ties the memory tools' names to the components that draw their steps, each fetched by a dynamic
 * import on first use.
 */
import { plainCard, type ToolCard } from '../content/steps/tool-card'
import { onFirstUse } from '../kit/on-first-use'

const MemoryToolStep = onFirstUse(() => import('./steps/MemoryToolStep'), 'MemoryToolStep')
const ChatSearchStep = onFirstUse(() => import('./steps/ChatSearchStep'), 'ChatSearchStep')

export const memoryCards: ToolCard[] = [
  plainCard(['memory_view', 'memory_edit'], MemoryToolStep),
  plainCard(['search_chats'], ChatSearchStep),
]
