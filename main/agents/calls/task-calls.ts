import { setTimeout as sleep } from 'node:timers/promises'
import { type AgentStatus, isAtWork } from '../../../shared/agents'
import { clamp, numberBetween } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { SavedAgentRun } from '../../shell'
import { readTaskOutput } from '../../workspace'
import type { AgentRun } from '../registry/agent-run'
import { paragraphs } from '../words/round-end'
import { type Args, answered, refused, textIn } from './call-parts'
import type { Caller } from './caller'

/** Reading and stopping whatever goes on in the background: commands, monitors, agents and workflows. */

export async function taskOutput(caller: Caller, args: Args): Promise<ToolResult> {
  const { convId, signal } = caller.turn
  const { registry } = caller.services
  const id = textIn(args, 'task_id', 'id', 'shell_id')
  const block = args.block === true
  const timeoutMs = clamp(Number(args.timeout) || 30_000, 0, 600_000)
  const task = registry.task(convId, id)
  if (!task) {
    const saved = caller.services.savedRuns.find(convId, id) // from before the program was started again
    return saved
      ? answered(saved.label, `The sub-agent "${saved.label}" (${saved.id}) ${endOf(saved)}`)
      : noSuchTask(caller, id)
  }
  // The same call again is no mistake when it goes on waiting, or reading.
  const waits = block && isAtWork(task)
  if ('round' in task) {
    if (waits) await caller.waitOutsideGate(() => untilEnded(task, timeoutMs, signal))
    const text = `The sub-agent "${task.label}" (${task.id}) ${standOf(task)}`
    return { ...answered(task.label, text), changed: waits }
  }
  const { read } = task
  const offset = args.offset == null ? undefined : numberBetween(args.offset, 0, 0, Number.MAX_SAFE_INTEGER)
  const text = await readTaskOutput(task, { block, timeoutMs, offset, signal })
  return { ...answered(task.label, text), changed: waits || task.read > read }
}

export function stopTask(caller: Caller, args: Args): ToolResult {
  const { convId } = caller.turn
  const { registry, stopWorkflow } = caller.services
  const id = textIn(args, 'task_id', 'id', 'shell_id', 'name')
  const workflow = stopWorkflow(convId, id)
  if (workflow) {
    const named = `workflow "${workflow.name}" (${id})`
    return answered(workflow.name, workflow.running ? `Stopped the ${named}.` : `The ${named} has already ended.`)
  }
  const stopped = registry.stop(convId, id, 'model')
  if (!stopped) return noSuchTask(caller, id)
  const { label, running } = stopped
  const { teammate, name = label } = registry.find(convId, stopped.id) ?? {}
  if (teammate) {
    return answered(name, `Stopped ${name}: it has left the team${running ? ' (in the middle of its turn)' : ''}.`)
  }
  const named = `"${label}" (${stopped.id})`
  return answered(label, running ? `Stopped ${named}.` : `${named} has already ended.`)
}

async function untilEnded(run: AgentRun, timeoutMs: number, signal: AbortSignal): Promise<void> {
  const end = Date.now() + timeoutMs
  while (isAtWork(run) && !signal.aborted && Date.now() < end) await sleep(Math.min(300, end - Date.now()))
}

function standOf(run: AgentRun): string {
  const { steps, now } = run
  if (!isAtWork(run)) return endOf(run)
  return `is still at work: ${steps} step(s) so far${now ? `, now using ${now.name}` : ''}. Its report will come to you when it is done.`
}

const ends: Partial<Record<AgentStatus, string>> = { done: 'has finished', stopped: 'was stopped', idle: 'is idle' }

function endOf({ status, report, caveats }: Pick<SavedAgentRun, 'status' | 'report' | 'caveats'>): string {
  const how = ends[status] ?? 'ended without finishing'
  return paragraphs(`${how}. ${report ? `Its report:\n\n${report}` : 'It gave no report.'}`, caveats)
}

function noSuchTask({ services, turn }: Caller, id: string): ToolResult {
  const lines = services.registry.list(turn.convId).map(entry => {
    const name = !entry.task && entry.name ? ` (${entry.name})` : ''
    return `${entry.id}${name} — ${entry.task ?? 'sub-agent'} "${entry.label}" — ${entry.status}`
  })
  const others = lines.length > 0 ? [' Its background tasks:', ...lines].join('\n') : ''
  return refused(id, [`Error: there is no task "${id}" in this conversation.${others}`, translate('没有这个任务')])
}
