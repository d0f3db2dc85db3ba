/*
 * Sends a chat completions body through `postRequest`, with the service's address and headers, and
 * turns thinking off where it is known to be refused beside tools.
 */
import type { ChatRequest } from '../../../shared/chat/chat'
import { postRequest, type Sending } from '../service/post-request'
import { refused } from '../service/register'
import type { RequestBody } from '../service/request-body'
import { authHeaders, joinApiUrl } from '../service/service-address'

/** Sends a request in the style of chat completions. */
export function postCompletion(
  service: Pick<ChatRequest, 'baseURL' | 'apiKey'>,
  body: RequestBody,
  sending: Sending,
): Promise<Response> {
  const { baseURL } = service
  const mayNotThink = body.tools !== undefined && refused.thinkingWithTools.at({ baseURL, model: body.model })
  // `none` comes after the body's own fields, so it replaces an effort set there.
  return postRequest(
    { baseURL, url: joinApiUrl(baseURL, '/chat/completions'), headers: authHeaders(service) },
    { ...body, ...(mayNotThink && { reasoning_effort: 'none' }) },
    sending,
  )
}
