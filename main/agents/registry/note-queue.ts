import type { AgentNote } from '../../../shared/agents'
import { log } from '../../shell'
import { newTaskId } from '../../workspace'

/** Time for more news to come in before the assistant is woken for it. */
const wakeAfterMs = 900

/** What an answer was told, by the request that wrote it. */
interface Told {
  requestId: string
  /** The answer, when it was begun for news. */
  answer: string | undefined
  notes: AgentNote[]
  /** It has come to its end. */
  used: boolean
}

/** News for the main assistant of one conversation. It reads them in its next step, or is woken for them. */
export class NoteQueue {
  private notes: AgentNote[] = []
  private last: Told | null = null
  private mainRequest: string | null = null
  private waking: NodeJS.Timeout | undefined

  constructor(private readonly wake: () => void) {}

  add(note: Omit<AgentNote, 'id'>): void {
    this.notes.push({ ...note, id: newTaskId('a') })
    log(`agents: note for the main assistant (${note.kind}) from "${note.label}"`)
    this.wakeSoon()
  }

  /** All that a request has to be told now: also what was lost with an answer that failed, or is written once more. */
  take(requestId: string, answer?: string): AgentNote[] {
    const { last } = this
    const isNew = last?.requestId !== requestId
    const again = last && isNew && (!last.used || (answer !== undefined && last.answer === answer)) ? last.notes : []
    const notes = [...again, ...this.notes.splice(0)]
    if (last && !isNew) last.notes.push(...notes)
    else if (notes.length > 0) this.last = { requestId, answer, notes: [...notes], used: false }
    return notes
  }

  /** The answer is there. */
  used(requestId: string): void {
    if (this.last?.requestId === requestId) this.last.used = true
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
    this.last = null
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
