import type { AgentNote, AgentsState } from '../../shared/agents'
import type { ShellTask } from '../../shared/workspace'
import type { TaskRegistry } from '../workspace'
import { NoteQueue } from './note-queue'
import { toShellTaskView } from './shell-task-view'

const keptAfterEndMs = 3_600_000
const announceAfterMs = 250

/** One conversation's work beside its main request. */
interface ConversationAgents {
  shells: Map<string, ShellTask>
  notes: NoteQueue
  announcing?: NodeJS.Timeout | undefined
}

export interface StoppedTask {
  id: string
  label: string
  /** Whether it was still at work. */
  running: boolean
}

/** Everything that works for conversations besides their main requests. Nothing of it outlives the program. */
export class AgentRegistry implements TaskRegistry {
  private readonly conversations = new Map<string, ConversationAgents>()

  constructor(
    private readonly tell: {
      changed(state: AgentsState): void
      /** Notes wait for the conversation's assistant, and nothing runs that would read them. */
      wake(convId: string): void
    },
  ) {}

  list(convId: string): AgentsState['list'] {
    return this.shellsOf(convId)
      .filter(task => !task.quiet)
      .map(toShellTaskView)
  }

  addShell(task: ShellTask): void {
    const { shells } = this.of(task.convId)
    for (const [id, { endedAt }] of shells) {
      if (endedAt !== undefined && Date.now() - endedAt > keptAfterEndMs) shells.delete(id)
    }
    shells.set(task.id, task)
    if (!task.quiet) this.changed(task.convId)
  }

  removeShell(task: ShellTask): void {
    this.conversations.get(task.convId)?.shells.delete(task.id)
  }

  /** By its id, or by the tool call that started it. */
  shell(convId: string, reference: string): ShellTask | null {
    const wanted = reference.trim()
    const tasks = this.shellsOf(convId)
    return tasks.find(({ id }) => id === wanted) ?? tasks.find(({ path }) => path.at(-1) === wanted) ?? null
  }

  /** Tells the page soon, and once for many changes. */
  changed(convId: string): void {
    const entry = this.of(convId)
    entry.announcing ??= setTimeout(() => {
      entry.announcing = undefined
      this.tell.changed({ convId, list: this.list(convId) })
    }, announceAfterMs)
  }

  /** Null when there is no such task. */
  stop(convId: string, reference: string, by: 'user' | 'model'): StoppedTask | null {
    const task = this.shell(convId, reference)
    if (!task) return null
    const running = task.status === 'running'
    if (running) stopShell(task, by)
    return { id: task.id, label: task.label, running }
  }

  stopAll(convId: string): void {
    for (const task of this.shellsOf(convId)) if (task.status === 'running') stopShell(task, 'user')
  }

  /** For the end of the program. */
  async killAll(): Promise<void> {
    const running = this.allShells.filter(({ status }) => status === 'running')
    for (const task of running) task.stop()
    await Promise.all(running.map(({ ended }) => ended))
  }

  /** The conversation was deleted. */
  forget(convId: string): void {
    this.stopAll(convId)
    this.conversations.get(convId)?.notes.clear()
    this.conversations.delete(convId)
  }

  /** Lets the assistant go on without waiting: for one task, or for all. Answers for how many. */
  background(convId: string, reference?: string): number {
    const named = reference === undefined ? null : this.shell(convId, reference)
    const tasks = reference === undefined ? this.shellsOf(convId) : named ? [named] : []
    const waitedFor = tasks.filter(task => !task.background && task.detach && task.status === 'running')
    for (const task of waitedFor) task.detach?.()
    return waitedFor.length
  }

  /** How many tasks go on in the background of all conversations. */
  get busy(): number {
    return this.allShells.filter(task => task.background && task.status === 'running').length
  }

  deliver({ convId }: ShellTask, note: Omit<AgentNote, 'id'>): void {
    this.of(convId).notes.add(note)
  }

  notesOf(convId: string): NoteQueue {
    return this.of(convId).notes
  }

  private of(convId: string): ConversationAgents {
    const known = this.conversations.get(convId)
    if (known) return known
    const made: ConversationAgents = { shells: new Map(), notes: new NoteQueue(() => this.tell.wake(convId)) }
    this.conversations.set(convId, made)
    return made
  }

  private shellsOf(convId: string): ShellTask[] {
    return [...(this.conversations.get(convId)?.shells.values() ?? [])]
  }

  private get allShells(): ShellTask[] {
    return [...this.conversations.keys()].flatMap(convId => this.shellsOf(convId))
  }
}

function stopShell(task: ShellTask, by: 'user' | 'model'): void {
  task[by === 'user' ? 'stoppedByUser' : 'stoppedByModel'] = true
  task.stop()
}
