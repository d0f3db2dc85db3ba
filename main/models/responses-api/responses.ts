import type { ChatRequest } from '../../../shared/chat/chat'
import type { AnsweredCall, ModelClient } from '../model-call'
import { postRequest, type Sending } from '../service/post-request'
import type { RequestBody } from '../service/request-body'
import { parseAnswer } from '../service/responses'
import { authHeaders, joinApiUrl } from '../service/service-address'
import { readEvents } from '../stream/read-events'
import { ResponsesAnswer } from './responses-answer'
import { responsesBody } from './responses-request'

/** Talks to services through the Responses interface, which OpenAI's models need to think beside their tools. */
export const streamResponses: ModelClient = async call => {
  const { request, fetch, signal, onConnected } = call
  const response = await postResponses(request, responsesBody(call), { fetch, signal, onConnected })
  await readResponses(response, call)
}

/** Sends a request to the Responses interface. */
export function postResponses(
  service: Pick<ChatRequest, 'baseURL' | 'apiKey'>,
  body: RequestBody,
  sending: Sending,
): Promise<Response> {
  const { baseURL } = service
  return postRequest({ baseURL, url: joinApiUrl(baseURL, '/responses'), headers: authHeaders(service) }, body, sending)
}

/** Reads an answer into the call's result. */
export function readResponses(response: Response, call: AnsweredCall): Promise<void> {
  return readEvents(response, call, new ResponsesAnswer(call), parseAnswer)
}
