import { isWebAddress } from '../../../shared/basics/addresses'
import type { ChatRequest } from '../../../shared/chat/chat'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { markdownMediaSources, mediaLinkPattern } from '../../../shared/media/media-markdown'
import type { MediaRoute } from '../../../shared/media/media-route'
import { modelFacts } from '../../../shared/models/model-facts'
import type { ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import { picturePart } from '../../chat'
import { assertAnswered, failureOfAnswer, newStepResult, streamChatCompletion } from '../../models'
import { addressIn } from '../service/errors'
import { fetchResult, makerOf } from '../service/fetch-result'
import type { GenInput, MediaTask } from '../services'
import { type PictureAttempt, promptWithRatio } from './images-api'

/** Asks a model that draws in its chat answers. */
export async function pictureViaChat(
  making: MediaTask,
  route: MediaRoute,
  { prompt, params, images }: GenInput,
): Promise<PictureAttempt> {
  const { workshop, signal, sink } = making
  const text = promptWithRatio(prompt, params.ratio)
  const parts: ContentPart[] = [{ type: 'text', text }, ...images.map(({ mime, bytes }) => picturePart(mime, bytes))]
  const messages: ProviderMessage[] = [{ role: 'user', content: images.length > 0 ? parts : text }]
  const result = newStepResult()
  let answer = ''
  const answering = streamChatCompletion({
    request: requestOf(route, messages),
    messages,
    tools: [],
    facts: modelFacts(route.model, route.provider),
    signal,
    result,
    sink,
    citations: new Map(),
    fetch: workshop.platform.net.fetch,
    emit(event) {
      if (event.type === 'text') answer += event.delta
    },
    onConnected() {},
    onOutput() {},
  })
  const failure = await answering.then(() => assertAnswered(result)).catch((error: unknown) => error)
  const named = markdownMediaSources(answer).filter(isServicePicture)
  // A picture that has come is paid for, however its answer ends.
  if (failure && named.length === 0) throw failureOfAnswer(result, failure)
  const stored = named.filter(src => !isWebAddress(src))
  const [address] = named
  return {
    srcs: stored.length === 0 && address ? [await fetchAddressed(making, route, address)] : stored,
    usage: result.usage ?? null,
    said: answer.replace(mediaLinkPattern, '').trim(),
  }
}

/** The first try, while the answer was read, has brought nothing. A model may also name what nobody has made. */
function fetchAddressed(making: MediaTask, { provider }: MediaRoute, address: string): Promise<string> {
  return fetchResult(making, makerOf(provider), 'image', address).catch(addressIn)
}

/** Any other address names a file of the user's, which the card would offer to open as the picture. */
function isServicePicture(src: string): boolean {
  return isWebAddress(src) || src.startsWith(attachmentUrl('')) || src.startsWith('data:image/')
}

/** Without the chat's limit on the length of answers: a picture counts as thousands of tokens. */
function requestOf({ provider, model }: MediaRoute, messages: ProviderMessage[]): ChatRequest {
  const { id: providerId, baseURL, apiKey, preset } = provider
  const plain = { temperature: null, maxTokens: null, tools: false, folders: [], memory: false }
  return { requestId: 'picture', messages, model: model.id, providerId, baseURL, apiKey, preset, ...plain }
}
