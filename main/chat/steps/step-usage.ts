/*
 * Books what each model request has cost and draws conclusions from the reply. bookStep starts
 * with recordStepUsage, which adds to the ledger, writes the usage book and emits events for the
 * page; then it notes the service's own tools, missing thoughts, effort levels and refused files.
 * Where the service gives no count, the numbers are estimated from the messages and the reply.
 * Counts of thinking are kept per turn, while the models already warned of are remembered across
 * turns.
 */
import { urlHost } from '../../../shared/basics/addresses'
import type { ContextUsage } from '../../../shared/chat/turn-events'
import type { RequestUsage } from '../../../shared/chat/usage'
import { estimateMessageTokens, estimateTokenParts, estimateTokens } from '../../../shared/models/token-estimate'
import { translate } from '../../../shared/texts/translate'
import type { StepResult } from '../../../shared/tools/tool'
import { findProvider, hostModelKey, refused } from '../../models'
import { log, measureMedia } from '../../shell'
import { rememberRefusedFiles } from '../media/refused-files'
import { perTurn, type RunningTurn } from '../state/running-turn'
import type { ModelStep } from '../state/turn-course'

/** Books a successful request, and looks at what it says about the service. */
export function bookStep(turn: RunningTurn, step: ModelStep): void {
  recordStepUsage(turn, step)
  for (const tool of step.result.serverTools ?? []) {
    // Pages that the service fetched itself are booked as fetch_url, in the turn's called tools
    // and in the task alike.
    const name = tool === 'web_fetch' ? 'fetch_url' : tool
    turn.calledTools.add(name)
    turn.engine.program.usage.taskTool(turn.account.taskId, name)
  }
  noticeSilentThinking(turn, step.result)
  tellEfforts(turn)
  rememberRefusedFiles(turn)
}

/** A refusal may have named them. The page keeps them with the model. */
function tellEfforts(turn: RunningTurn): void {
  const { baseURL, model, providerId } = turn.request
  const levels = refused.otherEfforts.at(turn.request)
  if (!levels) return
  const known = findProvider(turn.settings.providers, providerId, baseURL)?.models.find(({ id }) => id === model)
  // Joined, because two arrays with equal levels are never the same object. A model that isn't in
  // the settings, or has no levels there, gives undefined, which differs from any text, so the
  // levels are told.
  if (levels.join() !== known?.caps?.thinking?.levels.join()) turn.emit({ type: 'efforts_learned', levels })
}

/** What a request has cost, in the usage book, in the task's budget and on the page. */
export function recordStepUsage(turn: RunningTurn, step: ModelStep): void {
  const { request, account, ledger, signal } = turn
  // Kept apart from `usage`: contextAfter must know whether the service counted or we estimated.
  const counted = step.result.usage
  const usage = withMedia(turn, counted ?? estimateUsage(turn, step))
  ledger.spent += usage.input + usage.output
  // The budget was charged before this, and the events follow after it, so a usage book that can't
  // be written stops neither.
  try {
    turn.engine.program.usage.record({
      ...usage,
      model: request.model,
      provider: providerName(turn),
      ...(request.providerId && { providerId: request.providerId }),
      kind: 'chat',
      ...(request.convId && { convId: request.convId }),
      ms: Date.now() - step.startedAt,
      ...(signal.aborted && { aborted: true as const }),
      ...account,
    })
  } catch (error) {
    log('usage record failed', error)
  }
  turn.emit({ type: 'usage', usage })
  // A stopped turn is still charged and shown its cost, but gets no new picture of the context.
  if (!signal.aborted) turn.emit({ type: 'context', context: contextAfter(turn, step, counted) })
}

function withMedia({ answerMedia, engine, request }: RunningTurn, usage: RequestUsage): RequestUsage {
  const made = answerMedia.take()
  return made.length > 0 ? engine.generation.addMediaUsage(usage, made, request.model) : usage
}

export function providerName({ request }: RunningTurn): string {
  return request.providerName || urlHost(request.baseURL)
}

