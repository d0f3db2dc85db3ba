/*
 * Puts single questions, chats, model lists and checks of a provider through the program, and
 * looks at what reaches the service. `startChat` supplies the page, the program and a practice
 * service that follows commands such as `#say` in the question. Where a test needs an answer of
 * its own, it replaces the platform's `fetch`. Many tests ask twice or more within one program,
 * since what a refusal teaches shows only in the requests after it.
 */
import { expect, test, vi } from 'vitest'
import type { OneShotRequest } from '../../../shared/channels/chat'
import type { ProviderEntry } from '../../../shared/models/providers'
import { startChat, textIn } from '../../chat/engine.fixture'

// Runs ahead of the imports, so that the variable is set before the modules under test load.
vi.hoisted(() => {
  process.env.TAVRIN_RETRY_WAITS = '5,10,15'
})

test('a single question is answered without the thinking, and booked', async () => {
  const { page, service, program } = await startChat()
  const ask = (content: string, more: Partial<OneShotRequest> = {}) =>
    page.invoke('chat:complete', {
      baseURL: service.baseURL,
      apiKey: 'key',
      model: 'practice-small',
      messages: [{ role: 'user', content }],
      ...more,
    })
  // The spaces around the answer go as well as the thinking. With no `kind` given, the question is
  // booked as a title.
  expect(await ask('#say <think>Short.</think>  A title ')).toBe('A title')
  expect(await ask('#say Hi', { kind: 'summary', maxTokens: 50, temperature: 0 })).toBe('Hi')
  // A temperature of 0 has to arrive as 0, not be dropped as if none were given.
  expect(service.requests.at(-1)?.body).toMatchObject({ stream: false, max_tokens: 50, temperature: 0 })
  expect(program.usage.get().recent.map(({ kind, output }) => [kind, output])).toEqual([
    ['title', 8],
    ['summary', 1],
  ])
  await ask('#say Hi', { model: 'gpt-5', maxTokens: 50 })
  // The 50 tokens asked for would be used up by the thinking before any answer came.
  expect(service.requests.at(-1)?.body.max_tokens).toBeGreaterThan(5000) // it thinks first
  await expect(ask('#error auth')).rejects.toThrow('API Key 无效或已过期（401）：Incorrect API key provided.')
})

// 8242 is the 50 tokens asked for and 8192 more. Rows without a limit leave it unchecked, and
// extra fields don't fail a row.
test.each([
  ['deepseek-flash', { thinking: { type: 'disabled' }, max_tokens: 8242 }],
  ['qwen4-max', { reasoning_effort: 'none' }],
  ['glm-5.3', { reasoning_effort: 'low', max_tokens: 8242 }],
  ['claude-opus-5-5', { output_config: { effort: 'low' } }],
  ['claude-opus-4-8', { max_tokens: 50 }],
])('a single question has %s think as little as it can', async (model, sent) => {
  const { page, service } = await startChat()
  const question = { baseURL: service.baseURL, apiKey: 'key', model, maxTokens: 50 }
  expect(await page.invoke('chat:complete', { ...question, messages: [{ role: 'user', content: '#say Hi' }] })).toBe(
    'Hi',
  )
  // The list has one entry, so this also shows that the first request was already right, with no
  // refusal before it.
  expect(service.requests.map(({ body }) => body)).toEqual([expect.objectContaining(sent)])
})

test('a model of which nobody said that it thinks gets room for it once it has told nothing else', async () => {
  // With less than 5000 tokens the answer breaks off inside the thinking, so nothing is left to
  // show once that is taken out.
  const { page, service, program } = await startChat({
    answer: (_, { max_tokens }) => (Number(max_tokens) < 5000 ? '#say <think>Well, #finish length' : '#say A lake'),
  })
  const ask = (word: string) => {
    const messages = [{ role: 'user' as const, content: word }]
    return page.invoke('chat:complete', {
      baseURL: service.baseURL,
      apiKey: '',
      model: 'new-1',
      maxTokens: 50,
      messages,
    })
  }
  expect([await ask('What?'), await ask('And?')]).toEqual(['A lake', 'A lake'])
  // The first question takes two requests, with 50 and then 8242. The second starts at 8242, as
  // the model is known to think by then.
  expect(service.requests.map(({ body }) => body.max_tokens)).toEqual([50, 8242, 8242])
  expect(program.usage.get().recent).toHaveLength(3)
})

