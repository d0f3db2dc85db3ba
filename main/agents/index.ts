export type { AgentRun } from './registry/agent-run'
export type { AgentJob, AgentJobEnd } from './runs/run-agent'
export { type Agents, setup } from './setup'
export { dateLine } from './words/prompts'
