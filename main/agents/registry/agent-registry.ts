import { type AgentNote, type AgentsState, isAtWork } from '../../../shared/agents'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import { within } from '../../../shared/pacing/within'
import type { TokenLedger, TurnAgent } from '../../chat'
import { isInsideFolders, Signal } from '../../shell'
import type { ShellTask, Stopper, TaskRegistry } from '../../workspace'
import { agentNoteView, formatAgentNotes } from '../words/agent-notes'
import { AgentGate } from './agent-gate'
import type { AgentRun, PassedMail } from './agent-run'
import { isWork, type NewsStore } from './news-store'
import { NoteQueue } from './note-queue'
import { toAgentView, toShellTaskView } from './task-views'

const keptAfterEndMs = 3_600_000
const announceAfterMs = 250
/** A command may not want to end. */
const patienceMs = 5000

/** One conversation's work beside its main request. */
interface ConversationAgents {
  /** They stay when they have ended: a message lets them go on. */
  agents: Map<string, AgentRun>
  shells: Map<string, ShellTask>
  gate: AgentGate
  notes: NoteQueue
  /** What is kept for the case that its work ends with the program. */
  losses: AgentNote[]
  /**
   * What was at work in the conversation that this one was copied from, and reports here, too. By its id, what there will be
   * to say of it should it end with the program.
   */
  elsewhere: Map<string, AgentNote>
}

type Task = AgentRun | ShellTask

/** Whether work is meant that began there. */
type IsMeant = (at: ReplyTarget | undefined) => boolean

export interface StoppedTask {
  id: string
  label: string
  /** Whether it was still at work. */
  running: boolean
}

/** Everything that works for conversations besides their main requests. Nothing of it outlives the program. */
export class AgentRegistry implements TaskRegistry {
  /** For background work that is kept elsewhere. */
  readonly abandoned = new Signal<[convId: string, isMeant: IsMeant, wait: (end: Promise<unknown>) => void]>()
  readonly stopped = new Signal<[convId: string]>()
  /** What such work will have to say, should it end with the program. */
  readonly otherLosses: ((convId: string, why: string) => AgentNote[])[] = []
  /** Where such work has ended with the program before. */
  readonly otherCutOff: (() => string[])[] = []
  private readonly conversations = new Map<string, ConversationAgents>()
  private readonly announcing = new Set<string>()
  private closing = false

  constructor(
    private readonly tell: {
      changed(state: AgentsState): void
      /** Notes wait for the conversation's assistant, and nothing runs that would read them. */
      wake(convId: string): void
    },
    private readonly store: NewsStore,
  ) {}

  list(convId: string): AgentsState['list'] {
    const shells = this.shellsOf(convId).filter(task => !task.quiet)
    return [...this.agentsOf(convId).map(toAgentView), ...shells.map(toShellTaskView)]
  }

  /** Tells the page soon, and once for many changes. */
  changed(convId: string): void {
    if (this.announcing.has(convId)) return
    this.announcing.add(convId)
    setTimeout(() => {
      this.announcing.delete(convId)
      this.tell.changed({ convId, list: this.list(convId) })
      const kept = this.conversations.get(convId)?.losses.map(({ agent }) => agent)
      const atWork = this.lossesOf(convId).map(({ agent }) => agent)
      if (kept && kept.join() !== atWork.join()) this.keep(convId)
    }, announceAfterMs)
  }

  add(run: AgentRun): void {
    this.of(run.convId).agents.set(run.id, run)
    this.changed(run.convId)
  }

  /** All that it has started, the oldest first. */
  agentsOf(convId: string): AgentRun[] {
    return [...(this.conversations.get(convId)?.agents.values() ?? [])]
  }

  teammates(convId: string): AgentRun[] {
    return this.agentsOf(convId).filter(run => run.teammate && run.status !== 'stopped')
  }

  /** By its id, else the newest of that name, else of that label. */
  find(convId: string, reference: string): AgentRun | undefined {
    const runs = this.agentsOf(convId)
    const wanted = reference.trim()
    const newest = (field: 'name' | 'label') => runs.findLast(run => run[field]?.toLowerCase() === wanted.toLowerCase())
    return runs.find(({ id }) => id === wanted) ?? newest('name') ?? newest('label')
  }

