/*
 * Answers requests for a model list, both in the general shapes of a practice service and in the
 * shapes that particular hosts use. answerModelList picks a list by the Host header first and by
 * the first part of the path second, then sends it as JSON or as a web page. The general lists
 * also look at the request's headers, because the same ids are wrapped differently for the
 * Messages format. Nothing is kept between requests.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'

type Headers = IncomingMessage['headers']
/**
 * The kind of result decides the content type: a string goes out as HTML, an object as JSON. Only
 * a list that waits needs a promise.
 */
type List = (headers: Headers) => Promise<object | string> | object | string

export const practiceModels = ['practice-large', 'practice-small']

/**
 * Number 41 becomes "vendor-1/model-0041". The 40 vendors get 125 models each, and the padding
 * makes the order by text equal to the order by number within a vendor.
 */
const many = Array.from({ length: 5000 }, (_, i) => `vendor-${i % 40}/model-${String(i).padStart(4, '0')}`)

/** What a service answers when it is asked for its models. The first part of its address chooses: "http://…/many/v1". */
const lists: Record<string, List> = {
  '': headers => listOf(practiceModels, headers),
  many: headers => listOf(many, headers),
  /** So slow that a user looks elsewhere. */
  slow: async headers => {
    await sleep(10_000)
    return listOf(practiceModels, headers)
  },
  /** The address of a web page was taken for that of the service. */
  page: () => '<!doctype html><title>Practice</title><h1>Welcome</h1>',
  /** Refuses inside an answer that is a success. */
  closed: () => ({ error: { code: 403, message: 'No such group' } }),
  // Sent with status 200 like the others, so only the body tells of the failure, and it has
  // neither a list nor an error object.
  relay: () => ({ success: false, message: 'Token expired' }),
  /** Knows the Messages format alone. */
  messages: headers => (speaksMessages(headers) ? listOf(practiceModels, headers) : '<h1>Not found</h1>'),
}

/**
 * Tool use is off unless asked for, so an entry without the last argument is a text model that
 * cannot call tools.
 */
const arkModel = (id: string, created: number, task_type: string, function_calling = false) => ({
  ...{ id, created, task_type: [task_type], features: { tools: { function_calling } } },
  modalities: { input_modalities: ['text', 'image'], output_modalities: ['text'] },
  token_limits: { context_window: 262_144, max_output_token_length: 65_536 },
})

const yes = { supported: true }
const no = { supported: false }

/**
 * The last argument fills just the "disabled" type of thinking; all other capabilities are the
 * same for each model built here.
 */
const claudeModel = (id: string, created_at: string, disabled = no) => ({
  ...{ type: 'model', id, created_at, lifecycle: 'active', retires_at: null },
  ...{ max_input_tokens: 1_000_000, max_tokens: 128_000 },
  capabilities: {
    image_input: yes,
    effort: { ...yes, low: yes, medium: yes, high: yes, xhigh: yes, max: yes },
    thinking: { ...yes, types: { adaptive: yes, between_tools: no, disabled, enabled: no } },
  },
})

/**
 * Without reasoning, the name is missing from supported_parameters, and the key itself disappears
 * too, since JSON.stringify leaves out undefined values.
 */
const routedModel = (id: string, reasoning?: object) => ({
  ...{ id, created: 1, context_length: 400_000, supported_parameters: ['tools', ...(reasoning ? ['reasoning'] : [])] },
  architecture: { input_modalities: ['text', 'image'], output_modalities: ['text'] },
  top_provider: { max_completion_tokens: 128_000 },
  reasoning,
})

/**
 * Bare entries, for services whose list tells nothing about a model but its id.
 */
const named = (...ids: string[]) => ids.map(id => ({ id, object: 'model' }))

