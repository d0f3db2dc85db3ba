import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'

type Headers = IncomingMessage['headers']
type List = (headers: Headers) => Promise<object | string> | object | string

export const practiceModels = ['practice-large', 'practice-small']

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
  relay: () => ({ success: false, message: 'Token expired' }),
  /** Knows the Messages format alone. */
  messages: headers => (speaksMessages(headers) ? listOf(practiceModels, headers) : '<h1>Not found</h1>'),
}

const arkModel = (id: string, created: number, task_type: string, function_calling = false) => ({
  ...{ id, created, task_type: [task_type], features: { tools: { function_calling } } },
  modalities: { input_modalities: ['text', 'image'], output_modalities: ['text'] },
  token_limits: { context_window: 262_144, max_output_token_length: 65_536 },
})

/** What real services list, by host. */
const realLists: Record<string, object[]> = {
  'ark.cn-beijing.volces.com': [
    { ...arkModel('doubao-old', 9, 'TextGeneration', true), status: 'Shutdown' },
    arkModel('doubao-embedding', 8, 'TextEmbedding'),
    arkModel('doubao-plain', 7, 'TextGeneration'),
    arkModel('doubao-seed-2-1', 1, 'TextGeneration', true),
    arkModel('doubao-unopened', 6, 'TextGeneration', true),
    ...Array.from({ length: 8 }, (_, i) => arkModel(`doubao-1-${i}`, 0, 'TextGeneration', true)),
  ],
  'api.deepseek.com': ['deepseek-flash', 'deepseek-v4-pro'].map((id, i) => ({
    id,
    context_window: 1_048_576,
    max_output_tokens: 393_216,
    input_modalities: i === 0 ? ['text', 'image'] : ['text'],
    effort: { supported_levels: ['low', 'high', 'max'], default_level: 'high' },
  })),
}

/** False: the request is for something else. */
export async function answerModelList(path: string, headers: Headers, reply: ServerResponse): Promise<boolean> {
  const [asked, place = ''] = /^(?:\/(\w+))?\/v1\/models$/.exec(path) ?? []
  const real = realLists[headers.host ?? '']
  const list = asked && (real ? () => ({ object: 'list', data: real }) : lists[place])
  if (!list) return false
  const answer = await list(headers)
  const [type, text] = typeof answer === 'string' ? ['text/html', answer] : ['application/json', JSON.stringify(answer)]
  reply.writeHead(200, { 'Content-Type': type }).end(text)
  return true
}

const speaksMessages = (headers: Headers) => 'anthropic-version' in headers

function listOf(ids: string[], headers: Headers): object {
  return speaksMessages(headers)
    ? { data: ids.map(id => ({ type: 'model', id, display_name: id })), has_more: false }
    : { object: 'list', data: ids.map(id => ({ object: 'model', id })) }
}
