import type { AgentNote } from '../../../shared/agents'
import { log } from '../../shell'
import { newTaskId } from '../../workspace'

/** Time for more news to come in before the assistant is woken for it. */
const wakeAfterMs = 900

/** News for the main assistant of one conversation. It reads them in its next step, or is woken for them. */
export class NoteQueue {
  private notes: AgentNote[] = []
  private mainRequest: string | null = null
  private waking: NodeJS.Timeout | undefined

  constructor(private readonly wake: () => void) {}

  add(note: Omit<AgentNote, 'id'>): void {
    this.notes.push({ ...note, id: newTaskId('a') })
    log(`agents: note for the main assistant (${note.kind}) from "${note.label}"`)
    this.wakeSoon()
  }

  take(): AgentNote[] {
    return this.notes.splice(0)
  }

  peek(): AgentNote[] {
    return [...this.notes]
  }

  mainStarted(requestId: string): void {
    this.mainRequest = requestId
    clearTimeout(this.waking)
  }

  mainEnded(requestId: string): void {
    if (this.mainRequest !== requestId) return
    this.mainRequest = null
    this.wakeSoon()
  }

  clear(): void {
    this.notes = []
    clearTimeout(this.waking)
  }

  /** While a request runs, its next step takes the notes. */
  private wakeSoon(): void {
    clearTimeout(this.waking)
    if (this.mainRequest !== null || this.notes.length === 0) return
    this.waking = setTimeout(() => {
      if (this.mainRequest === null && this.notes.length > 0) this.wake()
    }, wakeAfterMs)
  }
}
