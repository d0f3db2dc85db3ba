import type { ChatRequest } from '../../../shared/chat/chat'
import { log } from '../../shell'
import type { AnsweredCall, ModelClient } from '../model-call'
import { postRequest, type Sending } from '../service/post-request'
import { parseAnswer } from '../service/responses'
import { authHeaders, joinApiUrl } from '../service/service-address'
import { readEvents } from '../stream/read-events'
import { acceptable, learnFrom } from './learned-thinking'
import { ResponsesAnswer } from './responses-answer'
import { type ResponsesBody, responsesBody } from './responses-request'

/** Talks to services through the Responses interface, which OpenAI's models need to think beside their tools. */
export const streamResponses: ModelClient = async call => {
  const { request, fetch, signal } = call
  const response = await postResponses(request, responsesBody(call), { fetch, signal })
  call.onConnected()
  await readResponses(response, call)
}

/** Sends a request to the Responses interface, without what this model was seen to refuse there. */
export async function postResponses(
  service: Pick<ChatRequest, 'baseURL' | 'apiKey'>,
  body: ResponsesBody,
  sending: Sending,
): Promise<Response> {
  const { baseURL } = service
  const address = { baseURL, url: joinApiUrl(baseURL, '/responses'), headers: authHeaders(service) }
  const sent = acceptable(baseURL, body)
  try {
    return await postRequest(address, sent, sending)
  } catch (error) {
    if (!learnFrom(error, baseURL, sent)) throw error
    log('thinking not accepted by', baseURL, body.model, '— asking in another way')
    return postResponses(service, body, sending)
  }
}

/** Reads an answer into the call's result. */
export function readResponses(response: Response, call: AnsweredCall): Promise<void> {
  return readEvents(response, call, new ResponsesAnswer(call), parseAnswer)
}
