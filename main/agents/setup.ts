/*
 * Wires background agents into the program: it builds one registry of agents and one store of team
 * tasks, then hooks both to the events of conversations, saved runs and the app. The same two
 * objects then serve three sides, namely the pages' requests, the main assistant's notes and
 * watcher, and the tools offered to a turn. State flows out through callbacks that tell the pages,
 * while control comes in through the request handlers and the returned object. The heavier modules
 * that offer tools and run agents are imported only when first needed.
 */
import type { TeamTasksState } from '../../shared/agents'
import { agentNews, agentRequests } from '../../shared/channels/agents'
import { type AgentNotes, causeOf, type RequestWatcher, type ToolFamily, type Turn } from '../chat'
import { answerRequests, type Program, tellPages } from '../shell'
import { abandonWorktree } from '../workspace'
import { type AgentToolName, refusals } from './calls/refusals'
import { answerKindRequests } from './kinds/kind-requests'
import { AgentRegistry } from './registry/agent-registry'
import { NewsStore } from './registry/news-store'
import type { AgentJob, AgentJobEnd } from './runs/run-agent'
import type { AgentServices } from './services'
import { TeamTaskStore } from './team/team-task-store'
import { agentNoteView, formatAgentNotes } from './words/agent-notes'
import { savedNews } from './words/round-end'

export interface Agents {
  registry: AgentRegistry
  /** How the main assistant hears of background work. */
  notes: AgentNotes
  watcher: RequestWatcher
  /** The area's row of the tool table, given what other areas bring to it. */
  agentTools(others: Pick<AgentServices, 'preloadSkills' | 'stopWorkflow' | 'readWorkflow'>): ToolFamily
  /** Runs one agent to its end for a script: with its kind, model, tools and worktree. */
  runAgent(caller: Turn, job: AgentJob): Promise<AgentJobEnd>
}

export function setup(program: Program): Agents {
  const { platform, conversations, work, dataDir, agentRuns: savedRuns } = program
  const { channels, app } = platform
  // Passed to both stores as a function, so they can ask at any later time instead of holding an
  // answer from startup.
  const isDeleted = (convId: string) => conversations.isDeleted(convId)
  const registry = new AgentRegistry(
    {
      changed: state => tellPages(channels, agentNews.onAgentsState, state),
      wake: convId => tellPages(channels, agentNews.onAgentsWake, convId),
    },
    new NewsStore(dataDir, isDeleted, (convId, agent) => {
      // Rebuilds an agent's news from its saved run. Without a saved run of that id the answer is
      // undefined.
      const run = savedRuns.list(convId).find(({ id }) => id === agent)
      return run && savedNews(run)
    }),
  )
  const tellTasks = (state: TeamTasksState) => tellPages(channels, agentNews.onTeamTasks, state)
  const teamTasks = new TeamTaskStore(dataDir, tellTasks, isDeleted)
  // Registry and task store each hold state by conversation, so a deletion has to reach both.
  conversations.onDelete(convId => {
    registry.forget(convId)
    teamTasks.drop(convId)
  })
  savedRuns.dropping.on(runs => {
    // Not awaited: the removals are started one after another and may still be going on when this
    // handler returns. Runs without a worktree are skipped.
    for (const { worktree } of runs) if (worktree) void abandonWorktree(worktree)
  })
  conversations.onBranch((from, to) => registry.copyNews(from, to))
  // A function rather than a value, so whoever asks gets the registry's state at that moment.
  work.add({ running: () => registry.busy })
  app.on('quitting', ({ wait }) => wait(registry.killAll()))
  answerTaskRequests(program, registry, teamTasks)
  answerKindRequests(program)
  return {
    registry,
    notes: {
      // A request need not belong to a conversation. Without a convId there are no notes to take,
      // and the ledger below stands at 0 spent of 0.
      take: request => (request.convId ? registry.notesOf(request.convId).take(request) : []),
      used(request) {
        if (request.convId) registry.notesOf(request.convId).used(request)
      },
      ledgerOf: ({ convId }) => (convId ? registry.notesOf(convId).ledger : { spent: 0, limit: 0 }),
      stopped: ({ convId, ledger }) => registry.notesOf(convId).stop(ledger),
      areExpected: (convId, all) => registry.expectsResults(convId, all),
      format: formatAgentNotes,
      view: agentNoteView,
    },
    watcher: {
      started(request) {
        if (request.convId) registry.notesOf(request.convId).mainStarted(request, causeOf(request))
      },
      // Counterpart of started: both go to the notes of the same conversation, this one with just
      // the request's id.
      ended({ convId, requestId }) {
        if (convId) registry.notesOf(convId).mainEnded(requestId)
      },
    },
    agentTools: others => agentTools({ dataDir, registry, savedRuns, conversations, teamTasks, ...others }),
    runAgent: async (caller, job) => (await import('./runs/run-agent')).runAgent(caller, job, dataDir),
  }
}

/** What the user sees of a conversation's background work, and does to it. */
function answerTaskRequests({ platform, mediaOrders }: Program, registry: AgentRegistry, store: TeamTaskStore): void {
  const { agentsList, agentsNotes, agentsStop, agentsStopAll, agentsAbandon, agentsCutOff, agentsBackground } =
    agentRequests
  const { agentsMessage, agentsInterrupt, teamTasks } = agentRequests
  answerRequests(
    platform.channels,
    {
      agentsList,
      agentsNotes,
      agentsStop,
      agentsStopAll,
      agentsAbandon,
      agentsCutOff,
      agentsBackground,
      agentsMessage,
      agentsInterrupt,
      teamTasks,
    },
    {
      agentsList: (_, convId) => registry.list(convId),
      agentsNotes: (_, convId, answers) => registry.notesOf(convId).peek(answers).map(agentNoteView),
      agentsStop: (_, convId, id) => registry.stop(convId, id, 'user') !== null,
      agentsStopAll(_, convId) {
        registry.stopAll(convId)
        return true
      },
      agentsAbandon(_, convId, answers, all) {
        // With all set, the task store is left alone and just the registry acts.
        if (!all) store.forget(convId, answers)
        return registry.abandon(convId, answers, all)
      },
      agentsCutOff: () => registry.cutOff(),
      agentsBackground: (_, convId, id) => registry.background(convId, id),
      agentsMessage(_, convId, id, written) {
        const run = registry.find(convId, id)
        const text = written.trim()
        // Comparing with false also refuses an unknown agent: with no run, the left side is
        // undefined, which is not false. A text of blanks is trimmed to '' and refused, too.
        if (run?.oneShot !== false || text === '') return false
        // Comes after the refusals, so a message that is turned down leaves the media orders as
        // they were.
        mediaOrders.forget(convId)
        return registry.reach(run, { from: 'the user', text }, 'main', { spent: 0, limit: 0 }) !== null
      },
      agentsInterrupt: (_, convId, id) => registry.interrupt(convId, id),
      teamTasks: (_, convId) => store.of(convId).tasks,
    },
  )
}

/**
 * The tools that start, message, read and stop agents, and those of their team. They are one family: a turn that starts
 * its first teammate gets the team's tools on the way.
 */
function agentTools(services: AgentServices): ToolFamily {
  return {
    // Looks at own keys alone, so an inherited name such as toString is not taken for a tool.
    owns: name => Object.hasOwn(refusals, name),
    // The cast relies on owns having accepted the name; for another name there would be no
    // function to call.
    refuse: name => refusals[name as AgentToolName](),
    offer: async turn => (await import('./calls/offer')).offerAgentTools(turn, services),
  }
}
