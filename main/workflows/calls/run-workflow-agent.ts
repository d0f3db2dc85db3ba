/*
 * Runs one agent of a workflow script to its end and turns that end into an outcome the run can
 * record. The answer object links the steps: it is created here, handed to runAgent, and read by
 * resultOf once the agent has ended. Whether the task has a schema decides both what the system
 * prompt asks for and where resultOf looks for the result, so the two must stay in step.
 */
import type { AgentKind } from '../../../shared/agents'
import { type AgentJob, type AgentJobEnd, dateLine } from '../../agents'
import type { Turn, WorkflowAnswer } from '../../chat'
import type { AgentOutcome, WorkflowAgent } from '../runs/workflow-agent'
import type { WorkflowServices } from '../services'

/** Runs one agent of a script inside the turn that started the run. */
export async function runWorkflowAgent(
  turn: Turn,
  { id, label, requestId, task, worktree }: WorkflowAgent,
  watch: Pick<AgentJob, 'signal' | 'onEvent'>,
  { agents }: WorkflowServices,
): Promise<AgentOutcome> {
  const { prompt, schema, agentType, model, effort } = task
  // It starts without a value or an error. resultOf reads both from this same object, so a copy
  // must not be passed on in its place.
  const answer: WorkflowAnswer = { schema, tries: 0, nudges: 0 }
  const end = await agents.runAgent(turn, {
    ...{ id, label, requestId, prompt, agentType, model, effort, answer, ...watch },
    ...(worktree && { worktree }),
    systemPrompt: (kind, folders) => workflowAgentSystemPrompt(kind, { id, label, folders, schema: Boolean(schema) }),
  })
  const { ranOut } = end
  // ranOut goes along whether or not there is a result, which is how the report can tell of
  // partial findings.
  return { ...resultOf(end, answer), ...(ranOut && { ranOut }), model: end.model, type: end.type }
}

/** Half an answer is none: the script would build on it, and a relaunch would take it for finished. */
function resultOf({ text, failure, stopped, worktreeNote }: AgentJobEnd, answer: WorkflowAnswer): AgentOutcome {
  // The worktree note is kept on failure too, since the agent may have changed files before it
  // failed.
  const failed = (error: string) => ({ value: null, error, left: worktreeNote })
  // This check comes first, so a stopped agent gives null even if it had already written text or
  // handed back a value.
  if (stopped) return failed('stopped')
  if (answer.schema) {
    // Only undefined means no answer: null, 0, false or an empty string are valid structured
    // results. A value also wins over a failure reported later.
    if (answer.value !== undefined) return { value: answer.value, left: worktreeNote }
    return failed(answer.error ?? failure ?? 'it ended without handing back a structured result')
  }
  // Plain text is judged more strictly: any failure discards it, and empty text is a failure too.
  if (failure || !text) return failed(failure ?? 'it ended without a result')
  // The note can be added to text but not to a structured value, which has to keep to its schema.
  // There it travels in left alone.
  return { value: worktreeNote ? `${text}\n\n${worktreeNote}` : text, left: worktreeNote }
}

interface Place {
  id: string
  label: string
  folders: readonly string[]
  /** It answers in a given form. */
  schema: boolean
}

function workflowAgentSystemPrompt(kind: AgentKind, { id, label, folders, schema }: Place): string {
  // Lines that don't apply are false and are filtered out before joining.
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
