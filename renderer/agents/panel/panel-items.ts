/** What the panel lists at a given moment, out of all that a conversation has or had in the background. */
import { type AgentsState, type AgentView, isAtWork, type TeamTask } from '../../../shared/agents'
import type { ConversationCrons } from '../../../shared/schedule'
import type { WorkflowRunView } from '../../../shared/workflows'
import { isWorkflowActive } from '../workflows/run-texts'

/** An agent, a command or a monitor. */
export type Worker = AgentsState['list'][number]

export interface BackgroundWork extends ConversationCrons {
  workers: Worker[]
  tasks: TeamTask[]
  runs: WorkflowRunView[]
}

export interface PanelItems extends ConversationCrons {
  /** The workers, each followed by those that it started. */
  rows: WorkerRow[]
  /** All who are still on the team, listed or not. */
  team: AgentView[]
  /** Empty once the list is of no more interest. */
  tasks: TeamTask[]
  runs: WorkflowRunView[]
}

export interface WorkerRow {
  worker: Worker
  depth: number
}

/** So long what has ended stays listed. */
const agentPanelLingerMs = 30_000

const idleTeammatesShown = 3

export function isTeammate(worker: Worker): worker is AgentView & { teammate: true } {
  return !worker.task && worker.teammate === true
}

export function isLiveTeammate(worker: Worker): worker is AgentView & { teammate: true } {
  return isTeammate(worker) && worker.status !== 'stopped'
}

/** Null when there is nothing to show. */
export function panelItems({ workers: all, tasks, runs, crons, loop }: BackgroundWork, now: number): PanelItems | null {
  const justEnded = ({ endedAt }: { endedAt?: number }) => endedAt !== undefined && now - endedAt < agentPanelLingerMs
  // A command that the model waited for has told its end already.
  const workers = all.filter(worker => isAtWork(worker) || !worker.task || worker.background)
  const lively = workers.some(worker => isAtWork(worker) || justEnded(worker))
  const listed = workers.filter(worker => isAtWork(worker) || (isIdleTeammate(worker) ? lively : justEnded(worker)))
  const team = workers.filter(isLiveTeammate)
  const items = {
    rows: treeOf(listed),
    team,
    tasks: team.length > 0 || tasks.some(({ status }) => status !== 'completed') ? tasks : [],
    runs: runs.filter(run => isWorkflowActive(run) || justEnded(run)),
    crons,
    loop,
  }
  return items.rows.length + items.tasks.length + items.runs.length + crons.length > 0 || loop ? items : null
}

function isIdleTeammate(worker: Worker): boolean {
  return isTeammate(worker) && worker.status === 'idle'
}

function treeOf(listed: Worker[]): WorkerRow[] {
  const ids = new Set(listed.map(({ id }) => id))
  const rank = (worker: Worker) => (isAtWork(worker) ? 0 : 2) + (isTeammate(worker) ? 0 : 1)
  const ordered = listed.toSorted((one, other) => rank(one) - rank(other) || one.startedAt - other.startedAt)
  const parentOf = ({ parent }: Worker) => (parent !== null && ids.has(parent) ? parent : null)
  const below = (parent: string | null, depth: number): WorkerRow[] =>
    ordered
      .filter(worker => parentOf(worker) === parent)
      .flatMap(worker => [{ worker, depth }, ...below(worker.id, depth + 1)])
  return below(null, 0)
}

/** The idle teammates beyond the first few. One that the user is writing to stays in sight. */
export function surplusIdleRows(rows: WorkerRow[], messageTo: string | null): WorkerRow[] {
  return rows
    .filter(({ worker, depth }) => depth === 0 && isIdleTeammate(worker) && worker.id !== messageTo)
    .slice(idleTeammatesShown)
}