  gateOf(convId: string): AgentGate {
    return this.of(convId).gate
  }

  addShell(task: ShellTask): void {
    for (const { shells } of this.conversations.values()) {
      for (const [id, { endedAt }] of shells) {
        if (endedAt !== undefined && Date.now() - endedAt > keptAfterEndMs) shells.delete(id)
      }
    }
    this.of(task.convId).shells.set(task.id, task)
    if (!task.quiet) this.changed(task.convId)
  }

  /** Those that it has started and that still run. */
  commandsOf({ convId, id }: AgentRun): ShellTask[] {
    return this.shellsOf(convId).filter(task => task.parent === id && isAtWork(task))
  }

  commandsIn(convId: string, folders: readonly string[]): ShellTask[] {
    const running = this.shellsOf(convId).filter(task => task.background && isAtWork(task))
    return running.filter(({ cwd }) => cwd !== undefined && isInsideFolders(cwd, folders))
  }

  removeShell(task: ShellTask): void {
    this.conversations.get(task.convId)?.shells.delete(task.id)
  }

  /** A command or monitor by its id, or the newest that a tool call of this id has started; else an agent. */
  task(convId: string, reference: string): Task | undefined {
    const wanted = reference.trim()
    const shells = this.shellsOf(convId)
    const shell = shells.find(({ id }) => id === wanted) ?? shells.findLast(({ path }) => path.at(-1) === wanted)
    return shell ?? this.find(convId, wanted)
  }

  /** To the agent that is to be told while it works, else to the main assistant. */
  deliver(
    { convId, replyTo, at, ledger }: Pick<Task, 'convId' | 'replyTo' | 'at' | 'ledger'>,
    news: Omit<AgentNote, 'id'>,
  ): void {
    const { notes } = this.of(convId)
    const note = { ...news, ...(at && { at: at.variantId }) }
    const run = this.agentToTell(convId, replyTo)
    if (!run) {
      notes.add(note, ledger)
      if (!goesOn.has(note.kind)) this.tellCopies(note)
      return
    }
    const sort = note.task === 'command' ? 'background command' : (note.task ?? 'sub-agent')
    passTo(run, {
      from: `${sort} "${note.label}" (${note.agent})`,
      text: formatAgentNotes([note]),
      note: agentNoteView(note),
      passOn: () => this.conversations.get(convId)?.notes.add(note, ledger),
    })
  }

  /** Delivers what an agent says, or what there is to say of it. */
  tellOf(
    { id, convId, label, name, teammate, at, ledger }: TurnAgent,
    replyTo: string,
    news: Pick<AgentNote, 'kind' | 'text' | 'partial'>,
  ): void {
    this.deliver(
      { convId, replyTo, at, ledger },
      { ...news, agent: id, label: (teammate && name) || label, ...(teammate && { teammate }) },
    )
  }

  /** An agent at work reads a message before its next step; another goes on with it. Null when it can't. */
  reach(run: AgentRun, mail: PassedMail, replyTo: string, ledger: TokenLedger): 'read' | 'woken' | null {
    run.ledger = ledger
    if (!isAtWork(run)) return run.resume?.(mail, replyTo) ? 'woken' : null
    passTo(run, mail)
    return 'read'
  }

  /**
   * In a copy of the conversation, the answers that had heard a report may be missing. Agents and workflows that are still
   * at work report there, too: their work would be paid for twice.
   */
  copyNews(from: string, to: string): void {
    const { notes, elsewhere } = this.of(from)
    const copy = this.of(to)
    const atWork = this.lossesOf(from).filter(isWork)
    copy.elsewhere = new Map([
      ...elsewhere,
      ...atWork.map(loss => [loss.agent, { ...loss, text: cutOffElsewhere }] as const),
    ])
    // On their cards there, agents have stopped. A workflow's says that its result comes.
    const agents = atWork.filter(({ task }) => !task)
    const told = agents.map(loss => ({ ...loss, kind: 'message' as const, text: atWorkElsewhere }))
    copy.notes.takeOver([...notes.all, ...told.map(note => ({ note, heardBy: [] }))])
  }

