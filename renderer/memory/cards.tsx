import type { ToolCard } from '../content/steps/tool-card'
import { onFirstUse } from '../kit/on-first-use'

const MemoryToolStep = onFirstUse(() => import('./steps/MemoryToolStep'), 'MemoryToolStep')
const ChatSearchStep = onFirstUse(() => import('./steps/ChatSearchStep'), 'ChatSearchStep')

export const memoryCards: ToolCard[] = [
  { tools: ['memory_view', 'memory_edit'], draw: part => <MemoryToolStep key={part.id} part={part} /> },
  { tools: ['search_chats'], draw: part => <ChatSearchStep key={part.id} part={part} /> },
]