test('a service that takes no word on thinking is asked without from then on', async () => {
  const { page, program } = await startChat()
  const asked: boolean[] = []
  program.platform.net.fetch = async (_, { body } = {}) => {
    // The question has no messages, so the word can come only from a field of the request.
    asked.push(String(body).includes('thinking'))
    if (!asked.at(-1)) return Response.json({ choices: [{ message: { content: 'Hi' } }] })
    return Response.json({ error: { message: 'Unknown parameter: thinking' } }, { status: 400 })
  }
  const request = { baseURL: 'https://models.example/v1', apiKey: '', model: 'glm-4.7', messages: [] }
  for (const _ of [1, 2]) expect(await page.invoke('chat:complete', request)).toBe('Hi')
  // Refused once, then asked without the field. The second question leaves it out from the start.
  expect(asked).toEqual([true, false, false])
})

test.each([
  ['chat completions', undefined, 'length'],
  ['chat completions', undefined, 'content_filter'],
  ['chat completions', undefined, 'insufficient_system_resource'],
  ['the Messages format', 'anthropic', 'max_tokens'],
  ['the Messages format', 'anthropic', 'refusal'],
] as const)('half an answer is none where a whole one is needed, in %s: %s %s', async (_, format, reason) => {
  const isLimit = /length|max_tokens/.test(reason)
  const { page, service, program } = await startChat()
  const { baseURL } = service
  // The question itself names no format, so it is set in the provider with the same address.
  program.settings.replace({
    ...program.settings.current,
    providers: [{ ...provider(baseURL), ...(format && { format }) }],
  })
  const ask = (more: object) => {
    const messages = [{ role: 'user', content: `#say Half of #finish ${reason}` }]
    return page.invoke('chat:complete', { baseURL, apiKey: '', model: 'practice-small', messages, ...more })
  }
  // An answer cut by its length limit is still returned when nobody asks for a whole one. One that
  // ended for another reason fails in either case.
  if (isLimit) expect(await ask({})).toBe('Half of')
  else await expect(ask({})).rejects.toThrow('被截断了')
  await expect(ask({ whole: true })).rejects.toThrow('被截断了')
})

test('where a relay streams a single answer all the same, it is whole only with the end that the model is known to send', async () => {
  const { page, program } = await startChat()
  const ask = (body: string) => {
    program.platform.net.fetch = async () => new Response(body)
    return page.invoke('chat:complete', { baseURL: 'https://relay.example/v1', apiKey: '', model: 'any', messages: [] })
  }
  const half = 'data: {"choices":[{"delta":{"content":"Half of"}}]}\n\n'
  // The order matters. Nothing is known of this model's end mark at first, so the half passes. The
  // next answer shows that it sends `[DONE]`, and from then on the very same half counts as cut
  // off.
  expect(await ask(half)).toBe('Half of')
  expect(await ask(`${half}data: [DONE]\n\n`)).toBe('Half of')
  await expect(ask(half)).rejects.toThrow('被截断了')
})

test('a single question takes its answer from a list of parts, without the thinking', async () => {
  const { page, program } = await startChat()
  // The thinking holds a text part too, one level deeper: taking every text found at any depth
  // would bring "Short." into the title.
  const content = [
    { type: 'thinking', thinking: [{ type: 'text', text: 'Short.' }] },
    { type: 'text', text: 'A title' },
  ]
  program.platform.net.fetch = async () => Response.json({ choices: [{ message: { content } }] })
  const request = { baseURL: 'https://models.example/v1', apiKey: '', model: 'any', messages: [] }
  expect(await page.invoke('chat:complete', request)).toBe('A title')
  // This error comes with status 200, so only the body tells of it.
  program.platform.net.fetch = async () => Response.json({ error: { message: 'Too busy', code: 503 } })
  await expect(page.invoke('chat:complete', request)).rejects.toThrow('503')
})

test('a model that has another name for the length limit refuses only once, whoever asks first', async () => {
  const model = 'practice-reasoner'
  const messages = [{ role: 'user', content: '#say Hi' }]
  // Chat, single question and check take turns at going first. Each round starts a program of its
  // own and has to hear the refusal anew.
  for (const first of [0, 1, 2]) {
    const { page, service, ask } = await startChat()
    const { baseURL } = service
    const askers = [
      async () => expect(textIn(await ask('#say Hi', { baseURL, model, maxTokens: 50 }))).toBe('Hi'),
      async () => expect(await page.invoke('chat:complete', { baseURL, model, messages, maxTokens: 50 })).toBe('Hi'),
      async () => expect(await page.invoke('provider:probe', provider(baseURL), model)).toMatchObject({ chat: 'ok' }),
    ]
    // The `splice` takes the chosen asker out before the others are spread behind it. For 1 the
    // order is the single question, the chat, the check.
    for (const asker of [...askers.splice(first, 1), ...askers]) await asker()
    // The chat's usual model is asked at the same address: it must keep `max_tokens`, since the
    // other name was learned for one model, not for the service.
    await ask('#say Hi', { baseURL, maxTokens: 50 })
    const limits = service.requests.map(({ body }) => Object.keys(body).filter(field => field.startsWith('max_')))
    // One refused `max_tokens`, then the new name alone, and the old one again for the other
    // model. A request with both fields would put a comma between them and fail.
    expect(limits.join(' ')).toMatch(/^max_tokens( max_completion_tokens)+ max_tokens$/)
  }
})

