import type { WorkflowRunView, WorkflowToolMeta } from '../../../shared/agents'
import type { ToolCard } from '../../chat'
import type { WorkflowRun } from '../runs/workflow-run'
import type { WorkflowServices } from '../services'

const resultInNotes = 40_000

/** Tells the card, and the assistant unless it has stopped the run itself or nobody is left to tell. */
export function reportWorkflowEnd(run: WorkflowRun, card: ToolCard, { agents: { registry } }: WorkflowServices): void {
  const { view } = run
  const { id, convId, name, description, status, agents, tokens, error } = view
  card.update({
    ...{ kind: 'workflow', name, description, status, agents, tokens },
    runId: id,
    phases: titlesOf(view),
    ...(error && { error: error.slice(0, 200) }),
  } satisfies WorkflowToolMeta)
  if (run.stoppedBy && run.stoppedBy !== 'user') return
  const kind = status === 'done' || status === 'stopped' ? status : 'failed'
  registry.deliver(
    { convId, replyTo: 'main' },
    { agent: id, label: name, kind, task: 'workflow', text: newsOf(run, view) },
  )
}

function newsOf({ resultText, folder }: WorkflowRun, view: WorkflowRunView): string {
  const { id, status, agents, tokens, phases, error } = view
  const inPhases = phases.length > 0 ? ` in ${titlesOf(view).length || 1} phase(s)` : ''
  const summary = `${agents} agent(s)${inPhases}, ${tokens} tokens`
  if (status === 'stopped') {
    return `The user stopped the workflow before it finished (${summary}). Relaunch it with resume: "${id}" to take what its agents already returned, or leave it.`
  }
  if (status === 'failed') {
    return `The workflow failed: ${error ?? 'unknown error'} (${summary}). Fix the script and relaunch it with resume: "${id}" — agents that already returned give their results again. It was:\n\n${folder.script}`
  }
  const left = resultText.length - resultInNotes
  const rest =
    left > 0
      ? `\n\n[… ${left} more characters. For those, relaunch with resume: "${id}" and a script that returns only them.]`
      : ''
  const result = resultText.slice(0, resultInNotes) || '(It returned nothing.)'
  return `${result}${rest}\n\n(${summary}; run ${id})`
}

function titlesOf({ phases }: WorkflowRunView): string[] {
  return phases.map(({ title }) => title).filter(Boolean)
}
