import { setTimeout as sleep } from 'node:timers/promises'
import { asText, ellipsize, isRecord, messageOf, valueText } from '../../../shared/basics/values'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import { Postponed } from '../../../shared/pacing/postponed'
import { Slots } from '../../../shared/pacing/slots'
import type { WorkflowAction, WorkflowRunView, WorkflowStatus } from '../../../shared/workflows'
import type { TokenLedger } from '../../chat'
import { log } from '../../shell'
import type { Stopper } from '../../workspace'
import type { FromScript } from '../sandbox/messages'
import type { ScriptThread } from '../sandbox/script-thread'
import { ScriptFault } from '../script/source-text'
import { compileWorkflowScript, type WorkflowMeta, type WorkflowPhase } from '../script/workflow-script'
import { type JournalEntry, Replay } from './journal'
import type { RunFolder } from './run-folder'
import { tokensOf, viewOf, type WholeRun } from './run-view'
import { Stagger } from './stagger'
import { type AgentOutcome, readAgentRequest, WorkflowAgent } from './workflow-agent'

export interface RunOrder {
  convId: string
  /** The request, message and call that started it. */
  requestId: string
  at?: ReplyTarget
  callId: string
  ledger: TokenLedger
  script: string
  meta: WorkflowMeta
  args: unknown
  /** Tokens that the script should aim for. Nothing is stopped when they are spent. */
  budget: number | null
  /** Agents at once. */
  concurrency: number
  /** With more agents the user is warned. Null: never. */
  largeAt: number | null
  relaunchOf?: string
  /** Results of the run that it relaunches. */
  journal: JournalEntry[]
}

/** What a run needs of the turn that started it, long after that turn has ended. */
export interface RunHost {
  runAgent(agent: WorkflowAgent, signal: AbortSignal, onEvent: (event: TurnEvent) => void): Promise<AgentOutcome>
  /** The script of a workflow that this one wants to run. Throws when there is none. */
  resolveChild(ref: { name: string; scriptPath: string }): string
  changed(view: WorkflowRunView): void
  ended(run: WorkflowRun): void
}

const agentsPerRun = 1000
const childrenPerRun = 1000
const sortsOfFaults = 10
/** Phases that have agents are always shown. */
const emptyPhasesShown = 200

/** One run of a script: it serves what the script asks for, and keeps the user and the disk in step. */
export class WorkflowRun {
  status: WorkflowStatus = 'running'
  readonly startedAt = Date.now()
  endedAt: number | undefined
  readonly phases = new Map<string, WorkflowPhase>()
  readonly agents: WorkflowAgent[] = []
  readonly logs: string[] = []
  /** Errors that cost items of `parallel()` and `pipeline()`, and how many. */
  readonly faults = new Map<string, number>()
  resultText = ''
  error = ''
  stoppedBy: Stopper | undefined
  /** The script returned while it was about to ask for more agents. */
  endedEarly = false
  /** The file that its script was saved to. */
  saved: string | undefined
  private children = 0
  private readonly slots: Slots
  private readonly stagger = new Stagger()
  private readonly replay: Replay
  private readonly publishing = new Postponed(() => this.host.changed(this.view), 300, 50)
  private readonly saving = new Postponed(() => this.save(), 800, 50)

  constructor(
    readonly id: string,
    readonly order: RunOrder,
    readonly folder: RunFolder,
    private readonly thread: ScriptThread,
    private readonly host: RunHost,
  ) {
    this.slots = new Slots(order.concurrency)
    this.replay = new Replay([...order.journal])
    for (const phase of order.meta.phases) this.addPhase(phase)
  }

  get isLive(): boolean {
    return this.status === 'running' || this.status === 'paused'
  }

  get view(): WorkflowRunView {
    return viewOf(this)
  }

  get whole(): WholeRun {
    return { ...this.view, script: this.order.script, agentList: this.agents.map(agent => agent.view) }
  }

  start(): void {
    const { script, args, budget, relaunchOf, journal } = this.order
    this.thread.start(args, budget, message => this.fromScript(message))
    this.folder.keepScript(script)
    this.saving.now()
    const relaunch = relaunchOf ? ` (relaunch of ${relaunchOf}, ${journal.length} agent(s) kept)` : ''
    log(`workflow ${this.id} started${relaunch}`)
    this.publishing.now()
  }

  /** False when the action does not apply now. */
  act(action: WorkflowAction, agentId?: string): boolean {
    if (action === 'stop') return this.stop('user')
    if (action === 'pause' || action === 'resume') return this.setPaused(action === 'pause')
    const wish = action === 'stop-agent' ? 'stop' : action === 'restart-agent' && 'restart'
    return wish !== false && this.agents.find(({ id }) => id === agentId)?.interrupt(wish) === true
  }

  stop(by: Stopper): boolean {
    if (!this.isLive) return false
    this.stoppedBy = by
    this.finish('stopped', null, by === 'user' ? 'stopped by the user' : 'stopped')
    return true
  }

  /** Stopped agents still finish a step, or clear their worktree away. False when some are at it after 5 s. */
  async settled(signal?: AbortSignal): Promise<boolean> {
    for (let tries = 0; this.slots.taken > 0 && tries < 50 && !signal?.aborted; tries++) await sleep(100)
    return this.slots.taken === 0
  }

  markSaved(file: string): void {
    this.saved = file
    this.publishing.now()
    this.saving.soon()
  }