test('a service that names other depths of thinking each time is not asked for ever', async () => {
  const { program, ask } = await startChat()
  let asked = 0
  program.platform.net.fetch = async () => {
    // The two lists have no value in common, so whichever effort is taken from one is missing from
    // the next.
    const message = `Supported values are: ${asked++ % 2 ? 'low and high' : 'medium and max'}`
    return Response.json({ error: { message } }, { status: 400 })
  }
  const think = { effort: 'high', body: { reasoning_effort: 'high' } } as const
  expect((await ask('Hello', { model: 'fickle', think })).at(-1)?.type).toBe('error')
})

test('a small window that has room for the question, but not for the longest answer, is no dead end', async () => {
  const { program, ask } = await startChat()
  const asked: number[] = []
  program.platform.net.fetch = async (_, { body } = {}) => {
    const { max_tokens: longest } = JSON.parse(String(body))
    asked.push(longest)
    // The question takes 2751 of the 8192 tokens. Asking for 8192 more makes 10,943 and is
    // refused, while 8192 - 2751 = 5441 just fits.
    if (longest + 2751 <= 8192)
      return Response.json({ choices: [{ message: { content: 'Hi' }, finish_reason: 'stop' }] })
    const message = `This model's maximum context length is 8192 tokens. However, you requested ${longest + 2751} tokens (2751 in the messages, ${longest} in the completion).`
    return Response.json({ error: { message, code: 400 } }, { status: 400 })
  }
  expect(textIn(await ask('Hello', { baseURL: 'http://127.0.0.1:8000/v1' }))).toBe('Hi')
  expect(asked).toEqual([8192, 5441])
})

test('a model that takes no temperature and no such long answers is asked in its own way from then on', async () => {
  const { page, service, ask } = await startChat()
  const { remoteURL: baseURL } = service
  const model = 'practice-strict'
  const thinking = { type: 'enabled', budget_tokens: 32_000 } as const
  const think = { effort: 'max', body: { thinking }, minMaxTokens: 40_192 } as const
  const messages = [{ role: 'user', content: '#say Hi' }]
  const question = { baseURL, apiKey: 'key', model, messages, temperature: 0.2 }
  expect(textIn(await ask('#say Hi', { model, think, temperature: 0.7 }))).toBe('Hi')
  expect(await page.invoke('chat:complete', question)).toBe('Hi')
  // The chat takes three requests: one refused for its temperature, one for its length, and one
  // that passes. The budget shrinks with the limit, as 32,000 tokens of thinking would leave no
  // room for an answer. The single question then passes at once, without the 0.2 it wished for,
  // because what the chat learned counts for it too.
  expect(service.requests.map(({ body }) => [body.temperature, body.max_tokens, body.thinking])).toEqual([
    [0.7, 40_192, thinking],
    [undefined, 40_192, thinking],
    [undefined, 32_000, { ...thinking, budget_tokens: 24_000 }],
    [undefined, undefined, undefined],
  ])
})

test('a model whose temperatures end at 1 gets no higher one', async () => {
  const { service, ask } = await startChat()
  for (const temperature of [1.5, 1.5, 0.7]) await ask('#say Hi', { model: 'practice-cool', temperature })
  // Three questions make four requests: the first 1.5 is refused and sent again as 1, the second
  // goes out as 1 at once. 0.7 stays as it is, so the temperature is lowered and not left out.
  expect(service.requests.map(({ body }) => body.temperature)).toEqual([1.5, 1, 1, 0.7])
})

test.each(['practice-streamer', 'practice-thinker'])(
  'a single question suits %s from the second try on',
  async model => {
    const { page, service } = await startChat()
    const question = {
      baseURL: service.remoteURL,
      apiKey: 'key',
      model,
      messages: [{ role: 'user', content: '#say Hi' }],
    }
    // These are totals: the first question takes two requests, the second adds just one.
    for (const requests of [2, 3]) {
      expect(await page.invoke('chat:complete', question)).toBe('Hi')
      expect(service.requests).toHaveLength(requests)
    }
  },
)

