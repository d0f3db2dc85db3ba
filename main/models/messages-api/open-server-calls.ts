import type { AssistantMessage, ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import { textPart } from '../../../shared/models/provider-messages'
import type { ToolDeclaration } from '../../../shared/tools/tool'
import { isBoundThought } from '../messages'

/**
 * A model may call a web tool of its service beside ours. The service runs that once ours are back, and puts the result
 * first in the next answer. Until then it refuses whatever stands behind our results.
 */

/** The calls of the service's own tools that have no result in the answer itself. */
function openCallsIn({ _blocks = [] }: AssistantMessage) {
  const ended = _blocks.map(block => block.tool_use_id)
  return _blocks.filter(({ type, id }) => type === 'server_tool_use' && !ended.includes(id))
}

/** The service still has to run a call of the last answer: the user's words have to wait for the next request. */
export function awaitsServerCall(messages: readonly ProviderMessage[]): boolean {
  const at = messages.findLastIndex(({ role }) => role === 'assistant')
  const last = messages[at]
  return last?.role === 'assistant' && openCallsIn(last).length > 0 && messages.slice(at + 1).every(isOurs)
}

const isOurs = (message: ProviderMessage) => message.role === 'tool' || (message.role === 'user' && message._tavrin)

/** Puts our notes and pictures into the last result, and leaves out the calls that won't be run any more. */
export function settleServerCalls(
  messages: readonly ProviderMessage[],
  tools: readonly ToolDeclaration[],
): ProviderMessage[] {
  const starts = [0, ...messages.flatMap(({ role }, i) => (role === 'assistant' ? [i] : []))]
  return starts.flatMap((start, i) => {
    const end = starts[i + 1] ?? messages.length
    return settleAnswer(messages.slice(start, end), messages[end], tools)
  })
}

/** `next` is the answer after it. */
function settleAnswer(
  [answer, ...behind]: ProviderMessage[],
  next: ProviderMessage | undefined,
  tools: readonly ToolDeclaration[],
): ProviderMessage[] {
  if (!answer) return []
  const open = answer.role === 'assistant' ? openCallsIn(answer) : []
  if (answer.role !== 'assistant' || open.length === 0) return [answer, ...behind]
  const results = behind.filter(({ role }) => role === 'tool')
  const notes = behind.filter(({ role }) => role !== 'tool')
  const last = results.at(-1)
  const isRun =
    next?.role === 'assistant' && next._blocks?.some(block => open.some(({ id }) => id === block.tool_use_id))
  const isOffered = open.every(({ name }) => tools.some(tool => tool.type !== 'function' && tool.name === name))
  const willRun = !next && isOffered && notes.every(isOurs) && (last !== undefined || notes.length === 0)
  if (!isRun && !willRun) return [withoutCalls(answer, open), ...behind]
  if (!last || notes.length === 0) return [answer, ...behind]
  const content = [last, ...notes].flatMap(partsOf)
  return [answer, ...results.slice(0, -1), { ...last, content } as ProviderMessage]
}

function withoutCalls(answer: AssistantMessage, calls: object[]): AssistantMessage {
  const blocks = answer._blocks?.filter(block => !calls.includes(block)) ?? []
  const end = blocks.findLastIndex(block => !isBoundThought(block)) // no answer may end with one
  return { ...answer, _blocks: blocks.slice(0, end + 1) }
}

function partsOf({ content }: ProviderMessage): ContentPart[] {
  return typeof content === 'string' ? [textPart(content)] : (content ?? [])
}
