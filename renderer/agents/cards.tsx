/*
 * Decides which component draws a tool call in the thread. Every entry of the exported list pairs
 * a match, by tool name or by a predicate, with what to draw, and the code of each component is
 * imported through onFirstUse. The entries with a draw function of their own also hand down an
 * idPrefix extended with the part's id.
 */
import { plainCard, type ToolCard } from '../content/steps/tool-card'
import { onFirstUse } from '../kit/on-first-use'

const AgentToolStep = onFirstUse(() => import('./run/AgentToolStep'), 'AgentToolStep')
const AgentMessageStep = onFirstUse(() => import('./steps/AgentMessageStep'), 'AgentMessageStep')
const TeamTaskStep = onFirstUse(() => import('./steps/TeamTaskStep'), 'TeamTaskStep')
const PlanHandoffCard = onFirstUse(() => import('./steps/PlanHandoffCard'), 'PlanHandoffCard')
const WorkflowCard = onFirstUse(() => import('./workflows/WorkflowCard'), 'WorkflowCard')

/**
 * A send_message with a sub fits the first entry and also the plain card that lists its name, so
 * the narrower match stands before the wider one.
 */
export const agentCards: ToolCard[] = [
  {
    // A message that brings back an agent from before a restart holds that agent's new run.
    tools: ({ name, sub }) => name === 'agent' || (name === 'send_message' && sub !== undefined),
    draw: (part, { renderTool, idPrefix }) => (
      <AgentToolStep key={part.id} part={part} renderTool={renderTool} idPrefix={`${idPrefix}:a:${part.id}`} />
    ),
  },
  plainCard(['send_message', 'stop_agent', 'stop_task', 'task_output'], AgentMessageStep),
  plainCard(['task_create', 'task_update', 'task_list', 'task_get'], TeamTaskStep),
  {
    tools: ['exit_plan_mode'],
    draw: (part, { idPrefix }) => <PlanHandoffCard key={part.id} part={part} idPrefix={`${idPrefix}:p:${part.id}`} />,
  },
  {
    tools: ['workflow'],
    draw: (part, { renderTool, idPrefix }) => (
      <WorkflowCard key={part.id} part={part} renderTool={renderTool} idPrefix={`${idPrefix}:w:${part.id}`} />
    ),
  },
]