/** What real services list, by host. */
const realLists: Record<string, (search: string) => object[]> = {
  'api.openai.com': () => [
    { id: 'gpt-4o', created: 1, shutdown_date: '2027-01-14' },
    ...['text-embedding-3-large', 'gpt-6-luna', 'gpt-6.3-astra', 'gpt-6.2-sol'].map((id, created) => ({ id, created })),
  ],
  'api.anthropic.com': () => [
    claudeModel('claude-opus-5-6', '2026-12-21T00:00:00Z'),
    claudeModel('claude-sonnet-5-6', '2026-12-21T00:00:00Z'),
    claudeModel('claude-haiku-5-5', '2026-10-01T00:00:00Z', yes),
  ],
  'ark.cn-beijing.volces.com': () => [
    { ...arkModel('doubao-old', 9, 'TextGeneration', true), status: 'Shutdown' },
    arkModel('doubao-embedding', 8, 'TextEmbedding'),
    arkModel('doubao-plain', 7, 'TextGeneration'),
    arkModel('doubao-seed-2-1', 1, 'TextGeneration', true),
    arkModel('doubao-unopened', 6, 'TextGeneration', true),
    ...Array.from({ length: 8 }, (_, i) => arkModel(`doubao-1-${i}`, 0, 'TextGeneration', true)),
  ],
  'api.deepseek.com': () =>
    ['deepseek-flash', 'deepseek-v4-pro'].map((id, i) => ({
      id,
      context_window: 1_048_576,
      max_output_tokens: 393_216,
      input_modalities: i === 0 ? ['text', 'image'] : ['text'],
      effort: { supported_levels: ['low', 'high', 'max'], default_level: 'high' },
    })),
  'dashscope.aliyuncs.com': () =>
    named(
      'text-embedding-v4',
      'qwen3.8-flash',
      'qwen4-max',
      ...many.slice(0, 250).map(id => id.replace(/.*\//, 'qwen-')),
    ),
  'api.moonshot.cn': () =>
    ['kimi-k3', 'kimi-k3.1-pro'].map(id => ({
      ...{ id, context_length: 1_048_576 },
      ...{ supports_image_in: true, supports_video_in: true, supports_reasoning: true },
    })),
  'open.bigmodel.cn': () => named('glm-5.3', 'glm-5.3-flash', 'glm-5.2', 'glm-5'), // the free ones are missing
  'api.siliconflow.cn': search => [
    ...(search === '?sub_type=chat' ? [] : named('BAAI/bge-m3')),
    ...named('tencent/Hunyuan-MT-7B', 'deepseek-ai/DeepSeek-V4'),
  ],
  'openrouter.ai': search => [
    { ...routedModel('~x-ai/grok-latest'), alias_target: 'x-ai/grok-5' },
    routedModel('x-ai/grok-5', { supported_efforts: ['high', 'medium', 'low'], mandatory: true }),
    routedModel('a/plain'),
    ...(search.includes('supported_parameters=tools')
      ? []
      : [{ ...routedModel('a/talker'), supported_parameters: [] }]),
  ],
}

/** False: the request is for something else. */
export async function answerModelList(
  path: string,
  search: string,
  headers: Headers,
  reply: ServerResponse,
): Promise<boolean> {
  // "/many/v1/models" gives the place "many". "/v1/models" matches without a group, so the place
  // falls back to the empty string, which is a key of lists. Any other path leaves asked
  // undefined.
  const [asked, place = ''] = /^(?:\/(\w+))?\/v1\/models$/.exec(path) ?? []
  // Compared as a whole, so a Host header that carries a port finds no entry here.
  const real = realLists[headers.host ?? '']
  // A known host wins over the place in the path, and its list sees the query but not the headers.
  const list = asked && (real ? () => ({ object: 'list', data: real(search) }) : lists[place])
  // Nothing has been written to the reply yet, so the caller can still hand the request to another
  // handler.
  if (!list) return false
  const answer = await list(headers)
  const [type, text] = typeof answer === 'string' ? ['text/html', answer] : ['application/json', JSON.stringify(answer)]
  reply.writeHead(200, { 'Content-Type': type }).end(text)
  return true
}

/**
 * Only the presence of the header counts, not its value. Node gives header names in lower case.
 */
const speaksMessages = (headers: Headers) => 'anthropic-version' in headers

function listOf(ids: string[], headers: Headers): object {
  return speaksMessages(headers)
    ? { data: ids.map(id => ({ type: 'model', id, display_name: id })), has_more: false }
    : { object: 'list', data: ids.map(id => ({ object: 'model', id })) }
}
