/*
 * Finds the task behind an id and tells its state and output, or stops it. Registry entries
 * without a `round` are read by readTaskOutput; agents, workflows, saved runs and cards are all
 * brought into the form of a TaskOutput. A blocking read polls the same lookup until the task
 * ends, the time is up or the turn is aborted, and then looks once more. Stopping tries workflows
 * first and the registry after them.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { type AgentStatus, isAtWork } from '../../../shared/agents'
import { clamp, numberBetween } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { SavedAgentRun } from '../../shell'
import { pieceOf, readTaskOutput } from '../../workspace'
import type { AgentRun } from '../registry/agent-run'
import type { TaskOutput } from '../services'
import { asData } from '../words/as-data'
import { paragraphs } from '../words/round-end'
import { type Args, answered, refused, textIn } from './call-parts'
import type { Caller } from './caller'
import { reportOnCard } from './report-on-card'

/** Reading and stopping whatever goes on in the background: commands, monitors, agents and workflows. */

export async function taskOutput(caller: Caller, args: Args): Promise<ToolResult> {
  const { convId, signal } = caller.turn
  const id = textIn(args, 'task_id', 'id', 'shell_id')
  const block = args.block === true
  // Absent, unreadable or 0 gives 30 seconds; -5 becomes 0 and 900,000 becomes 600,000.
  const timeoutMs = clamp(Number(args.timeout) || 30_000, 0, 600_000)
  // Absent must stay apart from 0: for an agent at work, no offset gives only its state, while 0
  // reads what it has told from the start.
  const offset = args.offset == null ? undefined : numberBetween(args.offset, 0, 0, Number.MAX_SAFE_INTEGER)
  const task = caller.services.registry.task(convId, id)
  // The same call again is no mistake when it goes on waiting, or reading.
  if (task && !('round' in task)) {
    // Kept before the await, as reading moves `task.read` on. The comparison afterwards shows
    // whether this call got anything new.
    const { read } = task
    const waits = block && isAtWork(task)
    const text = await readTaskOutput(task, { block, timeoutMs, offset, signal })
    return { ...answered(task.label, text), changed: waits || task.read > read }
  }
  // Called again for every poll. A run from the registry is the same object each time, so its
  // status is current; anything else is looked up anew.
  const look = () => (task ? outputOf(task) : keptOutput(caller, id))
  const found = look()
  if (!found) return noSuchTask(caller, id)
  const waits = block && found.isLive
  // The caller gives up its place while it waits. With a limit of 1 it would otherwise hold the
  // very place the awaited agent needs, until the time is up.
  if (waits) await caller.waitOutsideGate(() => untilEnded(look, timeoutMs, signal))
  // The first look is out of date after a wait. It serves only if the task can't be found any
  // more.
  const output = look() ?? found
  return { ...answered(output.name, textOf(output, id, offset)), changed: waits }
}

/** What one that is still at work has told before costs much to read, and is seldom wanted. */
function textOf({ stand, told, isLive }: TaskOutput, id: string, offset: number | undefined): string {
  if (!isLive || offset !== undefined) return paragraphs(stand, pieceOf(told, id, offset))
  return told ? `${stand} offset: 0 reads what it has told before.` : stand
}

/** Of a workflow, or of an agent from before the program was started again or the chat was copied. */
function keptOutput({ turn, services }: Caller, id: string): TaskOutput | null {
  const workflow = services.readWorkflow(turn.convId, id)
  if (workflow) return { ...workflow, told: asData(workflow.told) }
  const saved = services.savedRuns.find(turn.convId, id)
  // Asked before the card, whose wording says that the agent can't go on here; a saved run may
  // still be continued.
  if (saved) return endOf(saved)
  return reportOnCard(services.conversations.getConversation(turn.convId)?.messages ?? [], id)
}

export function stopTask(caller: Caller, args: Args): ToolResult {
  const { convId } = caller.turn
  const { registry, stopWorkflow } = caller.services
  const id = textIn(args, 'task_id', 'id', 'shell_id', 'name')
  // One call both stops and reports: `running` tells whether the workflow was still going. Nothing
  // comes back when the id isn't a workflow's, and the registry is tried.
  const workflow = stopWorkflow(convId, id)
  if (workflow) {
    const named = `workflow "${workflow.name}" (${id})`
    return answered(workflow.name, workflow.running ? `Stopped the ${named}.` : `The ${named} has already ended.`)
  }
  const stopped = registry.stop(convId, id, 'model')
  if (!stopped) return noSuchTask(caller, id)
  const { label, running } = stopped
  // Looked up by the id that `stop` returned, since the model may have given a name. If no run is
  // found, `name` falls back to the label and the general answer is used.
  const { teammate, name = label } = registry.find(convId, stopped.id) ?? {}
  if (teammate) {
    return answered(name, `Stopped ${name}: it has left the team${running ? ' (in the middle of its turn)' : ''}.`)
  }
  const named = `"${label}" (${stopped.id})`
  return answered(label, running ? `Stopped ${named}.` : `${named} has already ended.`)
}

async function untilEnded(look: () => TaskOutput | null, timeoutMs: number, signal: AbortSignal): Promise<void> {
  const end = Date.now() + timeoutMs
  // The last sleep is cut to the time left: 1,000 ms gives three sleeps of 300 and one of about
  // 100. An abort is noticed after 300 ms at most.
  while (look()?.isLive && !signal.aborted && Date.now() < end) await sleep(Math.min(300, end - Date.now()))
}

function outputOf(run: AgentRun): TaskOutput {
  const { label, id, steps, now } = run
  if (!isAtWork(run)) return endOf(run)
  const stand = `The sub-agent "${label}" (${id}) is still at work: ${steps} step(s) so far${now ? `, now using ${now.name}` : ''}. Its report will come to you when it is done.`
  return { name: label, isLive: true, stand, told: toldBy(run) }
}

const ends: Partial<Record<AgentStatus, string>> = { done: 'has finished', stopped: 'was stopped', idle: 'is idle' }

function endOf(run: AgentRun | SavedAgentRun): TaskOutput {
  const { label, id, status, report } = run
  // Live runs at work are handled in outputOf, so this holds only for a saved run whose last known
  // status was still an active one.
  const cutOff = isAtWork(run) && `was cut off when Tavrin closed: send_message to ${id} has it go on from there`
  // A status that `ends` doesn't list, such as one for a failure, reads as "ended without
  // finishing".
  const stand = `The sub-agent "${label}" (${id}) ${cutOff || (ends[status] ?? 'ended without finishing')}. ${report ? 'Its report:' : 'It gave no report.'}`
  return { name: label, isLive: false, stand, told: toldBy(run) }
}

/** The newest first. */
function toldBy({ report, caveats, earlier = [] }: AgentRun | SavedAgentRun): string {
  return paragraphs(report, caveats, ...earlier.map(one => `Its report before that:\n\n${one}`))
}

function noSuchTask({ services, turn }: Caller, id: string): ToolResult {
  // The first word after the dash is the entry's `task`, or "sub-agent" when it has none. Names
  // are shown for agents only.
  const lines = services.registry.list(turn.convId).map(entry => {
    const name = !entry.task && entry.name ? ` (${entry.name})` : ''
    return `${entry.id}${name} — ${entry.task ?? 'sub-agent'} "${entry.label}" — ${entry.status}`
  })
  const others = lines.length > 0 ? [' Its background tasks:', ...lines].join('\n') : ''
  return refused(id, [`Error: there is no task "${id}" in this conversation.${others}`, translate('没有这个任务')])
}
