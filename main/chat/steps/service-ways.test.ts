/*
 * Sends chats and single model calls to a practice service under the host names of model makers,
 * and looks at the requests that arrive. chatAt routes such a host to the service's local port, so
 * whatever goes by address and model name works as it would with the maker. The text of a message
 * scripts the answer, and the tests then read service.requests: its bodies, its refusals and its
 * length, which shows whether a request was repeated.
 */
import { expect, test, vi } from 'vitest'
import { effortRequestFields, pickEffort } from '../../../shared/models/effort'
import { modelFacts } from '../../../shared/models/model-facts'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { ToolDeclaration } from '../../../shared/tools/tool'
import { streamChatCompletion } from '../../models'
import { callWith } from '../../models/model-call.fixture'
import { familyOf, startChat, textIn } from '../engine.fixture'

// Vitest lifts this above the imports, so the variable is set before a module that reads it on
// loading is run.
vi.hoisted(() => {
  process.env.TAVRIN_RETRY_WAITS = '5,10,15'
})

/** As a foreign server may describe it. */
const look: ToolDeclaration = {
  type: 'function',
  function: {
    name: 'look',
    description: '',
    parameters: {
      type: 'object',
      properties: { at: { type: 'string', anyOf: [{ enum: ['a'] }, { pattern: 'b' }] }, all: { items: [{}] } },
      anyOf: [{ required: ['at'] }, { required: ['all'] }],
    },
  },
}

/** A chat with a practice model that refuses what the real one does, at an address of its maker. */
async function chatAt(host: string, model: string) {
  const chat = await startChat({ families: [familyOf({ look: null }, { tools: [look] })] })
  // The URL keeps the maker's host name while the proxy leads it to the port of the practice
  // service.
  chat.service.proxy.routes[host] = Number(new URL(chat.service.baseURL).port)
  const baseURL = `http://${host}/v1`
  const { effort } = modelFacts(model, { baseURL })
  // May come out undefined; ask then leaves `think` out of the request.
  const think = effortRequestFields(effort, pickEffort(effort, 'low'))
  const ask = (messages: ProviderMessage[]) =>
    chat.ask('', { messages, baseURL, model, temperature: 0.7, ...(think && { think }) })
  return { ...chat, ask }
}

/**
 * The assistant's answer has no reasoning with it: the case that the Kimi test needs.
 */
const earlier: ProviderMessage[] = [
  { role: 'user', content: 'Hello' },
  { role: 'assistant', content: 'Good morning.' },
]

test('foreign tools and thoughtless answers are put as Kimi takes them, with tools and without', async () => {
  const { ask, program, service } = await chatAt('api.moonshot.cn', 'kimi-k3')
  const events = await ask([...earlier, { role: 'user', content: '#call look {"at": "a"} #then #say Seen.' }])
  expect(textIn(events)).toBe('Seen.')
  // The chat above had a tool to offer. This call has none, and it takes the program's fetch so
  // that the route to the practice service holds for it too.
  const request = { baseURL: 'http://api.moonshot.cn/v1', model: 'kimi-k3' }
  const messages: ProviderMessage[] = [...earlier, { role: 'user', content: '#say Gladly.' }]
  await streamChatCompletion(callWith('', request, { messages, fetch: program.platform.net.fetch }))
  // Two requests come from the chat, before and after the tool call, and the third is the direct
  // one.
  expect(service.requests.map(({ refused }) => refused)).toEqual([undefined, undefined, undefined])
})

test('at Ark, a long answer is not cut off', async () => {
  const { ask } = await chatAt('ark.cn-beijing.volces.com', 'doubao-seed-2-1')
  expect(textIn(await ask([{ role: 'user', content: '#flood 20000' }]))).toHaveLength(20_000)
})

// The last column is the tool_choice that is sent: an object with the tool's name, a word that
// names none, or no field. As `look` is the one tool offered, 'required' can mean no other.
test.each([
  ['api.deepseek.com', 'deepseek-flash', { type: 'function', function: { name: 'look' } }],
  ['dashscope.aliyuncs.com', 'qwen4-max', { type: 'function', function: { name: 'look' } }],
  ['api.moonshot.cn', 'kimi-k3', 'required'],
  ['open.bigmodel.cn', 'glm-5.3', undefined],
])('at %s, %s is made to call a tool as far as it can be', async (host, model, choice) => {
  const { program, service } = await chatAt(host, model)
  const baseURL = `http://${host}/v1`
  const { fetch } = program.platform.net
  await streamChatCompletion(
    callWith('#call look {}', { baseURL, model }, { tools: [look], forcedTool: 'look', fetch }),
  )
  expect(service.requests.at(-1)?.body.tool_choice).toEqual(choice)
})

test('what was thought before a call goes back sealed, as it came', async () => {
  const { ask, service } = await chatAt('ark.cn-beijing.volces.com', 'doubao-seed-2-1')
  await ask([{ role: 'user', content: '#think Hm. #call look {} #then #say Seen.' }])
  // The second request takes the tool's result back, so the assistant's message before it must
  // hold both the readable thought and the sealed one.
  expect(service.requests[1]?.body.messages).toContainEqual(
    expect.objectContaining({ reasoning_content: 'Hm.', encrypted_content: 'c2VhbGVk' }),
  )
})

test('a model that can’t be kept from thinking is told so once', async () => {
  const { ask, service } = await startChat()
  const think = { effort: 'none', body: { enable_thinking: false } } as const
  for (const _ of [1, 2]) expect(textIn(await ask('#say Hi', { model: 'practice-fixed', think }))).toBe('Hi')
  // The first ask takes two requests, one with the field and one without. The second ask leaves it
  // out at once, so what was learned outlasts a turn.
  expect(service.requests.map(({ body }) => body.enable_thinking)).toEqual([false, undefined, undefined])
})

test('an answer is as long as the money allows', async () => {
  const { ask, service } = await chatAt('openrouter.ai', 'openrouter-poor')
  expect(textIn(await ask([{ role: 'user', content: '#say Short.' }]))).toBe('Short.')
  // No limit is named at first; the repeated request has one, and the short answer fits into it.
  expect(service.requests.map(({ body }) => body.max_tokens)).toEqual([undefined, 3919])
})

test('money that is set aside for other answers comes back by itself', async () => {
  const { ask } = await chatAt('openrouter.ai', 'practice-large')
  expect(textIn(await ask([{ role: 'user', content: '#error inFlight 1 #say Now.' }]))).toBe('Now.')
})
