import type { AgentKind } from '../../../shared/agents'

/** What an agent is when no kind is named. */
export const generalKind: AgentKind = {
  name: 'general-purpose',
  description:
    'For complex, multi-step tasks: research, reading many sources or files, changing files, running commands, making things. Has every tool a sub-agent may have. The default.',
  source: 'builtin',
  prompt: '',
}

export const builtinAgentKinds: readonly AgentKind[] = [
  generalKind,
  {
    name: 'Explore',
    description:
      'Fast and read-only: finds files, code, passages and facts (in the open folders, documents, on the web) and reports them with exact locations. Changes nothing. Say how thorough to be: "quick", "medium" or "very thorough".',
    source: 'builtin',
    prompt: '',
    readOnly: true,
    omitInstructions: true,
    model: 'haiku',
    softModel: true,
  },
  {
    name: 'Plan',
    description:
      'Read-only research for a plan: reads what is relevant and returns the approach, the steps in order, the files to change and the risks. Changes nothing.',
    source: 'builtin',
    prompt: '',
    readOnly: true,
    omitInstructions: true,
  },
]

/** Not a kind that a file could define: a copy of the caller, with its whole conversation. */
export const forkKindName = 'fork'

/** A copy has the tools of its original, and no more. */
export function forkOf(original: AgentKind = generalKind): AgentKind {
  const { tools, disallowed, mcpServers, spawn } = original
  return { name: forkKindName, description: '', source: 'builtin', prompt: '', tools, disallowed, mcpServers, spawn }
}

export function isReservedKindName(name: string): boolean {
  return name.includes(':') || name.toLowerCase() === forkKindName
}
