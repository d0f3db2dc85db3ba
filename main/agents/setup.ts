import { agentNews, agentRequests } from '../../shared/channels/agents'
import type { AgentNotes, RequestWatcher } from '../chat'
import { answerRequests, type Program, tellPages } from '../shell'
import { agentNoteView, formatAgentNotes } from './agent-notes'
import { AgentRegistry } from './agent-registry'

const { agentsList, agentsNotes, agentsStop, agentsStopAll, agentsBackground } = agentRequests
const taskRequests = { agentsList, agentsNotes, agentsStop, agentsStopAll, agentsBackground }

export interface Agents {
  registry: AgentRegistry
  /** How the main assistant hears of background work. */
  notes: AgentNotes
  watcher: RequestWatcher
}

export function setup({ platform, conversations, work }: Program): Agents {
  const { channels, app } = platform
  const registry = new AgentRegistry({
    changed: state => tellPages(channels, agentNews.onAgentsState, state),
    wake: convId => tellPages(channels, agentNews.onAgentsWake, convId),
  })
  conversations.onDelete(convId => registry.forget(convId))
  work.add({ running: () => registry.busy })
  app.on('quitting', ({ wait }) => wait(registry.killAll()))
  answerRequests(channels, taskRequests, {
    agentsList: (_, convId) => registry.list(convId),
    agentsNotes: (_, convId) => registry.notesOf(convId).peek().map(agentNoteView),
    agentsStop: (_, convId, id) => registry.stop(convId, id, 'user') !== null,
    agentsStopAll(_, convId) {
      registry.stopAll(convId)
      return true
    },
    agentsBackground: (_, convId, id) => registry.background(convId, id),
  })
  return {
    registry,
    notes: {
      take: convId => registry.notesOf(convId).take(),
      format: formatAgentNotes,
      view: agentNoteView,
    },
    watcher: {
      started({ convId, requestId }) {
        if (convId) registry.notesOf(convId).mainStarted(requestId)
      },
      ended({ convId, requestId }) {
        if (convId) registry.notesOf(convId).mainEnded(requestId)
      },
    },
  }
}
