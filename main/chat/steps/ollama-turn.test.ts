/*
 * Plays whole chat turns against a local Ollama test server and checks both what the user is told
 * and what was sent. A helper starts the server for one model and returns an `ask` that points the
 * chat at it. The text after `#` in a question is a script for the model's replies, with `#then`
 * between rounds. The server records its requests, so the tests pick out those to `/api/chat` by
 * their path before looking into the bodies.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { ChatEvent } from '../../../shared/chat/turn-events'
import { type OllamaModel, startOllama } from '../../../tests/services/ollama'
import { familyOf, startChat, textIn } from '../engine.fixture'

/**
 * The server is stopped when the calling test finishes, so this may be called only while a test
 * runs. Fields passed to `ask` are spread last and so win over the address, preset and model set
 * here.
 */
async function chatWithOllama(model: OllamaModel) {
  const ollama = await startOllama([model])
  onTestFinished(() => ollama.stop())
  const chat = await startChat({ families: [familyOf({ look: null })] })
  const request = { baseURL: `${ollama.origin}/v1`, preset: 'ollama', model: model.name }
  return { ollama, chat, ask: (script: string, more = {}) => chat.ask(script, { ...request, ...more }) }
}
const think = { effort: 'none', body: { think: false } } as const
const noticesIn = (events: ChatEvent[]) => events.flatMap(event => (event.type === 'notice' ? event.message : []))

test('a model in Ollama works in small steps, within the context that fits', async () => {
  const { ollama, ask } = await chatWithOllama({
    name: 'qwen3:8b',
    facts: { capabilities: ['completion', 'tools', 'thinking'] },
  })
  // The two calls have the same name and arguments on purpose: the last message of the second
  // request has to say that this exact call was repeated.
  const script = '#think Hm #call look {} #call look {} #then #say Seen.'
  const events = await ask(script, { think })
  expect(textIn(events)).toMatch(/^Seen\./)
  const [first, second] = ollama.requests.filter(({ path }) => path === '/api/chat').map(({ body }) => body)
  expect(first?.messages[0]?.content).toMatch(/^Work in small steps/)
  expect(first?.messages[1]?.content).toMatch(/\n\n\/no_think$/)
  expect(first?.options).toMatchObject({ num_ctx: expect.any(Number) })
  expect(second?.messages.at(-1)?.content).toMatch(/^Tavrin: this exact call/)
  // Counted from the end: two results for the two calls, and before them the assistant's message,
  // which has to carry its thought back.
  expect(second?.messages.at(-3)).toMatchObject({ role: 'assistant', thinking: 'Hm' })
})

test('what Ollama has run elsewhere can be withdrawn there, too', async () => {
  const { ask } = await chatWithOllama({ name: 'kimi-k3:cloud', facts: { capabilities: ['completion', 'tools'] } })
  // Text and a call have already arrived when the answer is withdrawn, and the turn must still end
  // as an error.
  const events = await ask('#say I will #call look {} #finish content_filter')
  expect(events.at(-1)).toMatchObject({ type: 'error', kind: 'filter' })
})

test('only Qwen 3 itself is told in words not to think', async () => {
  const { ollama, ask } = await chatWithOllama({
    name: 'qwen3.5:9b',
    facts: { capabilities: ['completion', 'thinking'] },
  })
  await ask('#say Hello.', { think })
  const [asked] = ollama.requests.filter(({ path }) => path === '/api/chat')
  // The lookahead fails if `no_think` turns up anywhere after the field, since the JSON is a
  // single line.
  expect(JSON.stringify(asked)).toMatch(/"think":false(?!.*no_think)/)
})

test('a model that can’t call tools answers without, and the user learns what that means', async () => {
  const { ollama, ask } = await chatWithOllama({ name: 'llama2', facts: { capabilities: ['completion'] } })
  const events = await ask('#say By heart.', { tools: true })
  expect(noticesIn(events)).toEqual(['当前模型不支持工具调用，已关闭联网搜索后重新回答'])
  // `find` takes the first chat request, so tools were left out from the start and not after a
  // refusal.
  expect(ollama.requests.find(({ path }) => path === '/api/chat')?.body).not.toHaveProperty('tools')
})

test('a proxy before Ollama gets the key with all that Ollama is asked', async () => {
  const { ollama, chat, ask } = await chatWithOllama({
    name: 'qwen3:8b',
    facts: { capabilities: ['completion', 'tools'] },
  })
  const { settings } = chat.program
  const [service] = chat.service.settings.providers
  if (!service) throw new Error('no service')
  const providers = [{ ...service, preset: 'ollama', baseURL: `${ollama.origin}/v1`, apiKey: 'open' }]
  // The address matches the one that `ask` uses, and the key `open` is what the requests must
  // bear.
  settings.replace({ ...settings.current, providers })
  expect(textIn(await ask('#say Hello.'))).toBe('Hello.')
  const { requests } = ollama // it may also be asked to let go of a model
  expect(requests.map(({ path }) => path)).toEqual(expect.arrayContaining(['/api/show', '/api/chat']))
  // A set of one value: a request without the key, on whatever path, would add a second.
  expect(new Set(requests.map(({ key }) => key))).toEqual(new Set(['Bearer open']))
})
