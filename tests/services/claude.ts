/*
 * Refuses requests that break the rules below, and prepares the answers to the others.
 * `claudeRefuses` names the first rule broken, or answers false. `claudeWire` hashes the
 * conversation so far and hands the hash to `messagesWire` as the signature; when a thought comes
 * back, the hash of what stands before it has to be the same. `earlier` is shared by all requests
 * while the module lives, and `claudeWire` fills it, so gaps between thoughts can be judged only
 * for answers made in the same process.
 */
import { createHash } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import type { Wire } from './answer'
import type { FailureName } from './failures'
import { messagesWire } from './messages'

/** What is particular to the newest Claude models, at their maker's as at relays. */

interface Block {
  type: string
  [field: string]: unknown
}

/**
 * The checks filter `content` as a list of blocks, so a message whose content is a plain string
 * doesn't fit.
 */
interface ClaudeBody {
  model: string
  system?: unknown
  tools?: { type?: string; name?: string }[]
  messages: { role: string; content: Block[] }[]
  max_tokens: number
  output_config?: { effort?: string }
  thinking?: { type: string; display?: string; block_binding?: { prefix_mismatch_behavior: string } }
  tool_choice?: { type: string }
  temperature?: number
}

const isThought = ({ type }: Block) => /^(redacted_)?thinking$/.test(type)

/** The signature of a thought tells what stood before it, apart from other thoughts and the marks for the cache. */
function sealOf({ system, tools, messages }: Pick<ClaudeBody, 'system' | 'tools' | 'messages'>): string {
  // A message stays in the hash even when its thoughts were all it had. So thoughts may go without
  // changing later signatures, but messages may not.
  const before = messages.map(({ role, content }) => [role, content.filter(block => !isThought(block))])
  // The replacer drops `cache_control` at any depth, so the marks can move between requests. The
  // order of fields still counts, as `JSON.stringify` keeps it.
  const text = JSON.stringify([system, tools, before], (name, value) => (name === 'cache_control' ? undefined : value))
  return createHash('sha256').update(text).digest('hex')
}

/** Signatures by the one after them. */
const earlier = new Map<unknown, unknown>()

/** The oldest thoughts may be left out, or the newest, but none in between. */
function isUnbroken(messages: ClaudeBody['messages']): boolean {
  const signatures = signaturesIn(messages)
  // With answers signed A, B and C in turn, B and C pass, and so do A and B. A and C fail, because
  // `earlier` has B before C. The first one is free, since older thoughts may be gone.
  return signatures.every((signature, i) => i === 0 || earlier.get(signature) === signatures[i - 1])
}

function signaturesIn(messages: ClaudeBody['messages']): unknown[] {
  const thoughts = messages.flatMap(({ content }) => content.filter(isThought))
  // Thoughts of one answer share its signature, and the set keeps one of each in the order of the
  // conversation.
  return [...new Set(thoughts.map(({ signature }) => signature))]
}

/** The service's own tools that the model has called in its last answer, and that haven't run yet. */
function openCalls(messages: ClaudeBody['messages']): Block[] {
  const blocks = messages.flatMap(({ content }) => content)
  // Results are looked for in all messages, as one may stand in a later answer than its call.
  return blocks.filter(({ type, id }) => type === 'server_tool_use' && !blocks.some(block => block.tool_use_id === id))
}

/** What the models take of `thinking`, beside "adaptive". */
const thinkingTypes: Record<string, string> = { 'claude-haiku-5-5': 'disabled' }

/**
 * From least to most: `claudeRefuses` compares places in this list, so a new effort has to go
 * where its strength belongs.
 */
const efforts = ['low', 'medium', 'high', 'xhigh', 'max']

/**
 * All results have to be in the very next message. An answer without calls passes, and one with
 * calls at the end of the list doesn't.
 */