  /** Agents at work go on, and so does the script. */
  private setPaused(paused: boolean): boolean {
    if (this.status !== (paused ? 'running' : 'paused')) return false
    this.status = paused ? 'paused' : 'running'
    this.slots.setLimit(paused ? 0 : this.order.concurrency)
    log(`workflow ${this.id} ${paused ? 'paused' : 'resumed'}`)
    this.publishing.now()
    return true
  }

  /** What can't be served is the script's error to catch, when it waits for an answer. */
  private fromScript(message: FromScript): void {
    try {
      if (message.t === 'done') {
        this.endedEarly = message.early
        this.finish('done', JSON.parse(message.payload), '')
      }
      if (message.t === 'fail') this.finish('failed', null, message.payload || 'the script failed')
      if ('data' in message) this.serve(message, Object(JSON.parse(message.data)))
    } catch (error) {
      if ('id' in message) this.thread.post({ t: 'result', id: message.id, ok: false, payload: messageOf(error) })
      else this.finish('failed', null, `the script stopped with an error: ${messageOf(error)}`)
    }
  }

  private serve(message: FromScript, data: Record<string, unknown>): void {
    if (message.t === 'agent') this.addAgent(message.id, data)
    else if (message.t === 'workflow') this.addChild(message.id, data)
    else if (message.t === 'log') this.addLog(asText(data.text))
    else if (message.t === 'fault') this.addFault(asText(data.text))
    else if (this.phases.size < emptyPhasesShown) this.addPhase({ title: asText(data.title) })
    this.publishing.soon()
  }

  private addLog(text: string): void {
    if (text && this.logs.push(ellipsize(text, 2000)) > 200) this.logs.shift()
  }

  private addFault(text: string): void {
    const times = this.faults.get(text) ?? 0
    if (times > 0 || this.faults.size < sortsOfFaults) this.faults.set(text, times + 1)
  }

  private addPhase(phase: WorkflowPhase): void {
    if (phase.title && !this.phases.has(phase.title)) this.phases.set(phase.title, phase)
  }

  private addChild(id: number, { ref, args }: Record<string, unknown>): void {
    if (++this.children > childrenPerRun) {
      throw new ScriptFault(`this run has started ${childrenPerRun} workflows, the most one run may`)
    }
    const { name, scriptPath } = isRecord(ref) ? ref : { name: '', scriptPath: '' }
    const script = this.host.resolveChild({ name: asText(name), scriptPath: asText(scriptPath) })
    this.thread.post({ t: 'child', id, script: compileWorkflowScript(script).code, args: JSON.stringify(args ?? null) })
  }

  private addAgent(id: number, data: Record<string, unknown>): void {
    const seq = this.agents.length
    if (seq >= agentsPerRun) throw new ScriptFault(`this run has started ${agentsPerRun} agents, the most one run may`)
    const task = readAgentRequest(data)
    task.phase ||= [...this.phases.keys()].at(-1) ?? ''
    const agent = new WorkflowAgent({ id: this.id, requestId: this.order.requestId }, seq, task)
    this.addPhase({ title: task.phase })
    this.agents.push(agent)
    const earlier = this.replay.take(agent.key)
    if (earlier) agent.takeOver(earlier)
    this.record(agent)
    void this.see(agent).then(() =>
      this.thread.post({ t: 'result', id, ok: true, payload: JSON.stringify(agent.value) }),
    )
  }

  /** Sees an agent through to its end. */
  private async see(agent: WorkflowAgent): Promise<void> {
    while (agent.status === 'queued') {
      await this.slots.take()
      await this.stagger.wait(agent.sort)
      if (this.isLive) await this.runAgent(agent)
      this.slots.give()
    }
  }

  private async runAgent(agent: WorkflowAgent): Promise<void> {
    const { sort } = agent
    const signal = agent.begin()
    this.publishing.soon()
    const outcome = await this.host
      .runAgent(agent, signal, event => {
        if (['text', 'reasoning', 'tool_start'].includes(event.type)) this.stagger.release(sort)
        if (agent.follow(event)) this.progressed(event)
      })
      .catch(error => ({ value: null, error: messageOf(error) }))
    this.stagger.release(sort)
    agent.end(outcome)
    if (agent.status === 'failed') log(`workflow ${this.id}: an agent failed — ${outcome.error}`)
    this.record(agent)
  }

  private progressed({ type }: TurnEvent): void {
    if (type === 'usage') this.thread.post({ t: 'spent', n: tokensOf(this.agents) })
    if (type === 'tool_wait' || type === 'tool_resume') this.publishing.now()
    else this.publishing.soon()
  }

  private record(agent: WorkflowAgent): void {
    if (this.isLive) this.folder.keepChange(agent.seq, agent.journalEntry)
    this.publishing.soon()
    this.saving.soon()
  }

  private save(): void {
    const { view, whole: detail, agents } = this
    const { args, budget } = this.order
    this.folder.keepRun({ v: 1, view, detail, journal: agents.map(agent => agent.journalEntry), args, budget })
  }

  private finish(status: WorkflowStatus, result: unknown, error: string): void {
    if (!this.isLive) return
    Object.assign(this, { resultText: valueText(result), status, error, endedAt: Date.now() })
    this.thread.close()
    this.slots.setLimit(0)
    for (const agent of this.agents) {
      agent.abandon()
      this.stagger.release(agent.sort)
    }
    const seconds = Math.round((Date.now() - this.startedAt) / 1000)
    const work = `${this.agents.length} agent(s), ${tokensOf(this.agents)} tokens, ${seconds} s`
    log(`workflow ${this.id}: ${status}; ${work}`) // its error is the script's, in words of the chat
    this.publishing.now()
    this.saving.now()
    this.folder.keepResult(result)
    this.host.ended(this)
  }
}
