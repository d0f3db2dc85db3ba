import type { Conversation } from '../../../shared/conversation'
import type { RewindEntry } from '../../../shared/workspace'

/** What tools did in folders after a message. */
export interface FileJournal {
  /** Oldest first. */
  changes: RewindEntry[]
  /** The calls that made them. */
  ids: string[]
  /** Every path touched. */
  files: string[]
  /** Lines. */
  added: number
  removed: number
  /** Commands run meanwhile, whose effects can't be taken back. */
  commands: number
}

export type RewindMode = 'both' | 'conversation' | 'code'

export function fileChangesAfter(_conversation: Conversation, _index: number): FileJournal {
  return { changes: [], ids: [], files: [], added: 0, removed: 0, commands: 0 }
}

/** Goes back to before a message of the user. False when nothing was done. */
export async function rewindTo(_convId: string, _msgId: string, _mode: RewindMode): Promise<boolean> {
  return false
}
