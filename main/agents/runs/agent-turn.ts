import type { AgentKind } from '../../../shared/agents'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { SubRun, Turn } from '../../chat'
import { classifyChatError, modelLabelOf } from '../../models'
import { log } from '../../shell'
import type { ModelOverrides } from '../kinds/sub-agent-model'
import { isToolAllowedForKind } from '../kinds/tool-filter'
import type { AgentRun } from '../registry/agent-run'
import { Round } from '../registry/round'
import type { Workplace } from './workplace'

/** What an agent is made of, for all its rounds. */
export interface AgentMakeup {
  run: AgentRun
  kind: AgentKind
  /** What it takes in place of its caller's request. */
  overrides: ModelOverrides & Partial<ChatRequest>
  place: Workplace
}

/** What a round of an agent begins with. */
export interface RoundStart extends Pick<SubRun, 'answered' | 'keep' | 'save' | 'planning' | 'workflow'> {
  requestId: string
  messages: ProviderMessage[]
  emit(event: TurnEvent): void
}

/** Runs one round of an agent inside its caller's turn. It never fails: how it ended, its events tell. */
export async function runAgentTurn(caller: Turn, agent: AgentMakeup, start: RoundStart): Promise<void> {
  const { run, kind, place } = agent
  const { requestId, messages, emit, ...own } = start
  const { round } = run
  const sub: SubRun = {
    ...own,
    ...place.access,
    taskId: caller.account.taskId,
    agent: run,
    def: kind,
    allows: (tool, server) => isToolAllowedForKind(kind, tool, server),
  }
  let running = true
  const stop = () => {
    if (!running) return // asked by an agent of its own that has outlived this round
    round.stop('user')
  }
  try {
    const request = { ...requestOf(caller, agent), requestId, messages }
    await caller.runNested({ request, signal: round.signal, emit, stop, sub })
  } catch (error) {
    if (round.signal.aborted) return emit({ type: 'aborted' })
    log(start.workflow ? 'workflow agent failed:' : 'sub-agent failed:', run.id, error)
    emit({ type: 'error', ...classifyChatError(error, { model: modelLabelOf(run.model, caller.settings.providers) }) })
  } finally {
    running = false
  }
}

function requestOf(caller: Turn, { run, kind, overrides, place }: AgentMakeup): ChatRequest {
  const { target, gen, edit, power, ...request } = { ...caller.request, ...place.supplies, ...overrides }
  const steps = kind.maxTurns
  // An agent may be told to go on because the user has mended the key with which it had failed.
  const service = caller.settings.providers.find(({ id }) => id === request.providerId)
  return {
    ...request,
    ...(service && { baseURL: service.baseURL, apiKey: service.apiKey }),
    memory: false,
    research: false,
    ask: run.label,
    ...(power && { power: steps ? { ...power, steps, workSteps: steps } : power }),
  }
}

type Named = 'id' | 'convId' | 'label' | 'type' | 'depth' | 'model' | 'terms' | 'ledger'

/** An agent that has done nothing yet. */
export function newAgentRun(fields: Pick<AgentRun, Named> & Partial<AgentRun>): AgentRun {
  return {
    parent: null,
    background: true,
    status: 'queued',
    startedAt: Date.now(),
    round: new Round(),
    history: null,
    report: '',
    caveats: '',
    earlier: [],
    partial: false,
    inbox: [],
    tokens: 0,
    steps: 0,
    now: null,
    wait: false,
    path: [],
    oneShot: false,
    replyTo: 'main',
    ...fields,
  }
}

/** Ends a round when the signal says so. Answers how to end that. */
export function stopWith(signal: AbortSignal, { round }: AgentRun): () => void {
  const abort = () => round.stop('caller')
  if (signal.aborted) abort()
  else signal.addEventListener('abort', abort, { once: true })
  return () => signal.removeEventListener('abort', abort)
}
