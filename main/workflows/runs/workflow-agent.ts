import { asText, ellipsize, isRecord, valueText } from '../../../shared/basics/values'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { PlanStep } from '../../../shared/tools/tool'
import type { WorkflowAgentCall, WorkflowAgentView, WorkflowAsk } from '../../../shared/workflows'
import { checkSchemaSatisfiable } from '../results/json-schema'
import { ScriptFault } from '../script/source-text'
import { type AgentTask, type JournalEntry, journalKey } from './journal'

/** A call of `agent()`, checked. */
export interface AgentRequest extends AgentTask {
  label: string
  phase: string
}

/** How an agent's turn ended. A value of null: it failed or was stopped. */
export interface AgentOutcome extends Pick<JournalEntry, 'left'> {
  value: unknown
  error?: string
  /** What was used up before it was done. */
  ranOut?: 'tokens' | 'steps'
  model?: string
  type?: string
}

export function readAgentRequest({ prompt, opts }: Record<string, unknown>): AgentRequest {
  if (typeof prompt !== 'string') throw new ScriptFault('agent(prompt, opts): prompt must be a string')
  const { label, phase, schema, model, agentType, isolation, effort } = isRecord(opts) ? opts : ({} as never)
  const obstacle = schema != null && checkSchemaSatisfiable(schema)
  if (obstacle) throw new ScriptFault(`agent(): ${obstacle} — the agent wasn't started`)
  const choices = Object.entries({ model, agentType, isolation, effort }).filter(([, name]) => typeof name === 'string')
  return {
    prompt,
    label: ellipsize((asText(label) || (/\S.{0,400}/.exec(prompt)?.[0] ?? '')).replace(/\s+/g, ' ').trim(), 80),
    phase: asText(phase).slice(0, 160),
    ...(isRecord(schema) && { schema }),
    ...Object.fromEntries(choices),
  }
}

export const resultInViews = 6000
/** The error of an agent that the user stopped, and not its whole run. */
export const stoppedByUser = 'stopped by you'
const callsShown = 24

/** One agent that a script has asked for, from its place in the queue to its result. */
export class WorkflowAgent {
  readonly id: string
  readonly label: string
  readonly key: string
  /** Its approvals are answered under this id. */
  readonly requestId: string
  status: WorkflowAgentView['status'] = 'queued'
  tokens = 0
  value: unknown = null
  left = ''
  ranOut: AgentOutcome['ranOut']
  /** Its calls that wait for the user's word, by id. */
  readonly asks = new Map<string, WorkflowAsk>()
  private readonly calls = new Map<string, WorkflowAgentCall>()
  private facts: Pick<WorkflowAgentView, 'startedAt' | 'endedAt' | 'plan' | 'result' | 'error'> = {}
  private ran: Pick<WorkflowAgentView, 'model' | 'type'>
  private stopper: AbortController | null = null
  private wish: 'stop' | 'restart' | null = null

  constructor(
    run: { id: string; requestId: string },
    readonly seq: number,
    readonly task: AgentRequest,
  ) {
    this.id = `${run.id}-${seq + 1}`
    this.label = task.label || `agent ${seq + 1}`
    this.key = journalKey(task)
    this.requestId = `${run.requestId}~wf~${this.id}`
    this.ran = { model: task.model ?? '', type: task.agentType ?? 'general-purpose' }
  }

  /** Agents of one sort send the same beginning. */
  get sort(): string {
    const { model, effort, agentType, schema, isolation } = this.task
    return JSON.stringify([model, effort, agentType ?? 'general-purpose', schema, isolation])
  }

  /** The worktree in which it changes files, if not the user's. */
  get worktree(): string | undefined {
    return this.task.isolation?.trim().toLowerCase() === 'worktree' ? `wf-${this.id}` : undefined
  }

  takeOver({ value = null, left = '', ranOut }: JournalEntry): void {
    Object.assign(this, { left, ranOut })
    this.settle('cached', { value })
  }

  begin(): AbortSignal {
    this.status = 'running'
    this.facts = { startedAt: Date.now() }
    this.calls.clear()
    this.wish = null
    this.stopper = new AbortController()
    return this.stopper.signal
  }

