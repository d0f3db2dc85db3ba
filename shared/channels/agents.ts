import type { AgentKindDraft, AgentKindEntry, AgentNoteView, AgentsState, TeamTask, TeamTasksState } from '../agents'
import type { OpenWorkflowParts, SavedWorkflow, WorkflowAction, WorkflowRunDetail, WorkflowRunView } from '../workflows'
import { ask, tell } from './row'

/** Helpers, teams and workflows of a conversation, and the background commands that are listed with them. */
export const agentRequests = {
  agentsList: ask<[convId: string], AgentsState['list']>('agents:list'),
  /** News that waits for the conversation's assistant. `answers`: those that are shown; others' work has news for them. */
  agentsNotes: ask<[convId: string, answers: string[]], AgentNoteView[]>('agents:notes'),
  agentsStop: ask<[convId: string, id: string], boolean>('agents:stop'),
  agentsStopAll: ask<[convId: string], boolean>('agents:stop-all'),
  /**
   * These answers are replaced, or cut off: what they have begun ends, workflows too, and what they planned for a team.
   * `all`: the conversation goes back, which can be undone, and all its work ends. Answered when it has ended.
   */
  agentsAbandon: ask<[convId: string, answers: string[], all?: boolean], void>('agents:abandon'),
  /** Conversations in which agents or workflows were at work when the program ended. Each is named once. */
  agentsCutOff: ask<[], string[]>('agents:cut-off'),
  /** Without an id, everything in the foreground. Answers how many went. */
  agentsBackground: ask<[convId: string, id?: string], number>('agents:background'),
  agentsMessage: ask<[convId: string, agentId: string, text: string], boolean>('agents:message'),
  agentsInterrupt: ask<[convId: string, agentId: string], boolean>('agents:interrupt'),
  agentKinds: ask<[folders: string[]], AgentKindEntry[]>('agents:kinds'),
  saveAgent: ask<[draft: AgentKindDraft], AgentKindEntry>('agents:save'),
  deleteAgent: ask<[file: string], boolean>('agents:delete'),
  revealAgent: ask<[file?: string], boolean>('agents:reveal'),
  teamTasks: ask<[convId: string], TeamTask[]>('team:tasks'),
  workflowList: ask<[convId?: string], WorkflowRunView[]>('workflow:list'),
  workflowGet: ask<[runId: string, open?: OpenWorkflowParts], WorkflowRunDetail | null>('workflow:get'),
  workflowDo: ask<[runId: string, action: WorkflowAction, agentId?: string], boolean>('workflow:do'),
  workflowSave: ask<
    [runId: string, where: 'project' | 'personal', name: string],
    { ok: true; file: string; name: string } | { ok: false; error: string }
  >('workflow:save'),
  workflowSaved: ask<[folders: string[]], SavedWorkflow[]>('workflow:saved'),
  workflowAllowed: ask<[], string[]>('workflow:allowed'),
  workflowRevoke: ask<[name: string], boolean>('workflow:revoke'),
  workflowReveal: ask<[file?: string], boolean>('workflow:reveal'),
}

export const agentNews = {
  onAgentsState: tell<AgentsState>('agents:state'),
  /** The id of a conversation with notes that wait for its assistant. */
  onAgentsWake: tell<string>('agents:wake'),
  onTeamTasks: tell<TeamTasksState>('team:tasks'),
  onWorkflowState: tell<WorkflowRunView>('workflow:state'),
}
