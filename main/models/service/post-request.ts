import type { Net } from '../../../desktop'
import { dropStaleSignIn, isAccountRelay } from '../../account'
import { log } from '../../shell'
import { limitOf, roomForAnswerIn, shortened } from './answer-length'
import { learnRefusal, withoutRefused } from './register'
import { jsonBody, type RequestBody } from './request-body'
import { refusalOf } from './responses'

export interface Sending {
  fetch: Net['fetch']
  signal?: AbortSignal
  timeoutMs?: number
  /** The request tries out what a model takes, see `triedOut`. */
  isCheck?: true
  /** Called when the answer's headers are there, with the request as it was taken. */
  onConnected?(sent: RequestBody): void
}

interface Address {
  baseURL: string
  url: string
  headers: Record<string, string>
}

/** A service that contradicts itself would be asked for ever. */
const mostTries = 20

/** Goes with `block_binding`, which is refused without it. */
const bindingHeader = { 'anthropic-beta': 'thinking-binding-controls-2026-08-01' }

/**
 * Sends a request of a turn, a single question or a check. Throws `HttpError` for what the service refuses, unless the
 * request can do without: then it is sent in another way, now and from then on. See `refused`.
 */
export async function postRequest(
  address: Address,
  body: RequestBody,
  sending: Sending,
  room = Infinity,
  tries = 1,
): Promise<Response> {
  const { baseURL, url, headers } = address
  const { fetch, isCheck, onConnected, ...limits } = sending
  const target = { baseURL, model: body.model }
  const sent = withoutRefused(room < Infinity ? shortened(body, room) : body, target, isCheck)
  const json = await jsonBody(sent)
  const response = await fetch(url, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      ...(sent.stream && { Accept: 'text/event-stream, application/json' }),
      ...headers,
      ...(sent.thinking?.block_binding && bindingHeader),
      ...json.headers,
    },
    body: json.body,
    ...limits,
  })
  if (response.ok) {
    onConnected?.(sent)
    return response
  }
  const refusal = await refusalOf(response, baseURL)
  // Only a chat tells that the sign-in has ended: what else the relay refuses may have reasons of its own.
  if (refusal.status === 401 && body.stream && isAccountRelay(baseURL)) dropStaleSignIn(headers)
  const asked = limitOf(sent)
  const left = roomForAnswerIn(refusal, asked)
  if (left < asked) return postRequest(address, body, sending, left, tries + 1)
  if (tries === mostTries || !learnRefusal(refusal, sent, target, isCheck)) throw refusal
  log('not accepted by', baseURL, body.model, '— asking in another way:', refusal.body.slice(0, 300))
  return postRequest(address, body, sending, room, tries + 1)
}