  /** Keeps step with the events of its turn. Answers whether there is something new to show. */
  follow(event: TurnEvent): boolean {
    if (event.type === 'usage') this.tokens += event.usage.input + event.usage.output
    else if (this.status !== 'running') return false
    else if (event.type === 'tool_start') this.openCall(event)
    else if (event.type === 'tool_args' && event.queued) this.calls.delete(event.id)
    else if (event.type === 'tool_end') this.closeCall(event)
    else if (event.type === 'tool_wait') this.holdCall(event)
    else if (event.type === 'tool_resume') this.changeCall(event.id, { status: 'running' })
    else return false
    return true
  }

  /** On the user's word. False when it is not at work. */
  interrupt(wish: 'stop' | 'restart'): boolean {
    if (this.status !== 'running') return false
    this.wish = wish
    this.stopper?.abort()
    return true
  }

  /** Its turn has ended. After a restart it is queued again. */
  end({ value, error, left = '', ranOut, model, type }: AgentOutcome): void {
    Object.assign(this, { left, ranOut })
    this.ran = { model: model || this.ran.model, type: type || this.ran.type }
    if (this.status !== 'running') return
    if (this.wish === 'restart') this.settle('queued', { value: null })
    else if (this.wish === 'stop') this.settle('stopped', { value: null, error: stoppedByUser })
    else this.settle(value === null ? 'failed' : 'done', { value, error })
  }

  /** Its run has ended. */
  abandon(): void {
    if (this.status !== 'queued' && this.status !== 'running') return
    this.settle('stopped', { value: null, error: 'stopped' })
    this.stopper?.abort()
  }

  /** "stopped": the run ended before it did. */
  get outcome(): JournalEntry['status'] {
    if (this.status === 'done' || this.status === 'cached') return 'done'
    return this.status === 'failed' || this.wish === 'stop' ? 'failed' : 'stopped'
  }

  get journalEntry(): JournalEntry {
    const { key, label, value, left, outcome, ranOut } = this
    if (ranOut === 'tokens') return { key, label, status: 'stopped', ...(left && { left }) }
    const isDone = outcome === 'done'
    return {
      ...{ key, label, status: outcome },
      ...(isDone && { value }),
      ...(isDone && ranOut && { ranOut }),
      ...(left && { left }),
    }
  }

  get view(): WorkflowAgentView {
    const { id, seq, label, status, tokens, task } = this
    return {
      ...{ id, seq, label, status, tokens, ...this.ran, ...this.facts },
      phase: task.phase,
      prompt: ellipsize(task.prompt, 8000),
      calls: [...this.calls.values()],
      ...(task.schema && { schema: true }),
    }
  }

  private settle(status: WorkflowAgentView['status'], { value, error }: AgentOutcome): void {
    this.status = status
    this.value = value
    for (const [id, call] of this.calls) {
      if (call.status === 'running' || call.status === 'waiting') this.changeCall(id, { status: 'error' })
    }
    this.asks.clear()
    if (status !== 'queued') this.facts.endedAt = Date.now()
    if (value !== null) this.facts.result = ellipsize(valueText(value), resultInViews)
    if (error) this.facts.error = error
  }

  /** A call starts twice: when the model begins to write it, and when it runs. */
  private openCall({ id, name, args }: Extract<TurnEvent, { type: 'tool_start' }>): void {
    this.calls.set(id, { name, args: ellipsize(args, 300), status: 'running' })
    for (const old of [...this.calls.keys()].slice(0, -callsShown)) this.calls.delete(old)
  }

  private holdCall({ id: callId, approval }: Extract<TurnEvent, { type: 'tool_wait' }>): void {
    this.changeCall(callId, { status: 'waiting' })
    const name = this.calls.get(callId)?.name ?? ''
    this.asks.set(callId, { agent: this.id, label: this.label, rid: this.requestId, callId, name, approval })
  }

  private closeCall({ id, ok, meta }: Extract<TurnEvent, { type: 'tool_end' }>): void {
    this.changeCall(id, { status: ok ? 'done' : 'error', ...(meta.error && { result: ellipsize(meta.error, 300) }) })
    if (meta.kind === 'plan' && 'steps' in meta) this.facts.plan = meta.steps as PlanStep[]
  }

  private changeCall(id: string, change: Partial<WorkflowAgentCall>): void {
    this.asks.delete(id)
    const call = this.calls.get(id)
    if (call) this.calls.set(id, { ...call, ...change })
  }
}
