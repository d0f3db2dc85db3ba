import { clamp } from '../../shared/basics/values'
import type { OneShotRequest } from '../../shared/channels/chat'
import { effortProfileFor, isClaude5Plus } from '../../shared/models/effort-profiles'
import { ollamaOrigin } from '../../shared/models/endpoints'
import { translate } from '../../shared/texts/translate'
import { isAccountRelay, newsOfBalance } from '../account'
import type { Program } from '../shell'
import { publicMessages } from './chat-completions/chat-completions-body'
import { answerIn, type OneAnswer } from './chat-completions/one-answer'
import { postCompletion } from './chat-completions/post-completion'
import { HttpError } from './errors/http-error'
import { describeRequestError, errorMessage } from './errors/provider-errors'
import type { LocalModels } from './local-models'
import { stripThinkBlocks } from './messages'
import { completeMessages } from './messages-api/messages'
import { unseenCall } from './model-call'
import { inItsInterface } from './openai-interfaces'
import { postResponses, readResponses } from './responses-api/responses'
import { responsesBody } from './responses-api/responses-request'
import { bookAnswer } from './service/book-answer'
import { withNewsOfModel } from './service/model-news'
import { apiStyleOf, factsOf, findProvider } from './service/provider-lookup'
import { hostModelKey, isNativeShapeRefused, nativeRefusedModels } from './service/refusals'

/** What a single question needs of the program. */
export interface OneShotServices {
  program: Pick<Program, 'platform' | 'settings' | 'usage'>
  local: LocalModels
}

/** One question to a model, outside of any turn. What it fails with can be shown to the user. */
export async function completeOnce(request: OneShotRequest, services: OneShotServices): Promise<string> {
  const since = Date.now()
  const timeoutMs = clamp(request.timeoutMs || 90_000, 10_000, 600_000)
  const answer = await withNewsOfModel(request, services.program, askFor(request, services, timeoutMs)).catch(error => {
    throw new Error(error instanceof HttpError ? describeRequestError(error) : errorMessage(error), { cause: error })
  })
  const text = stripThinkBlocks(answer.text).trim()
  const asked = { ...request, kind: request.kind ?? 'title' }
  bookAnswer(asked, { text, usage: answer.usage }, services.program.usage, Date.now() - since)
  // It would stand for messages that no model reads any more.
  if (answer.breaksOff && request.kind === 'summary') throw new Error(translate('摘要写到长度上限，被截断了'))
  return text
}

async function askFor(request: OneShotRequest, services: OneShotServices, timeoutMs: number): Promise<OneAnswer> {
  const { program, local } = services
  const { baseURL, model, providerId } = request
  const settings = program.settings.current
  const { providers } = settings
  const { preset } = findProvider(providers, providerId, baseURL) ?? {}
  if (preset === 'kilnor' && !(await local.isKilnorReady())) throw new Error(translate('Kilnor 的模型没有加载'))
  const origin = ollamaOrigin(baseURL, preset)
  if (origin) return askOllama(request, local, { origin, keepAlive: settings.local.keepAlive, timeoutMs })
  const question = preset === 'kilnor' ? request : withRoomToThink(request, preset)
  if (apiStyleOf(providers, request) === 'anthropic') {
    try {
      return await completeMessages(question, program.platform.net.fetch, timeoutMs)
    } catch (error) {
      if (!isAccountRelay(baseURL) || !isNativeShapeRefused(error)) throw error
      nativeRefusedModels.add(hostModelKey(baseURL, model))
    }
  }
  const fields = preset === 'kilnor' ? local.kilnorRequestFields() : {}
  const answer = inItsInterface(request, {
    chat: () => askChatCompletions(question, services, timeoutMs, fields),
    responses: () => askResponses(question, services, timeoutMs),
  })
  return local.keepKilnorFor({ preset }, answer)
}

/** Thinking counts towards the limit of an answer, and some models think unless they are told not to. */
function withRoomToThink(request: OneShotRequest, preset: string | undefined): OneShotRequest {
  const { model, baseURL, maxTokens } = request
  const thinks = effortProfileFor(model, { baseURL, ...(preset && { preset }) }).default !== 'none'
  return thinks && maxTokens ? { ...request, maxTokens: maxTokens + 8192 } : request
}

async function askOllama(
  { model, messages, maxTokens, temperature }: OneShotRequest,
  local: LocalModels,
  options: { origin: string; keepAlive: string; timeoutMs: number },
): Promise<OneAnswer> {
  await local.makeRoomForOllama()
  const context = await local.fitLocalContext(options.origin, model).catch(() => 8192)
  const question = { model, messages, ...(temperature !== undefined && { temperature }) }
  return local.askOllama(question, { ...options, context, ...(maxTokens && { maxTokens }) })
}

async function askChatCompletions(
  request: OneShotRequest,
  { program }: OneShotServices,
  timeoutMs: number,
  serviceFields?: object,
): Promise<OneAnswer> {
  const { baseURL, model, messages, maxTokens, temperature } = request
  const body = {
    model,
    messages: publicMessages(messages),
    stream: false,
    ...(maxTokens && { max_tokens: maxTokens }),
    ...serviceFields,
    ...(temperature !== undefined && !isClaude5Plus(model) && { temperature }),
  }
  const hearNews = newsOfBalance(baseURL)
  const response = await postCompletion(request, body, { fetch: program.platform.net.fetch, timeoutMs })
  return answerIn(await response.text(), hearNews)
}

async function askResponses(
  request: OneShotRequest,
  { program }: OneShotServices,
  timeoutMs: number,
): Promise<OneAnswer> {
  const { maxTokens = null, temperature = null, messages } = request
  const facts = factsOf(program.settings.current.providers, request)
  const body = responsesBody({ request: { ...request, maxTokens, temperature }, messages, facts }, false)
  const call = unseenCall(request, messages)
  await readResponses(await postResponses(request, body, { fetch: program.platform.net.fetch, timeoutMs }), call)
  const { content, usage = null, finish } = call.result
  return { text: content, usage, breaksOff: finish === 'length' }
}
