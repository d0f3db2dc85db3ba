import type { ChatRequest } from '../../../shared/chat/chat'
import { postRequest, type RequestBody, type Sending } from '../service/post-request'
import { hostModelKey, toolsOrThinkingModels } from '../service/refusals'
import { authHeaders, joinApiUrl } from '../service/service-address'

/** Sends a request in the style of chat completions. */
export function postCompletion(
  service: Pick<ChatRequest, 'baseURL' | 'apiKey'>,
  body: RequestBody,
  sending: Sending,
): Promise<Response> {
  const { baseURL } = service
  const mayNotThink = body.tools !== undefined && toolsOrThinkingModels.has(hostModelKey(baseURL, body.model))
  return postRequest(
    { baseURL, url: joinApiUrl(baseURL, '/chat/completions'), headers: authHeaders(service) },
    { ...body, ...(mayNotThink && { reasoning_effort: 'none' }) },
    sending,
  )
}
