import { urlHost } from '../../shared/basics/addresses'
import { lookUp } from '../../shared/basics/look-up'
import { providerPresets } from '../../shared/models/provider-presets'
import type { StepResult } from '../../shared/tools/tool'
import { HttpError } from './errors/http-error'
import { refusalKind } from './errors/refusal-kind'
import { hostModelKey, type Target } from './service/target'

/**
 * How an answer ended. All who have to know ask `endOf`; what must not pass for an answer is refused by
 * `assertAnswered`, and then takes the road of a failed request.
 */
export type AnswerEnd =
  | 'whole'
  /** At the longest that it may be. */
  | 'length'
  /** At the end of what the model can read and write at once. */
  | 'window'
  /** Whole, but a part of it was lost on its way. */
  | 'damaged'
  /** The connection was lost, or the service had trouble. */
  | 'broken'
  /** The service has taken it back, for what is said in it. */
  | 'withdrawn'

/** Why an answer ends too early, as services call it. All other words, and none, end a whole one. */
const ends: Record<string, AnswerEnd> = {
  length: 'length',
  max_tokens: 'length',
  max_output_tokens: 'length',
  model_length: 'window',
  model_context_window_exceeded: 'window',
  damaged: 'damaged',
  connection_error: 'broken',
  network_error: 'broken',
  error: 'broken',
  incomplete: 'broken',
  insufficient_system_resource: 'broken',
  malformed_function_call: 'broken',
  function_call_filter: 'broken',
  refusal: 'withdrawn',
  content_filter: 'withdrawn',
  sensitive: 'withdrawn',
  safety: 'withdrawn',
  prohibited_content: 'withdrawn',
}

export function endOf({ finish = '' }: Pick<StepResult, 'finish'>): AnswerEnd {
  const [kind = ''] = finish.toLowerCase().split(':') // some go on with the cause: "content_filter: PROHIBITED_CONTENT"
  return lookUp(ends, kind) ?? 'whole'
}

/**
 * Throws what the request has failed with. Calls that had come whole before the connection was lost are carried out:
 * the model goes on from them.
 */
export function assertAnswered({
  finish = '',
  toolCalls = [],
}: Partial<Pick<StepResult, 'finish' | 'toolCalls'>>): void {
  const end = endOf({ finish })
  if (end === 'withdrawn')
    throw new HttpError(451, JSON.stringify({ error: { code: 'content_filter', message: finish } }))
  if (end !== 'broken' || toolCalls.length > 0) return
  if (finish === 'connection_error') throw new Error('ERR_CONNECTION_CLOSED')
  throw brokenOff(JSON.stringify({ error: { message: finish } }))
}

/** As a gateway tells it: the service was at work, and may charge for it. */
const brokenOff = (body: string) => new HttpError(504, body)

/**
 * What an answer has failed with. If it had begun, its request was in order: where the service names no reason that we know,
 * the trouble is its own.
 */
export function failureOfAnswer({ emitted }: StepResult, error: unknown): unknown {
  if (!emitted || !(error instanceof HttpError)) return error
  return ['value', 'trouble'].includes(refusalKind(error) ?? '') ? brokenOff(error.body) : error
}

/** Models that were seen to say when an answer is over. A few never do. Keys by `hostModelKey`. */
const modelsWithLastWord = new Set<string>()
const knownHosts = new Set(providerPresets.flatMap(({ baseURL, noKey }) => (baseURL && !noKey ? urlHost(baseURL) : [])))

/** Whoever has read a stream to its end says so here: without a last word, it was cut off on its way. */
export function noteEnd(
  { request, result }: { request: Target; result: Pick<StepResult, 'finish'> },
  isOver = Boolean(result.finish),
): void {
  const key = hostModelKey(request.baseURL, request.model)
  if (isOver) modelsWithLastWord.add(key)
  else if (modelsWithLastWord.has(key) || knownHosts.has(urlHost(request.baseURL))) result.finish = 'connection_error'
}
