/** Sub-agents, teams and workflows: their cards in the thread, the panel over the message box, and their settings. */
import { onFirstUse } from '../kit/on-first-use'

export { agentCards } from './cards'
export { AgentPanelSlot } from './panel/AgentPanelSlot'

export const AgentNotes = onFirstUse(() => import('./notes/AgentNotes'), 'AgentNotes')
export const AgentsNoticeChip = onFirstUse(() => import('./notes/AgentNotes'), 'AgentsNoticeChip')
export const AgentsSettingsPage = onFirstUse(() => import('./settings/AgentsSettingsPage'), 'AgentsSettingsPage')
export const WorkflowProgressModal = onFirstUse(
  () => import('./progress/WorkflowProgressModal'),
  'WorkflowProgressModal',
)
