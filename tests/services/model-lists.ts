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

/** False: the request is for something else. */
export async function answerModelList(path: string, headers: Headers, reply: ServerResponse): Promise<boolean> {
  const [asked, place = ''] = /^(?:\/(\w+))?\/v1\/models$/.exec(path) ?? []
  const list = asked && lists[place]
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