function areAnswered(answer: Block[], next: Block[] = []): boolean {
  const calls = answer.filter(({ type }) => type === 'tool_use')
  return calls.every(({ id }) => next.some(block => block.tool_use_id === id))
}

export function claudeRefuses(body: ClaudeBody, headers: IncomingHttpHeaders): FailureName | false {
  const { model, messages, tools = [], thinking, output_config, tool_choice, temperature, max_tokens } = body
  const effort = output_config?.effort ?? 'medium'
  // The negation also catches a request without `max_tokens`.
  if (headers['anthropic-version'] !== '2023-06-01' || !(max_tokens <= 128_000)) return 'request'
  if (temperature !== undefined) return 'sampling'
  if (['any', 'tool'].includes(tool_choice?.type ?? '')) return 'forcedTool'
  if (messages.at(-1)?.role === 'assistant') return 'prefill'
  // For a model that isn't in `thinkingTypes` the second entry is undefined, which leaves
  // "adaptive" alone.
  if (thinking && !['adaptive', thinkingTypes[model]].includes(thinking.type)) return 'thinkingType'
  // Without thinking, places 0 to 2 are allowed, so "high" passes and "xhigh" is refused.
  if (!efforts.includes(effort) || (thinking?.type === 'disabled' && efforts.indexOf(effort) > 2)) return 'effort'
  const binding = thinking?.block_binding
  // A missing header becomes the text "undefined", which doesn't contain the name either.
  if (binding && !String(headers['anthropic-beta']).includes('thinking-binding-controls-2026-08-01'))
    return 'blockBinding'
  if (messages.some(({ content }, i) => !areAnswered(content, messages[i + 1]?.content))) return 'callResult'
  const open = openCalls(messages)
  // The request can't end with an answer of the model here, as `prefill` was refused above. So
  // `next` is the user's message and `last` the one before it; with a single message `next` is
  // undefined, and no open call may run.
  const [last, next] = messages.slice(-2)
  // An open call waits rightly only while the user's own tools are being answered: the last
  // message holds nothing but results, and the call stands in the answer just before. `includes`
  // compares objects, which works because `openCalls` returns the blocks of the request
  // themselves.
  const mayRun =
    next?.content.every(({ type }) => type === 'tool_result') && open.every(call => last?.content.includes(call))
  if (open.length > 0 && !mayRun) return 'serverCall'
  if (open.some(call => !tools.some(({ name }) => name === call.name))) return 'serverTool'
  // Each thought is checked against the messages before its own: one in message 3 against messages
  // 0 to 2, which were the whole request when it was made.
  const isBound = messages.every(({ content }, i) =>
    content.every(
      block => !isThought(block) || block.signature === sealOf({ ...body, messages: messages.slice(0, i) }),
    ),
  )
  // With "drop_block" the request passes in spite of thoughts that don't fit. Otherwise either
  // fault, a wrong hash or a gap, gives the same refusal.
  return !(isBound && isUnbroken(messages)) && binding?.prefix_mismatch_behavior !== 'drop_block' && 'boundThought'
}

export function claudeWire({ model, tools = [], thinking, ...body }: ClaudeBody): Wire {
  const signature = sealOf({ ...body, tools })
  // The last signature in the request becomes the one before this answer, or undefined if there
  // was none. The hash leaves thoughts out, so two requests that differ only in these share a key,
  // and the later one overwrites it.
  earlier.set(signature, signaturesIn(body.messages).at(-1))
  // A tool with a `type` counts as the service's own. Each call still open gets an empty result
  // under its own id, such as a `web_fetch_tool_result` for `web_fetch`, so it is no longer open
  // once the answer is sent back.
  return messagesWire(model, {
    signature,
    showsThoughts: thinking?.display === 'summarized',
    ownTools: tools.flatMap(({ type, name }) => (type && name ? name : [])),
    found: openCalls(body.messages).map(({ id, name }) => ({
      type: `${name}_tool_result`,
      tool_use_id: id,
      content: [],
    })),
  })
}
