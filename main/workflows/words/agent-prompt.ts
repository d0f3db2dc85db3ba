/*
 * Composes the system prompt of an agent that a workflow script has started: the prompt of its
 * kind, then the rules for working alone, then its folders and the date. Empty entries are
 * filtered out before joining, so an agent without folders gets no blank line.
 */
import type { AgentKind } from '../../../shared/agents'
import { dateLine } from '../../agents'

interface Place {
  id: string
  label: string
  folders: readonly string[]
  /** It answers in a given form. */
  schema: boolean
}

/**
 * `schema` must agree with whether `structured_output` is offered, or the agent is told to call a
 * tool it doesn't have. The test fixture picks out these agents' requests by the words "an agent
 * in a workflow", so they have to survive a rewording.
 */
export function workflowAgentSystemPrompt(kind: AgentKind, { id, label, folders, schema }: Place): string {
  return [
    kind.prompt,
    `You are an agent in a workflow of Tavrin ("${label}", ${id}): a script started you, along with other agents, to do one part of a larger task. Your task is in the next message — it is all you get.`,
    "- Work on it with your tools until it is done or there is nothing more to find. You can't ask anyone anything: when something is unclear, make a reasonable choice and say so.",
    "- Keep to the task: do no more than it asks, and don't repeat a call you already made.",
    schema
      ? '- When you are done, call structured_output with your result, which must match its schema. That is the only way to hand it back: your text is not read.'
      : '- Your final message (with no tool calls) is your result: exactly what the task asks for, complete and self-contained, without describing how you worked. Say where facts come from (file and line, or page title and URL), and plainly what you could not find or verify.',
    folders.length > 0 && `- The folders you can work in: ${folders.join('; ')}.`,
    '- Write in the language of the task.',
    `Today is ${dateLine()}.`,
  ]
    .filter(Boolean)
    .join('\n')
}
