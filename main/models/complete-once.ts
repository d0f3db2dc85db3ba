import { clamp } from '../../shared/basics/values'
import type { OneShotRequest } from '../../shared/channels/chat'
import { leastThinking, roomToThink, type ThinkingFields } from '../../shared/models/effort'
import { isClaude5Plus } from '../../shared/models/effort-profiles'
import { ollamaOrigin } from '../../shared/models/endpoints'
import type { Settings } from '../../shared/settings/settings'
import { translate } from '../../shared/texts/translate'
import { isAccountRelay, newsOfBalance } from '../account'
import type { Program } from '../shell'
import { endOf } from './answer-end'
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
import { refused } from './service/register'
import { hostModelKey } from './service/target'

/** What a single question needs of the program. */
export interface OneShotServices {
  program: Pick<Program, 'platform' | 'settings' | 'usage'>
  local: LocalModels
}

/** One question to a model, outside of any turn. What it fails with can be shown to the user. */
export async function completeOnce(request: OneShotRequest, services: OneShotServices): Promise<string> {
  const { program } = services
  const timeoutMs = clamp(request.timeoutMs || 90_000, 10_000, 600_000)
  const ask = async (question: QuickQuestion): Promise<OneAnswer> => {
    const since = Date.now()
    const answer = await askFor(question, services, timeoutMs)
    const said = { ...answer, text: stripThinkBlocks(answer.text).trim() }
    bookAnswer({ ...request, kind: request.kind ?? 'title' }, said, program.usage, Date.now() - since)
    return said
  }
  const asking = thinkingLittle(request, program.settings.current, ask)
  const answer = await withNewsOfModel(request, program, asking).catch(error => {
    throw new Error(error instanceof HttpError ? describeRequestError(error) : errorMessage(error), { cause: error })
  })
  const end = endOf(answer)
  if (end === 'withdrawn' || end === 'broken' || (request.whole && end !== 'whole'))
    throw new Error(translate('回答没写完就被截断了'))
  return answer.text
}

/** A question that needs no thought, with what to send for that. */
interface QuickQuestion extends OneShotRequest {
  think?: ThinkingFields | undefined
}

/** Models that think before they answer, though neither their service nor their name tells. Keys by `hostModelKey`. */
const unannouncedThinkers = new Set<string>()

/** Thinking counts towards the limit of an answer, and some models think unless they are told not to, or all the same. */
async function thinkingLittle(
  request: OneShotRequest,
  settings: Settings,
  ask: (question: QuickQuestion) => Promise<OneAnswer>,
): Promise<OneAnswer> {
  const { providers, thinking } = settings
  const { model, baseURL, providerId, maxTokens } = request
  const key = hostModelKey(baseURL, model)
  const { effort } = factsOf(providers, request)
  const thinks = effort.default !== 'none' || unannouncedThinkers.has(key)
  const question = { ...request, ...(maxTokens && thinks && { maxTokens: maxTokens + roomToThink }) }
  const isRefused = thinking.rejected[`${providerId}|${model}`] || refused.leastThinking.at(request)
  const think = isRefused ? undefined : leastThinking(effort)
  if (!think) {
    const answer = await ask(question)
    if (thinks || !maxTokens || answer.text || endOf(answer) !== 'length') return answer
    unannouncedThinkers.add(key) // it had no room for more than its thoughts
    return thinkingLittle(request, settings, ask)
  }
  try {
    return await ask({ ...question, think })
  } catch (error) {
    if (!refused.leastThinking.hear(error, request)) throw error
    return ask(question)
  }
}

async function askFor(question: QuickQuestion, services: OneShotServices, timeoutMs: number): Promise<OneAnswer> {
  const { program, local } = services
  const { baseURL, providerId } = question
  const settings = program.settings.current
  const { providers } = settings
  const { preset } = findProvider(providers, providerId, baseURL) ?? {}
  if (preset === 'kilnor' && !(await local.isKilnorReady())) throw new Error(translate('Kilnor 的模型没有加载'))
  const origin = ollamaOrigin(baseURL, preset)
  if (origin) return askOllama(question, local, { origin, keepAlive: settings.local.keepAlive, timeoutMs })
  if (apiStyleOf(providers, question) === 'anthropic') {
    try {
      return await completeMessages(question, program.platform.net.fetch, timeoutMs)
    } catch (error) {
      if (!isAccountRelay(baseURL) || !refused.messagesFormat.hear(error, question)) throw error
    }
  }
  const fields = preset === 'kilnor' ? local.kilnorRequestFields() : {}
  const answer = inItsInterface(question, {
    chat: () => askChatCompletions(question, services, timeoutMs, fields),
    responses: () => askResponses(question, services, timeoutMs),
  })
  return local.keepKilnorFor({ preset }, answer)
}

async function askOllama(
  { model, messages, maxTokens, temperature, think }: QuickQuestion,
  local: LocalModels,
  options: { origin: string; keepAlive: string; timeoutMs: number },
): Promise<OneAnswer> {
  await local.makeRoomForOllama(options.origin, model)
  const context = await local.fitLocalContext(options.origin, model).catch(() => 8192)
  const question = {
    model,
    messages,
    think: think?.body.think ?? false,
    ...(temperature !== undefined && { temperature }),
  }
  return local.askOllama(question, { ...options, context, ...(maxTokens && { maxTokens }) })
}

async function askChatCompletions(
  request: QuickQuestion,
  { program }: OneShotServices,
  timeoutMs: number,
  serviceFields?: object,
): Promise<OneAnswer> {
  const { baseURL, model, messages, maxTokens, temperature, think } = request
  const body = {
    model,
    messages: publicMessages(messages),
    stream: false,
    ...(maxTokens && { max_tokens: maxTokens }),
    ...think?.body,
    ...serviceFields,
    ...(temperature !== undefined && !isClaude5Plus(model) && { temperature }),
  }
  const hearNews = newsOfBalance(baseURL)
  const response = await postCompletion(request, body, { fetch: program.platform.net.fetch, timeoutMs })
  return answerIn(await response.text(), request, hearNews)
}

async function askResponses(
  request: QuickQuestion,
  { program }: OneShotServices,
  timeoutMs: number,
): Promise<OneAnswer> {
  const { maxTokens = null, temperature = null, messages, think } = request
  const facts = factsOf(program.settings.current.providers, request)
  const body = responsesBody(
    { request: { ...request, maxTokens, temperature }, messages, facts, ...(think && { think }) },
    false,
  )
  const call = unseenCall(request, messages)
  await readResponses(await postResponses(request, body, { fetch: program.platform.net.fetch, timeoutMs }), call)
  const { content, usage = null, finish } = call.result
  return { text: content, usage, finish }
}