  private tellCopies(end: Omit<AgentNote, 'id'>): void {
    for (const { elsewhere, notes } of this.conversations.values()) {
      if (elsewhere.delete(end.agent)) notes.takeOver([{ note: { ...end, id: end.agent }, heardBy: [] }])
    }
  }

  notesOf(convId: string): NoteQueue {
    return this.of(convId).notes
  }

  /** Lets the assistant go on without waiting: for one task, or for all. Answers for how many. */
  background(convId: string, reference?: string): number {
    const tasks = reference === undefined ? this.tasksOf(convId) : [this.task(convId, reference)]
    const waitedFor = tasks.filter(task => task?.detach && !task.background && isAtWork(task))
    for (const task of waitedFor) task?.detach?.()
    return waitedFor.length
  }

  /** Ends an agent's round. A teammate stays on the team. */
  interrupt(convId: string, reference: string): boolean {
    const run = this.find(convId, reference)
    if (!run || !isAtWork(run)) return false
    run.round.stop(run.teammate ? 'interrupted' : 'user')
    return true
  }

  /** Null when the conversation has no such task. */
  stop(convId: string, reference: string, by: Stopper): StoppedTask | null {
    const task = this.task(convId, reference)
    if (!task) return null
    const running = isAtWork(task)
    if (running) stopTask(task, by)
    else if ('round' in task) task.retire?.(by)
    return { id: task.id, label: task.label, running }
  }

  /** The user wants an end of it all, workflows too. */
  stopAll(convId: string): void {
    this.notesOf(convId).allStopped()
    for (const task of this.tasksOf(convId).filter(isAtWork)) stopTask(task, 'user')
    this.stopped.emit(convId)
  }

  /**
   * These answers are gone, and what they have begun ends unheard; with `all`, the conversation's other work too. Resolves
   * when it has ended, so that what it still does to files can be taken back.
   */
  async abandon(convId: string, answers: readonly string[], all = false): Promise<void> {
    const isGone: IsMeant = at => at !== undefined && answers.includes(at.variantId)
    const isMeant: IsMeant = at => all || isGone(at)
    const losses = this.lossesOf(convId, 'when the user went back in the conversation')
    const ends: Promise<unknown>[] = []
    for (const task of this.tasksOf(convId).filter(({ at }) => isMeant(at))) {
      if ('round' in task) task.inbox = [] // an agent that ends passes on what it has not read
      if (isAtWork(task)) {
        stopTask(task, 'program')
        ends.push('round' in task ? task.round.over : task.ended)
      } else if ('round' in task && task.teammate && isGone(task.at)) task.retire?.('program')
    }
    // An answer that stays, or comes back, would wait for it for ever.
    const lost = losses.filter(({ at }) => all || answers.includes(at ?? ''))
    this.conversations.get(convId)?.notes.hush(lost)
    for (const loss of lost) this.tellCopies({ ...loss, text: 'It ended without a report.' })
    this.abandoned.emit(convId, isMeant, end => ends.push(end))
    await within(patienceMs, Promise.all(ends), () => {})
  }

  /** The conversation was deleted. */
  forget(convId: string): void {
    void this.abandon(convId, [], true)
    this.conversations.delete(convId)
    this.store.drop(convId)
  }

  /** For the end of the program. Agents are not stopped: they are saved as they are, and can go on after a restart. */
  async killAll(): Promise<void> {
    for (const convId of this.conversations.keys()) this.keep(convId)
    this.closing = true
    const running = this.shells.filter(isAtWork)
    for (const task of running) stopTask(task, 'program') // what was just kept tells of them
    await Promise.all(running.map(({ ended }) => ended))
    this.store.flush()
  }

  expectsResults(convId: string, all = false): boolean {
    return this.lossesOf(convId).some(loss => all || isWork(loss))
  }

  /** All that is left of its work are commands and monitors, which may never end. */
  onlyRunsCommands(convId: string): boolean {
    const isAnswered = this.conversations.get(convId)?.notes.isAnswered === true
    return isAnswered && this.expectsResults(convId, true) && !this.expectsResults(convId)
  }

