import { lookUp } from '../../../shared/basics/look-up'
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { ToolName } from '../../../shared/tools/tool-facts'
import type { Turn } from '../../chat'
import { appendUserText } from '../../models'
import { fillMissingToolResults } from '../../shell'
import { forkKindName } from '../kinds/builtin-kinds'
import { agentMemoryPrompt } from '../kinds/memory-folder'
import { forkTaskMessage, subAgentSystemPrompt, teammateSystemPrompt } from '../words/prompts'
import { paragraphs } from '../words/round-end'
import type { AgentMakeup } from './agent-turn'

/** The message lists with which an agent's rounds begin. */

interface Briefing {
  task: string
  /** The names of those on the team already. */
  teammates: readonly string[]
  /** The instructions of the skills that its kind names. */
  skills: string
}

export function subAgentFirstMessages(caller: Turn, agent: AgentMakeup, briefing: Briefing): ProviderMessage[] {
  const { run, kind, place } = agent
  const { task, teammates: others, skills } = briefing
  if (kind.name === forkKindName)
    return [...conversationOf(caller), { role: 'user', content: forkTaskMessage(task, run) }]
  const { id, name = run.label, teammate, planning } = run
  const system = paragraphs(
    teammate
      ? teammateSystemPrompt(kind, { id, name, others, plan: planning === true }, place.folders)
      : subAgentSystemPrompt(kind, run, place.folders),
    place.describeWorktree(worktreeAdvice),
    place.memory && agentMemoryPrompt(place.memory),
    skills,
  )
  return [
    { role: 'system', content: system },
    { role: 'user', content: task },
  ]
}

const worktreeAdvice =
  ' (they stay apart until the main assistant merges them). Commit them there if that helps; say in your report what you changed.'

/** Up to the message that made the call. */
function conversationOf({ messages, request }: Turn): ProviderMessage[] {
  const calling = messages.findLastIndex(message => message.role === 'assistant' && message.tool_calls?.length)
  return withSystemOf(request.messages, calling > 0 ? messages.slice(0, calling) : messages)
}

/** Takes out what a turn has added to the system message: the next turn adds it again. */
export function withSystemOf(first: readonly ProviderMessage[], later: readonly ProviderMessage[]): ProviderMessage[] {
  const system = first[0]?.role === 'system' ? [first[0]] : []
  return [...system, ...later.slice(later[0]?.role === 'system' ? 1 : 0)]
}

/** A history that may have been cut off anywhere, and something new to go on with. */
export function continuedWith(history: ProviderMessage[], text: string): ProviderMessage[] {
  return appendUserText(
    fillMissingToolResults(history, (_, tool) => lookUp(paidFor, tool) ?? cutOff),
    ownNote(text),
  )
}

const cutOff = 'This call was cut off: it may or may not have taken effect. Check before you repeat it.'

const paidFor: Partial<Record<ToolName, string>> = {
  agent:
    'This call was cut off. What the sub-agent has done so far is kept: send_message to its name or description to have it go on from there; task_output tells how far it is. Start another only if there is none.',
  generate_video:
    "This call was cut off. What the video service had taken by then goes on in its card: don't call generate_video again for it.",
  generate_image:
    "This call was cut off, but the picture service may charge for it. Don't call generate_image again for it: say in your report what is missing.",
}
