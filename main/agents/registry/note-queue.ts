import type { AgentNote } from '../../../shared/agents'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { Cause, TokenLedger } from '../../chat'
import { log } from '../../shell'
import { newTaskId } from '../../workspace'
import type { HeldNote } from './news-store'

/** Time for more news to come in before the assistant is woken for it. */
const wakeAfterMs = 900

/** So many that were heard are kept: the answers that heard them may be replaced. */
const mostHeard = 60

type Hearer = Pick<ChatRequest, 'requestId' | 'target' | 'answersBefore'>

/** News for the main assistant of one conversation. It reads them in its next step, or is woken for them. */
export class NoteQueue {
  private mainRequest: string | null = null
  private waking: NodeJS.Timeout | undefined
  /** The user has stopped all work since the last request began. */
  private isStopped = false
  /** Of the task for which the last request works. */
  ledger: TokenLedger = { spent: 0, limit: 0 }
  /** Tasks that the user has stopped. Their news waits for the user's next message. */
  private readonly stopped = new Set<TokenLedger>()
  private readonly ledgers = new WeakMap<HeldNote, TokenLedger>()

  constructor(
    private readonly desk: {
      wake(): void
      /** There is something new to be kept. */
      changed(): void
    },
    private notes: HeldNote[] = [],
  ) {}

  /** Heard or not. */
  get all(): readonly HeldNote[] {
    return this.notes
  }

  /** The assistant has ended its turn. */
  get isAnswered(): boolean {
    return this.mainRequest === null
  }

  /** `ledger`: of the task that the news is from. */
  add(note: Omit<AgentNote, 'id'>, ledger: TokenLedger): void {
    const quiet = note.kind === 'stopped' && this.isStopped
    const held: HeldNote = { note: { ...note, id: newTaskId('a') }, heardBy: [], ...(quiet && { quiet }) }
    this.notes.push(held)
    this.ledgers.set(held, ledger)
    log(`agents: note for the main assistant (${note.kind})`)
    this.desk.changed()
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
    const due = this.notes.filter(
      held => isFor(held, before, target?.variantId) && !isHeard(held) && !this.isOfStopped(held),
    )
    for (const held of due) held.toldTo = requestId
    if (due.length > 0) this.desk.changed()
    return due.map(({ note }) => note)
  }

  /** The answer is there. */
  used({ requestId, target }: Hearer): void {
    const told = this.notes.filter(({ toldTo }) => toldTo === requestId)
    if (told.length === 0) return
    for (const { heardBy } of told) heardBy.push(target?.variantId ?? '')
    const heard = this.notes.filter(({ heardBy }) => heardBy.length > 0)
    const old = new Set(heard.slice(0, -mostHeard))
    this.notes = this.notes.filter(held => !old.has(held))
    this.desk.changed()
  }

  /** What nobody has been told yet. `answers`: those that the conversation shows. */
  peek(answers?: readonly string[]): AgentNote[] {
    return this.news.filter(held => isFor(held, answers)).map(({ note }) => note)
  }

  takeOver(notes: readonly HeldNote[]): void {
    this.notes.push(...structuredClone(notes).map(held => ({ ...held, quiet: true as const })))
    this.desk.changed()
  }

  /** Its first step takes all that there is for it. Ended before that, it isn't begun anew: the user may have stopped it. */
  mainStarted({ requestId, target, answersBefore }: Hearer, cause: Cause = 'user'): void {
    const tasks = cause === 'news' ? this.news.flatMap(held => this.ledgers.get(held) ?? []) : []
    // The one that has spent most may have to ask the user first.
    const [goesOn] = tasks.sort((one, other) => other.spent - one.spent)
    this.ledger = goesOn ?? { spent: 0, limit: 0 }
    if (!goesOn && cause !== 'timer') this.stopped.clear() // the user may also have an answer to news written anew
    this.mainRequest = requestId
    this.isStopped = false
    for (const held of this.notes) if (isFor(held, answersBefore, target?.variantId)) held.quiet = true
    clearTimeout(this.waking)
  }

  /** An assistant that was woken for what ends now might begin it anew. */
  allStopped(): void {
    this.isStopped = true
  }

  stop(task: TokenLedger): void {
    this.stopped.add(task)
  }

  mainEnded(requestId: string): void {
    if (this.mainRequest !== requestId) return
    this.mainRequest = null
    this.wakeSoon()
  }

  /** What has come up to now wakes nobody, nor does what is added here. */
  hush(more: AgentNote[]): void {
    this.notes.push(...more.map(note => ({ note, heardBy: [] })))
    for (const held of this.notes) held.quiet = true
    if (more.length > 0) this.desk.changed()
    clearTimeout(this.waking)
  }

  /** While a request runs, its next step takes the notes. */
  private wakeSoon(): void {
    clearTimeout(this.waking)
    if (this.mainRequest !== null || this.news.length === 0) return
    this.waking = setTimeout(() => {
      if (this.mainRequest === null && this.news.length > 0) this.desk.wake()
    }, wakeAfterMs)
  }

  /** What the assistant is woken for. */
  private get news(): HeldNote[] {
    return this.notes.filter(held => !held.quiet && held.toldTo === undefined && !this.isOfStopped(held))
  }

  private isOfStopped(held: HeldNote): boolean {
    const task = this.ledgers.get(held)
    return task !== undefined && this.stopped.has(task)
  }
}

/** Whether the work began in one of these answers. */
function isFor({ note: { at } }: HeldNote, answers?: readonly string[], own?: string): boolean {
  return at === undefined || answers === undefined || at === own || answers.includes(at)
}
