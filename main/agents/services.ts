import type { Turn } from '../chat'
import type { AgentRunStore, Program } from '../shell'
import type { AgentRegistry } from './registry/agent-registry'
import type { TeamTaskStore } from './team/team-task-store'

/** What an agent or a workflow has to tell, for `task_output`. */
export interface TaskOutput {
  name: string
  isLive: boolean
  /** A sentence on how it stands. */
  stand: string
  /** All that it has reported. */
  told: string
}

/** What the agent tools work with. */
export interface AgentServices {
  dataDir: string
  registry: AgentRegistry
  savedRuns: AgentRunStore
  conversations: Pick<Program['conversations'], 'getConversation'>
  teamTasks: TeamTaskStore
  /** The instructions of the named skills, for an agent's system message. Empty when the turn has none of them. */
  preloadSkills(turn: Turn, names: readonly string[]): string
  /** Stops a workflow run of the conversation for `stop_task`. Null when it has none of this id. */
  stopWorkflow(convId: string, id: string): { name: string; running: boolean } | null
  /** Of a workflow run of the conversation, also after a restart. Null when it has none of this id. */
  readWorkflow(convId: string, id: string): TaskOutput | null
}
