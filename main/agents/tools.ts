import type { ToolFamily } from '../chat'
import { type AgentToolName, refusals } from './calls/refusals'
import type { AgentServices } from './services'

/**
 * The tools that start, message, read and stop agents, and those of their team. They are one family: a turn that starts
 * its first teammate gets the team's tools on the way.
 */
export function agentTools(services: AgentServices): ToolFamily {
  return {
    owns: name => Object.hasOwn(refusals, name),
    refuse: name => refusals[name as AgentToolName](),
    offer: async turn => (await import('./calls/offer')).offerAgentTools(turn, services),
  }
}
