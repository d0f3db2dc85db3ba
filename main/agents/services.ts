import type { Turn } from '../chat'
import type { AgentRunStore } from '../shell'
import type { AgentRegistry } from './registry/agent-registry'
import type { TeamTaskStore } from './team/team-task-store'

/** What the agent tools work with. */
export interface AgentServices {
  dataDir: string
  registry: AgentRegistry
  savedRuns: AgentRunStore
  teamTasks: TeamTaskStore
  /** The instructions of the named skills, for an agent's system message. Empty when the turn has none of them. */
  preloadSkills(turn: Turn, names: readonly string[]): string
  /** Stops a workflow run of the conversation for `stop_task`. Null when it has none of this id. */
  stopWorkflow(convId: string, id: string): { name: string; running: boolean } | null
}
