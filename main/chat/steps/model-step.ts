import type { TurnEvent } from '../../../shared/chat/turn-events'
import { ownNote } from '../../../shared/model-texts/own-notes'
import { isClaude5Plus } from '../../../shared/models/effort-profiles'
import type { ApiFormat } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { toolName } from '../../../shared/tools/tool-declaration'
import {
  assertAnswered,
  endOf,
  factsOf,
  failureOfAnswer,
  type ModelCall,
  type ModelClient,
  newStepResult,
  speaksResponses,
  streamChatCompletion,
  streamMessages,
  streamOpenAi,
  withNewsOfModel,
} from '../../models'
import { mayWork, offeredTools, usableTools } from '../calls/tool-offers'
import { withLargeFiles } from '../media/attachments'
import { keepStoppedTask } from '../state/resume'
import { perTurn, type RunningTurn } from '../state/running-turn'
import type { ModelStep } from '../state/turn-course'
import { startQuietWatchdog } from './quiet-watchdog'

const citationsOf = perTurn(() => new Map<string, number>())

const lastRoundNote =
  '[Tavrin: that was the last step with tools. No more tool calls: answer now from what you have found so far, and say what is still open.]'

const lastRoundOf = perTurn(() => ({ told: false }))

export function openStep(turn: RunningTurn): ModelStep {
  const isCapped = turn.toolsOn && !turn.answerNow && turn.step >= turn.limits.steps
  if (isCapped) turn.sub?.agent.round.end('limit')
  const tools = offeredTools(turn)
  const lastRound = lastRoundOf(turn)
  if (isCapped && tools.length === 0 && !lastRound.told) {
    lastRound.told = true
    turn.dialogue.addPassingNote(ownNote(lastRoundNote))
    keepStoppedTask(turn) // "Go on", the user may say
    if (!turn.sub) turn.emit({ type: 'capped', steps: turn.step })
  }
  return {
    messages: turn.messages,
    tools,
    result: newStepResult(),
    startedAt: Date.now(),
    shown: '',
    cards: new Map(),
  }
}

const clients: Record<ApiFormat, ModelClient> = { openai: streamOpenAi, anthropic: streamMessages }

/** Asks the model in the language of its service. The step fills up while the answer arrives. */
export async function callModel(turn: RunningTurn, step: ModelStep): Promise<void> {
  const { request, signal, engine } = turn
  const style = turn.isMedia ? 'openai' : turn.style
  const ollama = style === 'openai' && !turn.isMedia ? ollamaClient(turn) : null
  const canForce = step.tools.length > 0 && !ollama && !isClaude5Plus(request.model)
  const forced = canForce ? turn.forcedTool : undefined
  const ending = new AbortController()
  const stop = () => ending.abort(signal.reason)
  if (signal.aborted) stop()
  signal.addEventListener('abort', stop)
  const inResponses = style === 'openai' && speaksResponses(request)
  // Thoughts that are kept sealed are lost when the tools change.
  const keepsTools = turn.toolsDemanded || (turn.toolsOn && (style === 'anthropic' || inResponses))
  const noCalls = keepsTools && step.tools.length === 0 && usableTools(turn).length > 0
  const call: ModelCall = {
    request,
    messages: withLargeFiles(turn.messages, engine.program.attachments),
    tools: noCalls ? usableTools(turn) : step.tools,
    facts: factsOf(turn.settings.providers, request),
    ...(noCalls && { noCalls }),
    // Elsewhere, models that think can't be made to call a tool.
    ...(turn.think && (!forced || inResponses) && { think: turn.think }),
    ...(forced && { forcedTool: forced }),
    ...(request.preset === 'kilnor' && { serviceFields: engine.local.kilnorRequestFields() }),
    signal: ending.signal,
    result: step.result,
    emit: event => showAnswer(turn, step, event),
    onConnected: sent => {
      if (sent) step.sent = sent
      watchdog?.connected()
    },
    onOutput: () => {
      turn.hadOutput = true
    },
    sink: turn.answerMedia,
    citations: citationsOf(turn),
    onPage: page => engine.keepPage(page, turn.convId),
    fetch: engine.program.platform.net.fetch,
  }
  const isLocal = ollama !== null || (turn.isLocal && style === 'openai')
  // An agent's model on this computer may read for longer than that.
  const isUnwatched = Boolean(request.taskId || (turn.sub && !isLocal))
  const giveUp = isUnwatched ? (reason: Error) => ending.abort(reason) : undefined
  const watchdog = turn.isMedia ? null : startQuietWatchdog(call, { isLocal, loading: turn.loading, giveUp })
  try {
    const answer = (ollama ?? (turn.isMedia ? streamChatCompletion : clients[style]))(call)
    await withNewsOfModel(request, engine.program, answer)
  } catch (error) {
    throw failureOfAnswer(step.result, error)
  } finally {
    watchdog?.stop()
    signal.removeEventListener('abort', stop)
  }
  if (!mayWork(turn)) leaveOutLateCalls(step)
  assertAnswered(step.result)
  markCutCall(step)
}

/** A call that was cut off after its name looks like one without arguments. It must not run, like any that isn't whole. */
function markCutCall({ result }: ModelStep): void {
  const last = result.toolCalls.at(-1)
  const isCut = ['length', 'window', 'broken'].includes(endOf(result))
  if (isCut && last && /^({})?$/.test(last.arguments)) last.arguments = '{'
}

/** Some models go on calling tools that were taken from them. They would never come to an answer. */
function leaveOutLateCalls({ tools, result }: ModelStep): void {
  const offered = tools.map(toolName)
  result.toolCalls = result.toolCalls.filter(({ name }) => offered.includes(name))
}

/** The model is asked once more for the same answer: the user has seen a part of it, which won't go on. */
export function takeBackAnswer(turn: RunningTurn, { shown, cards }: ModelStep): void {
  if (shown) turn.emit({ type: 'retract', text: shown })
  turn.separateNext ||= shown.startsWith('\n\n') // the gap before it has gone too
  const meta = { kind: 'other', error: translate('已停止') }
  for (const id of cards.keys()) turn.emit({ type: 'tool_end', id, ok: false, meta })
}

/** Null when the model doesn't run in Ollama. */
function ollamaClient(turn: RunningTurn): ModelClient | null {
  const { engine, ollamaOrigin: origin, ollamaContext: context = 8192, request, settings } = turn
  const { local } = engine
  if (!origin) return null
  const { keepAlive } = settings.local
  return call => local.streamOllamaChat(call, { origin, context, keepAlive, maxTokens: request.maxTokens ?? 8192 })
}

/** Passes the answer on. After an answer that was sent back, the next words begin a new paragraph. */
function showAnswer(turn: RunningTurn, step: ModelStep, event: TurnEvent): void {
  if (event.type === 'tool_start') {
    turn.separateNext = false
    step.cards.set(event.id, { id: event.id, name: event.name, arguments: event.args })
  }
  const written = event.type === 'tool_args' && step.cards.get(event.id)
  if (written) written.arguments = event.args
  if (event.type === 'tool_end') step.cards.delete(event.id) // the service has run it itself
  if (event.type === 'retro_reasoning') step.shown = ''
  if (event.type === 'text') {
    if (turn.separateNext) {
      turn.separateNext = false
      showAnswer(turn, step, { type: 'text', delta: '\n\n' })
    }
    step.shown += event.delta
    turn.hasSpoken ||= event.delta.trim() !== ''
  }
  turn.emit(event)
}
