import type { OpenQuestion } from '../../../shared/channels/chat'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { AppTier } from '../../../shared/settings/settings'
import { covers } from '../../../shared/tools/leave'
import type { ApprovalDecision, ApprovalExtra, ApprovalRequest } from '../../../shared/tools/tool'

/** Whoever asks the user: a request, or a sub-agent's own round within one. */
export interface Asker {
  requestId: string
  /** What is allowed for the session counts for this conversation. */
  convId: string
  /** The scheduled task on whose behalf it works. */
  taskId?: string | undefined
  /** The user has just said no to a call that the model made together with this one: only looking goes on by an earlier leave. */
  afterDenial?: boolean | undefined
  signal: AbortSignal
  emit(event: TurnEvent): void
}

export interface ApprovalAnswer {
  decision: ApprovalDecision
  extra: ApprovalExtra
}

/** What scheduled tasks may do without asking again. It outlives the program. */
export interface TaskConsents {
  nameOf(taskId: string): string | undefined
  allowed(taskId: string, scope: string): boolean
  allow(taskId: string, scope: string): void
}

interface Waiting extends OpenQuestion {
  convId: string
  answering: Promise<ApprovalAnswer>
  resolve(answer: ApprovalAnswer): void
}

const endWithMode = new Set<ApprovalRequest['risk']>(['write', 'delete', 'command'])

const denied: ApprovalAnswer = { decision: 'deny', extra: {} }

/** Calls that wait for the user's word, and what was allowed until the program ends. */
export class Approvals {
  private readonly waiting = new Map<string, Waiting>()
  /** Each conversation's: what is allowed there, and the kind of step that it is. */
  private readonly leaves = new Map<string, Map<string, ApprovalRequest['risk']>>()

  /** `onAsk`: the user is asked something in that conversation. */
  constructor(
    private readonly tasks: TaskConsents,
    private readonly onAsk: (convId: string, answer: Promise<unknown>) => void = () => {},
  ) {}

  /** Asks unless that is allowed already. */
  async approve(asker: Asker, callId: string, request: ApprovalRequest): Promise<boolean> {
    const { convId, taskId } = asker
    const { risk, scope = risk, leave = scope, once } = request
    const ofTask = risk === 'command' ? risk : leave // nobody sits by its runs: its leave is for all commands
    const isAllowed = this.allows(convId, scope, taskId) || (taskId && this.tasks.allowed(taskId, ofTask))
    const onlyLooks = risk === 'read' || (risk === 'command' && request.onlyLooks)
    if (isAllowed && !once && (onlyLooks || !asker.afterDenial)) return true
    const task = taskId && this.tasks.nameOf(taskId)
    const { decision } = await this.ask(asker, callId, { ...request, ...(task && { task }) })
    if (decision === 'session' && !once) {
      this.leaves.set(convId, new Map(this.leaves.get(convId)).set(leave, risk))
      if (taskId) this.tasks.allow(taskId, ofTask)
    }
    return decision !== 'deny'
  }

  allows(convId: string, scope: string, taskId?: string): boolean {
    if ([...(this.leaves.get(convId)?.keys() ?? [])].some(leave => covers(leave, scope))) return true
    return taskId !== undefined && this.tasks.allowed(taskId, scope)
  }

  /** The user has chosen to be asked more: leave for files and commands ends in every conversation. */
  endLeaveForWork(): void {
    for (const leaves of this.leaves.values()) {
      for (const [scope, risk] of leaves) if (endWithMode.has(risk)) leaves.delete(scope)
    }
  }

  /**
   * Always asks. A turn that is stopped meanwhile has its answer: no. A card holds one question at a time: a page may ask
   * something while a step on it still waits for the user's word.
   */
  async ask(asker: Asker, callId: string, request: ApprovalRequest): Promise<ApprovalAnswer> {
    const { requestId, convId, signal, emit } = asker
    const key = keyOf(requestId, callId)
    for (let other = this.waiting.get(key); other; other = this.waiting.get(key)) await other.answering
    if (signal.aborted) return denied // a question on a card that has ended would stay there
    let resolve: Waiting['resolve'] = () => {}
    const answering = new Promise<ApprovalAnswer>(take => {
      resolve = take
    })
    const stop = () => resolve(denied)
    signal.addEventListener('abort', stop, { once: true })
    this.waiting.set(key, { requestId, convId, callId, approval: request, answering, resolve })
    emit({ type: 'tool_wait', id: callId, approval: request })
    this.onAsk(convId, answering)
    const answer = await answering
    signal.removeEventListener('abort', stop)
    this.waiting.delete(key)
    if (!signal.aborted) emit({ type: 'tool_resume', id: callId })
    return answer
  }

  /** The user's word. False when no call waits for it. */
  answer(requestId: string, callId: string, decision: unknown, extra: unknown): boolean {
    const question = this.waiting.get(keyOf(requestId, callId))
    question?.resolve({
      decision: decision === 'allow' || decision === 'session' ? decision : 'deny',
      extra: readExtra(extra),
    })
    return question !== undefined
  }

  /** How many turns stand still until the user answers. */
  get turnsThatWait(): number {
    return new Set([...this.waiting.values()].map(({ requestId }) => requestId)).size
  }

  openIn(convId: string): OpenQuestion[] {
    const open = [...this.waiting.values()].filter(question => question.convId === convId)
    return open.map(({ requestId, callId, approval }) => ({ requestId, callId, approval }))
  }
}

function keyOf(requestId: string, callId: string): string {
  return `${requestId}:${callId}`
}

const tiers: unknown[] = ['full', 'click', 'view'] satisfies AppTier[]

function readExtra(extra: unknown): ApprovalExtra {
  const apps = (extra as ApprovalExtra | null | undefined)?.apps
  if (!Array.isArray(apps)) return {}
  const valid = apps.filter(app => typeof app?.key === 'string' && tiers.includes(app.tier))
  return { apps: valid.slice(0, 20).map(({ key, tier }) => ({ key: key.slice(0, 200), tier })) }
}
