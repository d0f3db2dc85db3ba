/** Where the user is in the progress dialog, and where each move leads. */
import { clamp } from '../../../shared/basics/values'
import type {
  WorkflowAction,
  WorkflowAgentRow,
  WorkflowAgentView,
  WorkflowRunDetail,
  WorkflowRunView,
} from '../../../shared/workflows'
import { isWorkflowActive } from '../workflows/run-texts'

export interface Place {
  /** From the list of runs down to one agent. */
  level: 'runs' | 'run' | 'phase' | 'agent'
  runId: string | null
  /** The place of the phase among the run's phases. */
  phase: number
  agentId: string | null
  /** The highlighted item of the level. */
  cursor: number
  filter: WorkflowFilter
  /** Nothing of the agent is cut short. */
  expanded: boolean
  /** The script lies over the level. */
  showScript: boolean
  saveOpen: boolean
}

export const workflowFilters = ['all', 'running', 'done', 'failed'] as const

export type WorkflowFilter = (typeof workflowFilters)[number]

const filterOf: Record<WorkflowAgentRow['status'], WorkflowFilter> = {
  queued: 'running',
  running: 'running',
  done: 'done',
  cached: 'done',
  failed: 'failed',
  stopped: 'failed',
}

/** A place with all that is seen from it. Its cursor is on an item that is there. */
export interface Scene extends Place {
  runs: WorkflowRunView[]
  run?: WorkflowRunView
  script?: string
  /** The agents of the phase that pass the filter. */
  agents: WorkflowAgentRow[]
  /** The open one, and its texts once they are there. */
  agent?: WorkflowAgentRow
  texts?: WorkflowAgentView
  /** Items of the level. */
  count: number
  /** What tells the highlighted one from the others. */
  item?: string
}

/** The conversation's own runs, and what is still going on in others. */
export function listedRuns(all: WorkflowRunView[], convId: string | null): WorkflowRunView[] {
  return all
    .filter(run => run.convId === convId || isWorkflowActive(run))
    .sort((one, other) => +isWorkflowActive(other) - +isWorkflowActive(one) || other.startedAt - one.startedAt)
}

export function startPlace(asked: string | null, runs: WorkflowRunView[]): Place {
  return {
    level: asked === null ? 'runs' : 'run',
    runId: asked ?? runs[0]?.id ?? null,
    phase: 0,
    agentId: null,
    cursor: 0,
    filter: 'all',
    expanded: false,
    showScript: false,
    saveOpen: false,
  }
}

/**
 * A run from before the program's last start has no live view, only its stored detail. While the user stays, the
 * highlight is where it was in the scene before, on the same item though others come and go above: a key must not stop
 * what has only just moved there.
 */
export function sceneAt(
  place: Place,
  runs: WorkflowRunView[],
  live?: WorkflowRunView,
  detail?: WorkflowRunDetail,
  before?: Pick<Scene, 'cursor' | 'item'>,
): Scene {
  const { level, filter } = place
  const run = live ?? detail
  const title = run?.phases[place.phase]?.title
  const everyone = detail?.agentList ?? []
  const agents = everyone.filter(
    ({ phase, status }) => phase === title && (filter === 'all' || filterOf[status] === filter),
  )
  const items: string[] = {
    runs: runs.map(({ id }) => id),
    run: run?.phases.map(phase => phase.title) ?? [],
    phase: agents.map(({ id }) => id),
    agent: [],
  }[level]
  const same = before?.item === undefined ? -1 : items.indexOf(before.item)
  const cursor = same >= 0 ? same : clamp(before?.cursor ?? place.cursor, 0, Math.max(0, items.length - 1))
  return {
    ...place,
    cursor,
    count: items.length,
    item: items[cursor],
    runs,
    run,
    script: detail?.script,
    agents,
    agent: everyone.find(({ id }) => id === place.agentId),
    texts: detail?.agent?.id === place.agentId ? detail?.agent : undefined,
  }
}

/** What changes of the place; nothing where a move leads nowhere. */
export type Move = Partial<Place> | undefined

export function enter({ level, runs, run, agents, expanded, cursor }: Scene, item = cursor): Move {
  if (level === 'runs') return runs[item] && { level: 'run', runId: runs[item].id, cursor: 0 }
  if (level === 'run') return run?.phases[item] && { level: 'phase', phase: item, cursor: 0, filter: 'all' }
  if (level === 'phase') return agents[item] && { level: 'agent', agentId: agents[item].id, expanded: false }
  return { expanded: !expanded }
}

/** The cursor goes to what was just left. */
export function back({ level, showScript, runs, runId, phase, agents, agentId }: Scene): Move {
  if (showScript) return { showScript: false }
  if (level === 'agent') return { level: 'phase', cursor: agents.findIndex(({ id }) => id === agentId) }
  if (level === 'phase') return { level: 'run', cursor: phase }
  if (level === 'run' && runs.length > 1) return { level: 'runs', cursor: runs.findIndex(({ id }) => id === runId) }
  return undefined
}

/** The run that a key means: in the list the highlighted one. */
export function runAtHand({ level, runs, run, cursor }: Scene): WorkflowRunView | undefined {
  return level === 'runs' ? runs[cursor] : run
}

export type Order = [runId: string, action: WorkflowAction, agentId?: string]

/** Stops the agent at hand while it works, and else the whole run. */
export function stopOrder(scene: Scene): Order | undefined {
  const run = runAtHand(scene)
  return agentOrder(scene, 'stop-agent') ?? (run && isWorkflowActive(run) ? [run.id, 'stop'] : undefined)
}

export function agentOrder({ level, run, agent, agents, cursor }: Scene, action: WorkflowAction): Order | undefined {
  const meant = level === 'agent' ? agent : level === 'phase' ? agents[cursor] : undefined
  return run && meant?.status === 'running' ? [run.id, action, meant.id] : undefined
}

export function pauseOrder(scene: Scene): Order | undefined {
  const run = runAtHand(scene)
  return run && isWorkflowActive(run) ? [run.id, run.status === 'paused' ? 'resume' : 'pause'] : undefined
}
