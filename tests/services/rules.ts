import type { ProviderMessage } from '../../shared/models/provider-messages'
import type { FunctionTool } from '../../shared/tools/tool'
import type { FailureName } from './failures'
import type { ChatBody } from './model'

/** What real services refuse in chat completions, each rule alone. `habits` tells which models have which. */
export type Rule = (body: ChatBody) => FailureName | false

/** The first of these that a request breaks. */
export function breaks(body: ChatBody, rules: Rule[]): FailureName | false {
  return rules.map(rule => rule(body)).find(Boolean) ?? false
}

export const callsAnswered: Rule = ({ messages }) => {
  const open = new Set<string>()
  for (const message of messages) {
    if (message.role === 'tool' ? !open.delete(message.tool_call_id) : open.size > 0) return 'callResult'
    if (message.role === 'assistant') for (const { id } of message.tool_calls ?? []) open.add(id)
  }
  return open.size > 0 && 'callResult'
}

export const toolsNamed: Rule = ({ tools }) => {
  const names = functionsOf(tools).map(({ name }) => name)
  const areNamed = names.every((name, i) => /^[a-z_][\w-]{2,63}$/i.test(name) && names.indexOf(name) === i)
  return !(areNamed && names.length <= 128) && 'toolForm'
}

/** No `type` beside `anyOf`, and one schema for all items. */
export const schemasPlain: Rule = ({ tools }) =>
  !functionsOf(tools).every(tool => isPlain(tool.parameters)) && 'toolForm'

function functionsOf(tools: unknown = []) {
  return (tools as FunctionTool[]).map(tool => tool.function)
}

function isPlain(schema: unknown): boolean {
  if (typeof schema !== 'object' || schema === null) return true
  const { type, anyOf, items } = schema as Record<string, unknown>
  return !(type && anyOf) && !Array.isArray(items) && Object.values(schema).every(isPlain)
}

export const depths =
  (...known: string[]): Rule =>
  ({ reasoning_effort, reasoning }) => {
    const depth = reasoning_effort ?? (reasoning as { effort?: string } | undefined)?.effort
    return depth !== undefined && !known.includes(String(depth)) && 'depth'
  }

/** Fields that a service doesn't have, or has only one value for. */
export const without =
  (fields: string[], failure: FailureName = 'unknownField'): Rule =>
  body =>
    fields.some(field => field in body) && failure

export const blind: Rule = ({ messages }) => JSON.stringify(messages).includes('"type":"image_url"') && 'vision'

export const picturesInside: Rule = ({ messages }) =>
  JSON.stringify(messages).includes('"image_url":{"url":"http') && 'pictureAddress'

/** Which tools may be chosen for the model: "auto", "none", "required" or "named". */
export const choices =
  (...known: string[]): Rule =>
  ({ tool_choice = 'auto' }) =>
    !known.includes(typeof tool_choice === 'string' ? tool_choice : 'named') && 'toolChoice'

export const freeWhileThinking: Rule = body => !isSilent(body) && choices('auto', 'none')(body)

export const silentAlone: Rule = body => body.reasoning_effort !== undefined && isSilent(body) && 'depth'

const isSilent = ({ reasoning_effort, thinking }: ChatBody) =>
  reasoning_effort === 'none' || (thinking as { type?: string } | undefined)?.type === 'disabled'

/** Its thinking has to stand in each earlier answer. */
export const thoughtsBack: Rule = ({ messages }) => messages.some(isThoughtless) && 'noThought'

export const thoughtsBesideTools: Rule = body => body.tools !== undefined && thoughtsBack(body)

const isThoughtless = (message: ProviderMessage) => message.role === 'assistant' && !message.reasoning_content