test('services list their models', async () => {
  const { page, service } = await startChat()
  const list = (baseURL: string, apiKey = 'key') => page.invoke('models:list', { baseURL, apiKey })
  // The address of the chat is given here, and the list of models is found all the same.
  expect(await list(`${service.baseURL}/chat/completions`)).toEqual([
    { id: 'practice-large' },
    { id: 'practice-small' },
  ])
  await expect(list(service.baseURL, 'wrong')).rejects.toThrow('API Key 无效或已过期（401）')
  await expect(list('http://127.0.0.1:1/v1')).rejects.toThrow()
  // The service's own explanation has to reach the user, not just a status.
  for (const [place, refusal] of Object.entries({ closed: /403.*No such group/, relay: /Token expired/ })) {
    await expect(list(service.baseURL.replace('/v1', `/${place}/v1`))).rejects.toThrow(refusal)
  }
})

/**
 * Tests further up use this constant too. That works because their bodies run after the whole
 * module has loaded.
 */
const provider = (baseURL: string, more: Partial<ProviderEntry> = {}): ProviderEntry => ({
  id: 'p',
  name: 'P',
  preset: 'custom',
  baseURL,
  apiKey: 'key',
  enabled: true,
  models: [],
  ...more,
})

test('a check finds out what a model can do, step by step, and is booked', async () => {
  const { page, service, program } = await startChat()
  // The order counts: the news of progress is compared with this list as it came in.
  const steps = ['chat', 'stream', 'tools', 'thinking', 'vision', 'cache'].map(key => [key, 'ok'])
  for (const format of ['openai', 'anthropic'] as const) {
    const result = await page.invoke('provider:probe', provider(service.baseURL, { format }), 'claude-opus-4-6', format)
    expect(result).toMatchObject({ ...Object.fromEntries(steps), format, other: 'ok', notes: {} })
    const told = page.heardOn('probe:progress').map(([news]) => news as { token: string; key: string; state: string })
    // The page keeps the news of both rounds, so the token, here the name of the format, tells
    // them apart.
    expect(told.filter(({ token }) => token === format).map(({ key, state }) => [key, state])).toEqual(steps)
  }
  const booked = program.usage.get().recent.map(({ feature, input, output }) => [feature, input, output])
  // Every request of a check is booked, in the order sent and with the counts that the service
  // gave.
  expect(booked).toEqual(service.requests.map(({ used }) => ['other', used.input, used.output]))
})

test('a check waits for a service that takes only so many requests in a time', async () => {
  const { page, service, program } = await startChat()
  const { net } = program.platform
  // Taken out before `net.fetch` is replaced: the replacement passes requests on to it and would
  // otherwise call itself.
  const { fetch } = net
  let asked = 0
  // The second, fourth and each further even request is turned away, so a repeated one gets
  // through. No step may fail for it or leave a note.
  net.fetch = async (...request) => (asked++ % 2 ? new Response('', { status: 429 }) : fetch(...request))
  const result = await page.invoke('provider:probe', provider(service.baseURL), 'practice-large')
  expect(result).toMatchObject({ chat: 'ok', stream: 'ok', tools: 'ok', vision: 'ok', notes: {} })
})

test('a check tells nothing of a model when the money runs out, or a network wants a login', async () => {
  const { page, service, program } = await startChat()
  const { net } = program.platform
  const { fetch } = net
  for (const refusal of [() => new Response('', { status: 402 }), () => new Response('<html>Log in</html>')]) {
    let asked = 0
    // The first two requests get through, enough for the chat and the stream. Everything after
    // them meets the refusal.
    net.fetch = async (...request) => (asked++ < 2 ? fetch(...request) : refusal())
    const result = await page.invoke('provider:probe', provider(service.baseURL), 'practice-large')
    // "unknown" and not "no": neither an empty account nor a login page, which comes with status
    // 200, says what the model can do.
    expect(result).toMatchObject({ chat: 'ok', stream: 'ok', tools: 'unknown', vision: 'unknown' })
  }
})

test('a check leaves out what can’t be found out, and ends when nothing works', async () => {
  const { page, service } = await startChat()
  const plain = await page.invoke('provider:probe', provider(service.baseURL), 'practice-large')
  expect(plain).toMatchObject({ chat: 'ok', other: 'unknown' })
  // A step that doesn't apply is missing from the result, which differs from one that was tried
  // without a clear outcome.
  expect(plain).not.toHaveProperty('thinking')
  const refused = await page.invoke('provider:probe', provider(service.baseURL, { apiKey: 'wrong' }), 'practice-large')
  expect(refused).toMatchObject({ chat: 'no', notes: { chat: 'HTTP 401 · Incorrect API key provided.' } })
  // Once the plain chat is refused, the check stops, and later steps don't appear at all.
  expect(refused).not.toHaveProperty('stream')
})
