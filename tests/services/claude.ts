import { createHash } from 'node:crypto'
import type { Wire } from './answer'
import type { FailureName } from './failures'
import { messagesWire } from './messages'

/** What is particular to the newest Claude models, at their maker's as at relays. */

interface Block {
  type: string
  [field: string]: unknown
}

interface ClaudeBody {
  model: string
  system?: unknown
  tools?: { type?: string; name?: string }[]
  messages: { role: string; content: Block[] }[]
  thinking?: { type: string; display?: string; block_binding?: { prefix_mismatch_behavior: string } }
  tool_choice?: { type: string }
  temperature?: number
}

const isThought = ({ type }: Block) => /^(redacted_)?thinking$/.test(type)

/** The signature of a thought tells what stood before it, apart from other thoughts and the marks for the cache. */
function sealOf({ system, tools, messages }: Pick<ClaudeBody, 'system' | 'tools' | 'messages'>): string {
  const before = messages.map(({ role, content }) => [role, content.filter(block => !isThought(block))])
  const text = JSON.stringify([system, tools, before], (name, value) => (name === 'cache_control' ? undefined : value))
  return createHash('sha256').update(text).digest('hex')
}

/** The service's own tools that the model has called in its last answer, and that haven't run yet. */
function openCalls(messages: ClaudeBody['messages']): Block[] {
  const blocks = messages.flatMap(({ content }) => content)
  return blocks.filter(({ type, id }) => type === 'server_tool_use' && !blocks.some(block => block.tool_use_id === id))
}

export function claudeRefuses(body: ClaudeBody, beta: unknown): FailureName | false {
  const { messages, tools = [], thinking, tool_choice, temperature } = body
  if (temperature !== undefined) return 'sampling'
  if (['any', 'tool'].includes(tool_choice?.type ?? '')) return 'forcedTool'
  if (messages.at(-1)?.role === 'assistant') return 'prefill'
  if (thinking && thinking.type !== 'adaptive') return 'thinkingType'
  const binding = thinking?.block_binding
  if (binding && !String(beta).includes('thinking-binding-controls-2026-08-01')) return 'blockBinding'
  const open = openCalls(messages)
  const [last, next] = messages.slice(-2)
  const mayRun =
    next?.content.every(({ type }) => type === 'tool_result') && open.every(call => last?.content.includes(call))
  if (open.length > 0 && !mayRun) return 'serverCall'
  if (open.some(call => !tools.some(({ name }) => name === call.name))) return 'serverTool'
  const isBound = messages.every(({ content }, i) =>
    content.every(
      block => !isThought(block) || block.signature === sealOf({ ...body, messages: messages.slice(0, i) }),
    ),
  )
  return !isBound && binding?.prefix_mismatch_behavior !== 'drop_block' && 'boundThought'
}

export function claudeWire({ model, tools = [], thinking, ...body }: ClaudeBody): Wire {
  return messagesWire(model, {
    signature: sealOf({ ...body, tools }),
    showsThoughts: thinking?.display === 'summarized',
    ownTools: tools.flatMap(({ type, name }) => (type && name ? name : [])),
    found: openCalls(body.messages).map(({ id, name }) => ({
      type: `${name}_tool_result`,
      tool_use_id: id,
      content: [],
    })),
  })
}
