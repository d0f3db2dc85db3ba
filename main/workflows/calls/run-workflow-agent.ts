import type { WorkflowAnswer } from '../../../shared/tool'
import type { AgentJob, AgentJobEnd } from '../../agents'
import type { Turn } from '../../chat'
import type { AgentOutcome, WorkflowAgent } from '../runs/workflow-agent'
import type { WorkflowServices } from '../services'
import { workflowAgentSystemPrompt } from '../words/agent-prompt'

/** Runs one agent of a script inside the turn that started the run. Nothing of it appears in the chat. */
export async function runWorkflowAgent(
  turn: Turn,
  { id, label, requestId, task }: WorkflowAgent,
  watch: Pick<AgentJob, 'signal' | 'onEvent'>,
  { agents }: WorkflowServices,
): Promise<AgentOutcome> {
  const { prompt, schema, agentType, model, effort, isolation } = task
  const answer: WorkflowAnswer = { schema, tries: 0, nudges: 0 }
  const end = await agents.runAgent(turn, {
    ...{ id, label, requestId, prompt, agentType, model, effort, answer, ...watch },
    ...(isolation?.trim().toLowerCase() === 'worktree' && { worktree: `wf-${id}` }),
    systemPrompt: (kind, folders) => workflowAgentSystemPrompt(kind, { id, label, folders, schema: Boolean(schema) }),
  })
  return { ...resultOf(end, answer), model: end.model, type: end.type }
}

/** Half an answer is none: the script would build on it, and a relaunch would take it for finished. */
function resultOf({ text, failure, stopped, worktreeNote }: AgentJobEnd, answer: WorkflowAnswer): AgentOutcome {
  const failed = (error: string) => ({ value: null, error })
  if (stopped) return failed('stopped')
  if (answer.schema) {
    if (answer.value !== undefined) return { value: answer.value }
    return failed(answer.error ?? failure ?? 'it ended without handing back a structured result')
  }
  if (failure || !text) return failed(failure ?? 'it ended without a result')
  return { value: worktreeNote ? `${text}\n\n${worktreeNote}` : text }
}
