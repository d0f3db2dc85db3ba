import { shortDigest } from '../../shell'

/** What an agent is asked to do. Its label and phase are only for show. */
export interface AgentTask {
  prompt: string
  schema?: Record<string, unknown>
  model?: string
  agentType?: string
  isolation?: string
  effort?: string
}

/** One agent of a run, as a relaunch needs it. "stopped": its run ended, or its tokens did, before it was done. */
export interface JournalEntry {
  key: string
  label: string
  status: 'done' | 'failed' | 'stopped'
  value?: unknown
  /** Where its changes lie, if not among the user's files. */
  left?: string
  /** It had used them up, and answered before it was done. More steps would be paid for again: the result stands. */
  ranOut?: 'steps'
}

export function journalKey({ prompt, schema, model, agentType, isolation, effort }: AgentTask): string {
  const task = JSON.stringify([prompt, schema, model, agentType, isolation, effort])
  return shortDigest(task, 16)
}

/** Gives a relaunched run the results that were paid for already. */
export class Replay {
  /** What no agent has asked for yet. */
  constructor(public entries: JournalEntry[]) {}

  /** Null: the agent has to work. After one that is new or had failed, all do: they may build on what it changes. */
  take(key: string): JournalEntry | null {
    const at = this.entries.findIndex(entry => entry.key === key)
    const [entry] = at < 0 ? [] : this.entries.splice(at, 1)
    if (!entry || entry.status === 'failed') this.entries = []
    return entry?.status === 'done' ? entry : null
  }
}