  /** Conversations whose work ended with the program before. They are named once. */
  cutOff(): string[] {
    const left = this.store.cutOff().filter(convId => this.lossesOf(convId).length === 0)
    for (const convId of left) {
      this.of(convId)
      this.keep(convId)
    }
    return [...left, ...this.otherCutOff.flatMap(of => of())]
  }

  /** How many tasks go on in the background of all conversations. */
  get busy(): number {
    const tasks = [...this.conversations.keys()].flatMap(convId => this.tasksOf(convId))
    return tasks.filter(task => task.background && isAtWork(task)).length
  }

  private of(convId: string): ConversationAgents {
    const known = this.conversations.get(convId)
    if (known) return known
    const desk = { wake: () => this.tell.wake(convId), changed: () => this.keep(convId) }
    const notes = new NoteQueue(desk, this.store.afterRestart(convId))
    const made: ConversationAgents = {
      ...{ agents: new Map(), shells: new Map(), gate: new AgentGate(20), notes },
      losses: [],
      elsewhere: new Map(),
    }
    this.conversations.set(convId, made)
    return made
  }

  private keep(convId: string): void {
    const known = this.conversations.get(convId)
    if (!known) return
    if (!this.closing) known.losses = this.lossesOf(convId) // what ends now, ends with the program
    const elsewhere = [...known.elsewhere.values()].map(note => ({ note, heardBy: [] }))
    this.store.write(convId, { notes: [...known.notes.all, ...elsewhere], losses: known.losses })
  }

  private lossesOf(convId: string, why = 'when Tavrin closed'): AgentNote[] {
    const tasks = this.tasksOf(convId).filter(task => this.isAwaited(task))
    return [...tasks.map(task => lossOf(task, why)), ...this.otherLosses.flatMap(of => of(convId, why))]
  }

  /** The main assistant goes on without it, and is told of its end. */
  private isAwaited(task: Task): boolean {
    const stopper = 'round' in task ? task.round.reason : task.stoppedBy
    const isNews = stopper !== 'model' && stopper !== 'program' // though it may take its time to end
    return task.background && isAtWork(task) && isNews && !this.agentToTell(task.convId, task.replyTo)
  }

  /** None once it has ended: its news is for the main assistant then. */
  private agentToTell(convId: string, replyTo: string): AgentRun | undefined {
    const run = this.conversations.get(convId)?.agents.get(replyTo)
    return run && isAtWork(run) ? run : undefined
  }

  private tasksOf(convId: string): Task[] {
    return [...this.agentsOf(convId), ...this.shellsOf(convId)]
  }

  private get shells(): ShellTask[] {
    return [...this.conversations.keys()].flatMap(convId => this.shellsOf(convId))
  }

  shellsOf(convId: string): ShellTask[] {
    return [...(this.conversations.get(convId)?.shells.values() ?? [])]
  }
}

/** After all other news the work has ended. */
const goesOn = new Set<AgentNote['kind']>(['event', 'message', 'plan'])

const atWorkElsewhere =
  "It was at work when this chat was copied, and goes on for the other one. Its report comes here, too: don't start another for the same work."

const cutOffElsewhere =
  'It was cut off when Tavrin closed. What it has done is kept in the chat from which this one was copied: there it can go on, and the user pays less than for a new one.'

/** The assistant would wait for its end for ever. */
function lossOf(task: Task, why: string): AgentNote {
  const { id, label, at } = task
  const note = { id, agent: id, label, kind: 'stopped' as const, ...(at && { at: at.variantId }) }
  if (!('round' in task)) {
    const text = `It ended ${why} (task ${id}: ${task.command.slice(0, 300)}). Start it again if it is still needed.`
    return { ...note, task: task.kind, text }
  }
  const goOn = task.oneShot
    ? 'Start a new one if this still needs doing.'
    : `Its work so far is kept: send_message to ${id} to have it go on from where it stopped.`
  const { teammate, name = label } = task
  return { ...note, ...(teammate && { teammate, label: name }), text: `It was cut off ${why}. ${goOn}` }
}

function passTo(run: AgentRun, mail: PassedMail): void {
  run.inbox.push(mail)
  run.save?.()
}

function stopTask(task: Task, by: Stopper): void {
  if ('round' in task) task.round.stop(by)
  else {
    task.stoppedBy = by
    task.stop()
  }
}