/**
 * Four tokens are added for each tool call beside its arguments. With content of 50 tokens, 100
 * characters of arguments (32), reasoning of 100 and one call, the output is 50 + 32 + 100 + 4 =
 * 186.
 */
function estimateUsage({ request }: RunningTurn, { messages, tools, result }: ModelStep): RequestUsage {
  return {
    input: estimateMessageTokens(messages, tools, request.model, measureMedia),
    output: outputTokens(result) + estimateTokens(result.reasoning) + 4 * result.toolCalls.length,
    estimated: true,
  }
}

/**
 * Leaves reasoning out, as contextAfter needs it; estimateUsage adds it on its own.
 */
function outputTokens({ content, argChars }: StepResult): number {
  return estimateTokens(content) + Math.ceil(argChars / 3.2)
}

/** The service says how much it read; where it came from we estimate, and scale to that. */
function contextAfter(
  { request }: RunningTurn,
  { messages, tools, result }: ModelStep,
  counted: RequestUsage | undefined,
): ContextUsage {
  // For example, system 1000, tools 3000 and messages 4000 make an estimate of 8000. If the
  // service counted 10,000, the scale is 1.25: system 1250, tools 3750, and 5000 left for
  // messages. Output of 900 with 300 of reasoning adds an answer of 600, so `used` is 10,600 and
  // messages are 5600.
  const parts = estimateTokenParts(messages, tools, request.model, measureMedia)
  const estimate = parts.system + parts.tools + parts.media + parts.messages
  // A count of 0 is treated like none, and `estimated` below follows the same rule.
  const input = counted?.input || estimate
  const scale = estimate > 0 ? input / estimate : 1
  const [system, toolList, media] = [parts.system, parts.tools, parts.media].map(size => Math.round(size * scale)) as [
    number,
    number,
    number,
  ]
  const answer = Math.max(0, counted ? counted.output - (counted.reasoning ?? 0) : outputTokens(result))
  // Messages take what the rounded parts leave over, so that the parts add up to `used`.
  return {
    used: input + answer,
    window: request.power?.window ?? 0,
    parts: { system, tools: toolList, media, messages: Math.max(0, input - system - toolList - media) + answer },
    estimated: !counted?.input,
  }
}

/** Models of which the user was told that no thinking comes back. Keys by `hostModelKey`. */
const thinkingSilentModels = new Set<string>()

const thinkingIn = perTurn(() => ({ calls: 0, output: 0, seen: false }))

/** Some services drop the wish for deep thinking on the way to the model. Its work gets worse, and nobody knows why. */
function noticeSilentThinking(turn: RunningTurn, result: StepResult): void {
  const { think, request, sub, isOllama } = turn
  const thinking = thinkingIn(turn)
  // Counted before the early returns, so the totals cover all steps booked in this turn. A single
  // trace of reasoning, as text or as a count, silences the notice for the rest of it.
  thinking.calls++
  thinking.output += result.usage?.output ?? outputTokens(result)
  thinking.seen ||= Boolean(result.reasoning || result.usage?.reasoning)
  const isAsked = think !== undefined && ['high', 'xhigh', 'max'].includes(think.effort)
  if (!isAsked || sub || isOllama || !/claude|fable|mythos/i.test(request.model)) return
  // One short reply proves little. Two calls with 2500 and 400 tokens stay below the mark; a third
  // with 200 makes 3100, and the user is told.
  if (thinking.seen || thinking.calls < 2 || thinking.output < 3000) return
  const key = hostModelKey(request.baseURL, request.model)
  if (thinkingSilentModels.has(key)) return
  // The user reads this once per host and model for as long as the program runs, not once per
  // turn.
  thinkingSilentModels.add(key)
  log('thinking: none came back from', urlHost(request.baseURL), request.model)
  turn.notice(
    translate(
      '{0} 这次没有返回任何思考过程（深度思考已打开）：所用的服务可能没有把思考设置传给模型，复杂任务（比如做 PPT）的效果会因此差一些。换一个支持思考的接口可以解决',
      request.model,
    ),
  )
}
