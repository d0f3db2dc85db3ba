import { render } from '@testing-library/react'
import { newVariant, type ToolPart } from '../../shared/chat/conversation'
import { preloadAll } from '../kit/on-first-use'
import { getStoreState, setStoreState } from '../state'
import { drawTool } from './tool-cards'

await preloadAll()

export function call(name: string, args: object | string, more: Partial<ToolPart> = {}): ToolPart {
  const text = typeof args === 'string' ? args : JSON.stringify(args)
  return { type: 'tool', id: 'call', name, args: text, status: 'done', startedAt: 0, ...more }
}

/** Opens a chat whose answer holds these calls, and draws the first by the card of its tool. */
export function showCall(...parts: [ToolPart, ...ToolPart[]]) {
  const variant = { ...newVariant('model', 'Service'), status: 'done' as const, parts }
  const message = { id: 'answer', role: 'assistant' as const, createdAt: 0, variants: [variant] }
  const conversation = { id: 'chat', title: '', createdAt: 0, updatedAt: 0, folders: ['/desk'], messages: [] }
  setStoreState(() => ({
    currentId: 'chat',
    cache: { chat: { ...conversation, messages: [message], modelRef: {} as never } },
  }))
  const draw = (part: ToolPart) =>
    drawTool(part, { message, variant, streaming: false, isLast: true, busy: false, idPrefix: 'a', renderTool: draw })
  const view = render(draw(parts[0]))
  return { ...view, redraw: (part: ToolPart) => view.rerender(draw(part)) }
}

/** What the line of a call says, from left to right. */
export const line = () => ['.verb', '.detail', '.st'].map(place => document.querySelector(place)?.textContent ?? '')

/** The call as the chat keeps it. */
export function keptMeta(convId = 'chat') {
  const message = getStoreState().cache[convId]?.messages[0]
  const part = message?.role === 'assistant' ? message.variants[0]?.parts[0] : undefined
  return part?.type === 'tool' ? part.meta : undefined
}
