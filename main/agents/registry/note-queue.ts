import type { AgentNote } from '../../../shared/agents'
import type { ChatRequest } from '../../../shared/chat'
import { log } from '../../shell'
import { newTaskId } from '../../workspace'

/** Time for more news to come in before the assistant is woken for it. */
const wakeAfterMs = 900

/** So many that were heard are kept: the answers that heard them may be replaced. */
const mostHeard = 60

type Hearer = Pick<ChatRequest, 'requestId' | 'target' | 'answersBefore'>

interface HeldNote {
  note: AgentNote
  /** It wakes nobody, and is told with the next turn. */
  quiet?: true
  /** The request that was told of it last. */
  toldTo?: string
  /** The answers that have come to a good end with it. */
  heardBy: string[]
}

/** News for the main assistant of one conversation. It reads them in its next step, or is woken for them. */
export class NoteQueue {
  private notes: HeldNote[] = []
  private mainRequest: string | null = null
  private waking: NodeJS.Timeout | undefined

  constructor(private readonly wake: () => void) {}

  add(note: Omit<AgentNote, 'id'>): void {
    this.notes.push({ note: { ...note, id: newTaskId('a') }, heardBy: [] })
    log(`agents: note for the main assistant (${note.kind}) from "${note.label}"`)
    this.wakeSoon()
  }

  /**
   * All that a request has to be told now: also what was lost with an answer that failed, was stopped or is no longer
   * part of the conversation. News of work that began in another version of it waits for that version.
   */
  take(request: Hearer): AgentNote[] {
    const { requestId, target, answersBefore: before } = request
    const isHeard = ({ toldTo, heardBy }: HeldNote) =>
      toldTo === requestId || heardBy.some(answer => before?.includes(answer) ?? true)
    const due = this.notes.filter(held => isFor(held, before, target?.variantId) && !isHeard(held))
    for (const held of due) held.toldTo = requestId
    return due.map(({ note }) => note)
  }

  /** The answer is there. */
  used({ requestId, target }: Hearer): void {
    for (const { toldTo, heardBy } of this.notes) if (toldTo === requestId) heardBy.push(target?.variantId ?? '')
    const heard = this.notes.filter(({ heardBy }) => heardBy.length > 0)
    const old = new Set(heard.slice(0, -mostHeard))
    this.notes = this.notes.filter(held => !old.has(held))
  }

  /** What nobody has been told yet. `answers`: those that the conversation shows. */
  peek(answers?: readonly string[]): AgentNote[] {
    return this.notes.filter(held => isNews(held) && isFor(held, answers)).map(({ note }) => note)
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

  /** What has come up to now wakes nobody. */
  hush(): void {
    for (const held of this.notes) held.quiet = true
    clearTimeout(this.waking)
  }

  /** While a request runs, its next step takes the notes. */
  private wakeSoon(): void {
    clearTimeout(this.waking)
    if (this.mainRequest !== null || !this.notes.some(isNews)) return
    this.waking = setTimeout(() => {
      if (this.mainRequest === null && this.notes.some(isNews)) this.wake()
    }, wakeAfterMs)
  }
}

function isNews({ quiet, toldTo }: HeldNote): boolean {
  return !quiet && toldTo === undefined
}

/** Whether the work began in one of these answers. */
function isFor({ note: { at } }: HeldNote, answers?: readonly string[], own?: string): boolean {
  return at === undefined || answers === undefined || at === own || answers.includes(at)
}
