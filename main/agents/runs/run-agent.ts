import type { AgentKind } from '../../../shared/agents'
import { lookUp } from '../../../shared/basics/look-up'
import { valueText } from '../../../shared/basics/values'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import { effortLevels } from '../../../shared/models/effort'
import { termsOf } from '../../../shared/tools/leave'
import type { Turn, WorkflowAnswer } from '../../chat'
import { kindSources, loadAgentKinds, resolveAgentKind } from '../kinds/find-kinds'
import { chooseSubAgentModel } from '../kinds/sub-agent-model'
import { asData } from '../words/as-data'
import { paragraphs } from '../words/round-end'
import { newAgentRun, runAgentTurn, stopWith } from './agent-turn'
import { ReplyCollector } from './reply-collector'
import { Workplace } from './workplace'

/** One task for an agent that a script directs. It is not listed, waits at no gate, and starts no agents. */
export interface AgentJob {
  id: string
  label: string
  prompt: string
  /** Its approvals are answered under this id. */
  requestId: string
  /** The name of its kind, model and effort as a script wrote them. Absent: the usual ones. */
  agentType?: string
  model?: string
  effort?: string
  /** Has it work in a git worktree of this name. */
  worktree?: string
  /** The `structured_output` tool finds it in `turn.sub.workflow`. */
  answer: WorkflowAnswer
  signal: AbortSignal
  systemPrompt(kind: AgentKind, folders: readonly string[]): string
  onEvent(event: TurnEvent): void
}

export interface AgentJobEnd {
  /** Its last answer as it wrote it, trimmed. */
  text: string
  /** Why it could not start, or what ended it before its end. */
  failure: string | null
  /** It was ended from outside, so its text may be half an answer. */
  stopped: boolean
  /** What it had used up when it had to answer before it was done. */
  ranOut?: 'tokens' | 'steps'
  /** Says where its changes are, when it has left a worktree behind. */
  worktreeNote: string
  model: string
  /** The name of its kind. */
  type: string
}

/** Deeper than any setting allows agents to be started from. */
const leafDepth = 99

/** Never rejects. The caller's turn may have ended long ago. */
export async function runAgent(caller: Turn, job: AgentJob, dataDir: string): Promise<AgentJobEnd> {
  const { id, label, requestId, agentType = '' } = job
  const { request, settings, convId } = caller
  const unstarted = { text: '', stopped: false, worktreeNote: '', model: request.model, type: agentType }
  const kinds = loadAgentKinds(kindSources(dataDir, caller.roots, settings))
  const kind = resolveAgentKind(kinds, agentType)
  if (!kind) {
    const names = kinds.map(({ name }) => name).join(', ')
    return { ...unstarted, failure: `there is no agent type "${agentType.trim()}" (the kinds: ${names})` }
  }
  const effort = effortLevels.find(name => name === job.effort) ?? kind.effort
  const wish = { called: job.model, kind: kind.model, soft: kind.softModel, effort }
  const overrides = {
    ...chooseSubAgentModel(wish, settings, request).request,
    ultracode: undefined,
    ultracodeAsked: undefined,
  }
  const facts = { model: overrides.model ?? request.model, type: kind.name }
  const place = new Workplace(caller, job.worktree ?? id)
  const steps = { requestId, signal: job.signal, emit: job.onEvent }
  const approver = place.approverAmong(steps)
  const obstacle = await (job.worktree ? place.isolate(approver) : place.enter(approver))
  if (obstacle) return { ...unstarted, ...facts, failure: `can't give it a git worktree — ${obstacle}` }

  const run = newAgentRun({
    ...facts,
    id,
    convId,
    label,
    terms: termsOf(caller),
    ledger: caller.ledger,
    background: false, // the script waits
    depth: leafDepth,
    status: 'running',
    oneShot: true,
    ...(request.target && { at: request.target }),
  })
  const reply = new ReplyCollector()
  const unlink = stopWith(job.signal, run)
  await runAgentTurn(
    caller,
    { run, kind, overrides, place },
    {
      requestId,
      messages: [
        { role: 'system', content: paragraphs(job.systemPrompt(kind, place.folders), place.describeWorktree()) },
        { role: 'user', content: asData(job.prompt) },
      ],
      workflow: job.answer,
      answered: () => reply.keep(),
      keep() {}, // it answers once
      emit(event) {
        reply.take(event)
        job.onEvent(event)
      },
    },
  )
  unlink()
  const stopped = run.round.signal.aborted
  const ranOut = lookUp({ tokens: 'tokens', limit: 'steps' } as const, run.round.reason ?? '')
  const failure =
    reply.failed ??
    (ranOut === 'tokens' && !reply.text ? "the task has used up its tokens, and the user didn't allow more" : null) ??
    (reply.breaksOff ? 'its answer reached the length limit and breaks off' : null)
  const worktreeNote = await place.settle(`${reply.text}\n${valueText(job.answer.value)}`)
  return { ...facts, text: reply.text.trim(), failure, stopped, worktreeNote, ...(ranOut && { ranOut }) }
}
