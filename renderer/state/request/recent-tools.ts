import { activeVariant, type Message, type ToolPart } from '../../../shared/conversation'

/** Tools of the last answers, newest first. */
function recentTools(messages: Message[]): ToolPart[] {
  return messages
    .slice(-12)
    .reverse()
    .flatMap(message => (message.role === 'assistant' ? (activeVariant(message)?.parts ?? []).toReversed() : []))
    .filter(part => part.type === 'tool')
}

/** Tools of the user's own servers that the model has used lately: they are offered at once, not only on demand. */
export function recentMcpTools(messages: Message[]): string[] {
  const used = recentTools(messages).filter(({ name, status }) => status === 'done' && name.startsWith('mcp__'))
  return [...new Set(used.map(({ name }) => name))].slice(0, 12)
}

export function usedComputerRecently(messages: Message[]): boolean {
  return recentTools(messages).some(({ meta }) => meta?.kind === 'computer')
}
