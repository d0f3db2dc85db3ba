import type { ProviderMessage, TurnEvent } from '../../shared/chat'
import type { StepResult, ToolDeclaration } from '../../shared/tool'
import { type ModelCall, newStepResult } from './model-call'
import { startQuietWatchdog } from './quiet-watchdog'
import type { RunningTurn } from './running-turn'
import { offeredTools } from './tool-offers'

/** One request to the model within a turn. */
export interface ModelStep {
  /** As they were sent. */
  messages: readonly ProviderMessage[]
  tools: ToolDeclaration[]
  result: StepResult
  startedAt: number
  /** What the user has seen of the answer. Thinking that was taken for it at first has gone again. */
  shown: string
}

export function openStep(turn: RunningTurn): ModelStep {
  const isCapped = turn.toolsOn && !turn.answerNow && turn.step >= turn.limits.steps
  if (isCapped && turn.sub) turn.sub.capped = true
  return {
    messages: turn.messages,
    tools: offeredTools(turn),
    result: newStepResult(),
    startedAt: Date.now(),
    shown: '',
  }
}

/** Asks the model in the language of its service. The step fills up while the answer arrives. */
export async function callModel(turn: RunningTurn, step: ModelStep): Promise<void> {
  const { request, signal, engine } = turn
  const isOllama = turn.isOllama && !turn.isMedia && engine.local !== undefined
  const forced = step.tools.length > 0 && !isOllama ? turn.forcedTool : undefined
  const call: ModelCall = {
    request,
    messages: turn.messages,
    tools: step.tools,
    ...(turn.think && !forced && { think: turn.think }), // models that think can't be made to call a tool
    ...(forced && { forcedTool: forced }),
    signal,
    result: step.result,
    emit: event => showAnswer(turn, step, event),
    onConnected: () => watchdog?.connected(),
    onOutput: () => {
      turn.hadOutput = true
    },
    sink: turn.answerMedia,
    citations: turn.citations,
    onPage: page => engine.keepPage?.(page),
    fetch: engine.program.platform.net.fetch,
  }
  const speaksMessages = turn.style === 'anthropic' && !turn.isMedia
  const watchdog = turn.isMedia
    ? null
    : startQuietWatchdog(call, { isLocal: turn.isLocal && !speaksMessages, loading: turn.loading ?? null })
  try {
    if (speaksMessages) await engine.clients.anthropic(call)
    else if (isOllama) await askOllama(turn, call)
    else await engine.clients.openai(call)
  } finally {
    watchdog?.stop()
  }
}

async function askOllama({ engine, request, settings, ollamaContext }: RunningTurn, call: ModelCall): Promise<void> {
  await engine.local?.streamOllamaChat(call, {
    origin: new URL(request.baseURL).origin,
    context: ollamaContext ?? 8192,
    keepAlive: settings.local.keepAlive,
    maxTokens: request.maxTokens ?? 8192,
  })
}

/** Passes the answer on. After an answer that was sent back, the next words begin a new paragraph. */
function showAnswer(turn: RunningTurn, step: ModelStep, event: TurnEvent): void {
  if (event.type === 'tool_start') turn.separateNext = false
  if (event.type === 'retro_reasoning') step.shown = ''
  if (event.type === 'text') {
    if (turn.separateNext) {
      turn.separateNext = false
      showAnswer(turn, step, { type: 'text', delta: '\n\n' })
    }
    step.shown += event.delta
  }
  turn.emit(event)
}
