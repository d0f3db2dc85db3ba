import type { Net } from '../../../desktop'
import { dropStaleSignIn, isAccountRelay } from '../../account'
import { log } from '../../shell'
import type { HttpError } from '../errors/http-error'
import { acceptableWishes, learnWishes, type ThinkingWishes } from './learned-thinking'
import {
  hostModelKey,
  isMaxTokensRefused,
  isStreamDemanded,
  isTemperatureFaulted,
  isTemperatureRefused,
  isThinkingSwitchRefused,
  longestAnswerIn,
  longestAnswers,
  lowTemperatureModels,
  noMaxTokensModels,
  noTemperatureModels,
  noThinkingSwitchModels,
  roomForAnswerIn,
  streamOnlyModels,
} from './refusals'
import { jsonBody } from './request-body'
import { refusalOf } from './responses'
import { waysOf } from './service-ways'

/** What both styles have in common. */
export interface RequestBody extends ThinkingWishes {
  model: string
  stream?: boolean
  max_tokens?: number
  max_completion_tokens?: number
  max_output_tokens?: number
  temperature?: number
  thinking?: { budget_tokens?: number }
  [field: string]: unknown
}

export interface Sending {
  fetch: Net['fetch']
  signal?: AbortSignal
  timeoutMs?: number
}

interface Address {
  baseURL: string
  url: string
  headers: Record<string, string>
}

/**
 * Sends a request of a turn, a single question or a check. Throws `HttpError` for what the service refuses, except for
 * limits, a temperature and a whole answer that this model doesn't take: those are changed, now and from then on.
 */
export async function postRequest(
  address: Address,
  body: RequestBody,
  sending: Sending,
  room = Infinity,
): Promise<Response> {
  const { baseURL, url, headers } = address
  const { fetch, ...limits } = sending
  const key = hostModelKey(baseURL, body.model)
  const sent = acceptable(body, baseURL, room)
  const json = await jsonBody(sent)
  const response = await fetch(url, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      ...(sent.stream && { Accept: 'text/event-stream, application/json' }),
      ...headers,
      ...json.headers,
    },
    body: json.body,
    ...limits,
  })
  if (response.ok) return response
  const refusal = await refusalOf(response, baseURL)
  // Only a chat tells that the sign-in has ended: what else the relay refuses may have reasons of its own.
  if (refusal.status === 401 && body.stream && isAccountRelay(baseURL)) dropStaleSignIn(headers)
  const asked = limitOf(sent)
  const left = roomForAnswerIn(refusal, asked)
  if (left < asked) return postRequest(address, body, sending, left)
  if (!learnFrom(refusal, sent, key)) throw refusal
  log('not accepted by', baseURL, body.model, '— asking in another way:', refusal.body.slice(0, 300))
  return postRequest(address, body, sending, room)
}

/** Infinity: none was set. */
function limitOf({ max_tokens, max_completion_tokens, max_output_tokens }: RequestBody): number {
  return max_tokens ?? max_completion_tokens ?? max_output_tokens ?? Infinity
}

function limitNameIn({ input, max_completion_tokens, model }: RequestBody, baseURL: string) {
  if (input !== undefined) return 'max_output_tokens' // only the Responses interface has it
  const isNewName = max_completion_tokens !== undefined || noMaxTokensModels.has(hostModelKey(baseURL, model))
  return isNewName ? 'max_completion_tokens' : 'max_tokens'
}

/** The body without what this model was seen to refuse, and with an answer that has room. */
function acceptable(body: RequestBody, baseURL: string, room: number): RequestBody {
  const { max_tokens, max_completion_tokens, max_output_tokens, ...rest } = body
  const { temperature, thinking, enable_thinking, reasoning_effort, reasoning, include, ...others } = rest
  const key = hostModelKey(baseURL, body.model)
  const longest = Math.min(longestAnswers.get(key) ?? Infinity, room)
  const limit = limitOf(body) < Infinity ? Math.min(limitOf(body), longest) : room
  const takesTemperature = !waysOf(baseURL).ownTemperature && !noTemperatureModels.has(key)
  const budget = thinking?.budget_tokens
  return {
    ...others,
    // Who leaves the field out can read no stream.
    ...(others.stream === false && streamOnlyModels.has(key) && { stream: true }),
    ...(limit < Infinity && { [limitNameIn(body, baseURL)]: limit }),
    ...(temperature !== undefined &&
      takesTemperature && { temperature: Math.min(temperature, lowTemperatureModels.has(key) ? 1 : 2) }),
    ...acceptableWishes(body, key),
    ...(enable_thinking !== undefined && !noThinkingSwitchModels.has(key) && { enable_thinking }),
    // Thinking counts towards the limit, and has to leave room for the answer.
    ...(thinking && {
      thinking: budget ? { ...thinking, budget_tokens: Math.min(budget, Math.floor(longest * 0.75)) } : thinking,
    }),
  }
}

/** False when there is nothing to change in what was sent. */
function learnFrom(refusal: HttpError, sent: RequestBody, key: string): boolean {
  const longest = longestAnswerIn(refusal)
  const limit = limitOf(sent)
  if (limit < Infinity && longest < limit) longestAnswers.set(key, longest)
  else if (sent.max_tokens !== undefined && isMaxTokensRefused(refusal)) noMaxTokensModels.add(key)
  else if (sent.temperature !== undefined && isTemperatureRefused(refusal)) noTemperatureModels.add(key)
  else if (Number(sent.temperature) > 1 && isTemperatureFaulted(refusal)) lowTemperatureModels.add(key)
  else if (sent.stream === false && isStreamDemanded(refusal)) streamOnlyModels.add(key)
  else if (sent.enable_thinking === false && isThinkingSwitchRefused(refusal)) noThinkingSwitchModels.add(key)
  else return learnWishes(refusal, sent, key)
  return true
}
