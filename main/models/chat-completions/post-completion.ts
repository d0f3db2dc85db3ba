import type { Net } from '../../../desktop'
import type { ChatRequest } from '../../../shared/chat'
import { log } from '../../shell'
import { hostModelKey, isMaxTokensRefused, noMaxTokensModels } from '../service/refusals'
import { refusalOf } from '../service/responses'
import { authHeaders, joinApiUrl } from '../service/service-address'

export interface CompletionBody {
  model: string
  stream: boolean
  max_tokens?: number
  [field: string]: unknown
}

interface Sending {
  fetch: Net['fetch']
  signal?: AbortSignal
  timeoutMs?: number
}

/**
 * Sends a request of a turn, a single question or a check. Throws `HttpError` for what the service refuses, except for
 * the name of the length limit: models that think know it under a newer one, which older services refuse in their turn.
 */
export async function postCompletion(
  service: Pick<ChatRequest, 'baseURL' | 'apiKey'>,
  body: CompletionBody,
  sending: Sending,
): Promise<Response> {
  const { baseURL } = service
  const { fetch, ...limits } = sending
  const key = hostModelKey(baseURL, body.model)
  const renamed = noMaxTokensModels.has(key)
  const response = await fetch(joinApiUrl(baseURL, '/chat/completions'), {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      ...(body.stream && { Accept: 'text/event-stream, application/json' }),
      ...authHeaders(service),
    },
    body: JSON.stringify(renamed ? { ...body, max_tokens: undefined, max_completion_tokens: body.max_tokens } : body),
    ...limits,
  })
  if (response.ok) return response
  const refusal = await refusalOf(response, baseURL)
  if (renamed || body.max_tokens === undefined || !isMaxTokensRefused(refusal)) throw refusal
  log('max_tokens not accepted by', baseURL, body.model, '— asking with max_completion_tokens')
  noMaxTokensModels.add(key)
  return postCompletion(service, body, sending)
}
