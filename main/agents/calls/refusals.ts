/*
 * Holds the answers for turns that may not use a tool, looked up by its name. They are functions,
 * so texts are translated when a refusal is given, not when the module loads.
 */
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { failedCall } from '../../../shared/tools/tool-failure'
import { type Refusal, refused } from './call-parts'

export const agentsUnavailable = (): Refusal => [
  'Error: sub-agents are not available here.',
  translate('现在用不了子智能体'),
]

const noAgents = () => refused('', agentsUnavailable())

const noTeam = (): ToolResult => ({
  ok: false,
  text: 'Error: there is no team task list here — start teammates first (agent with teammate: true).',
  meta: { kind: 'team-task', op: 'list', error: translate('这里没有团队任务清单') },
})

const notPlanning = (): ToolResult => failedCall('Error: you are not in plan mode.', translate('不在计划模式'))

/** Every tool of the family, with its answer to a turn that may not use it. */
export const refusals = {
  agent: noAgents,
  send_message: noAgents,
  task_output: noAgents,
  stop_task: noAgents,
  stop_agent: noAgents,
  exit_plan_mode: notPlanning,
  task_create: noTeam,
  task_update: noTeam,
  task_list: noTeam,
  task_get: noTeam,
}

/**
 * Derived from the keys above: a new name also requires an entry in the tool table of offer.ts.
 */
export type AgentToolName = keyof typeof refusals
