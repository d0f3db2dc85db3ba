/*
 * Turns a run and its agents into the plain data that the user interface shows. The summary of a
 * live run is computed anew from its agents on each call, with counts and tokens per phase. The
 * detail is cut from a whole run, live or read from disk: agents shrink to rows, and only the
 * opened agent and the script, if asked for, go along in full.
 */
import { ellipsize } from '../../../shared/basics/values'
import type {
  OpenWorkflowParts,
  WorkflowAgentRow,
  WorkflowAgentView,
  WorkflowPhaseView,
  WorkflowRunDetail,
  WorkflowRunView,
} from '../../../shared/workflows'
import type { WorkflowPhase } from '../script/workflow-script'
import { resultInViews, stoppedByUser, type WorkflowAgent } from './workflow-agent'
import type { WorkflowRun } from './workflow-run'

/** A run with all that is known of it, as it is kept. */
export interface WholeRun extends WorkflowRunView {
  /**
   * Both fields can be large, so `detailOf` takes them out and puts back only what is open.
   */
  script: string
  agentList: WorkflowAgentView[]
}

/** Beyond so many expected tokens the user is warned. */
const largeTokens = 1_500_000

/**
 * Optional fields are spread in only when they hold something, so an absent key means there is
 * nothing to show.
 */
export function viewOf(run: WorkflowRun): WorkflowRunView {
  const { id, status, startedAt, endedAt, agents, resultText, error, saved } = run
  const { convId, meta, at, callId, relaunchOf, largeAt } = run.order
  // Agents that were started outside a phase get one with an empty title, put first; without it
  // they would be missing from the phases.
  const unphased = agents.some(agent => agent.task.phase === '') ? [{ title: '' }] : []
  return {
    ...{ id, convId, status, startedAt, callId },
    name: meta.name,
    description: meta.description,
    tokens: tokensOf(agents),
    agents: agents.length,
    running: count(agents, 'running'),
    queued: count(agents, 'queued'),
    phases: [...unphased, ...run.phases.values()].map(phase => phaseViewOf(phase, agents)),
    logs: run.logs.slice(-40),
    asks: agents.flatMap(agent => [...agent.asks.values()]),
    scriptPath: run.folder.scriptPath,
    ...(largeAt !== null && (agents.length > largeAt || expectedTokens(agents) > largeTokens) && { large: true }),
    ...(endedAt && { endedAt }),
    ...(status === 'done' && { result: ellipsize(resultText, resultInViews) }),
    ...(error && { error: ellipsize(error, 2000) }),
    ...(at && { at }),
    ...(saved && { saved }),
    ...(relaunchOf && { relaunchOf }),
  }
}

export function detailOf({ script, agentList, ...view }: WholeRun, open: OpenWorkflowParts): WorkflowRunDetail {
  // An unknown or absent id finds nothing, and the detail then has no `agent`.
  const agent = agentList.find(({ id }) => id === open.agentId)
  return { ...view, agentList: agentList.map(rowOf), ...(agent && { agent }), ...(open.script && { script }) }
}

function rowOf(agent: WorkflowAgentView): WorkflowAgentRow {
  const { id, label, phase, status, tokens, startedAt, endedAt, calls, error } = agent
  // A call that waits comes before the latest one, since several may be under way and the waiting
  // one holds things up. An agent that isn't running, or has made no call yet, gets no `now`.
  const now = status === 'running' && (calls.find(call => call.status === 'waiting') ?? calls.at(-1))
  return {
    ...{ id, label, phase, status, tokens },
    ...(startedAt !== undefined && { startedAt }),
    ...(endedAt !== undefined && { endedAt }),
    ...(now && { now }),
    ...(error === stoppedByUser && { byUser: true }),
  }
}

export function tokensOf(agents: readonly WorkflowAgent[]): number {
  return agents.reduce((sum, agent) => sum + agent.tokens, 0)
}

/**
 * Agents belong to a phase by its title alone. Cached results count as done, and queued agents
 * show up only in the total.
 */
function phaseViewOf(phase: WorkflowPhase, all: readonly WorkflowAgent[]): WorkflowPhaseView {
  const agents = all.filter(agent => agent.task.phase === phase.title)
  return {
    ...phase,
    total: agents.length,
    done: count(agents, 'done', 'cached'),
    running: count(agents, 'running'),
    failed: count(agents, 'failed'),
    stopped: count(agents, 'stopped'),
    tokens: tokensOf(agents),
  }
}

/** A few agents must have ended before their cost says anything of the others. */
function expectedTokens(agents: readonly WorkflowAgent[]): number {
  // Cached agents aren't counted among the ended ones here, though their number is part of the
  // whole below.
  const ended = count(agents, 'done', 'failed')
  // With 4 of 10 agents ended and 800,000 tokens used so far, 200,000 per ended agent gives
  // 2,000,000 expected, which is above `largeTokens`. With fewer than three ended, the tokens used
  // so far stand as they are, which also avoids a division by zero.
  return ended < 3 ? tokensOf(agents) : (tokensOf(agents) / ended) * agents.length
}

function count(agents: readonly WorkflowAgent[], ...statuses: WorkflowAgentView['status'][]): number {
  return agents.filter(agent => statuses.includes(agent.status)).length
}
