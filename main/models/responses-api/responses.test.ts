/*
 * Tests the Responses interface from the request to the result, in two ways. Most tests talk to a
 * practice service over the program's own network client, where words like #say and #call in the
 * question script the answer, and then look at the requests that arrived. Others feed hand-written
 * events to the reader to fix their exact order. The service is shared by the tests that use
 * ask(), and what was learned from a refusal lasts from one call to the next, which several tests
 * rely on.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createNet } from '../../../desktop/net/client'
import { Routes, straight } from '../../../desktop/net/routes'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ProviderEntry } from '../../../shared/models/providers'
import { type ModelService, startModelService } from '../../../tests/services/model'
import { familyOf, startChat, textIn } from '../../chat/engine.fixture'
import type { HttpError } from '../errors/http-error'
import type { ModelCall } from '../model-call'
import { callWith, toolsNamed } from '../model-call.fixture'
import { streamOpenAi } from '../openai-interfaces'
import { probeProvider } from '../probe/model-probe'

const openAi = { address: 'http://api.openai.com/v1' }
/**
 * The depth is given twice because the request reads both: the one in the body is sent, the other
 * decides whether a temperature may go along.
 */
const effort = (value: 'none' | 'high') => ({ think: { effort: value, body: { reasoning_effort: value } } })
const relay = 'http://relay.test/v1'
const png = 'data:image/png;base64,iVBORw0KGgo='

const net = createNet(new Routes(async () => straight))
let service: ModelService
beforeAll(async () => {
  service = await startModelService(openAi)
  // A second host that leads to the same service. It lets a test see what changes with the address
  // alone, such as the interface that is tried first.
  service.proxy.routes['relay.test'] = service.proxy.routes['api.openai.com'] ?? 0
  // Has to wait for the service, whose proxy has no address before it runs.
  net.setProxy({ mode: 'custom', url: service.proxy.url })
})
afterAll(() => service.stop())

async function ask(script: string, request: Partial<ChatRequest> = {}, more: Partial<ModelCall> = {}) {
  // The service collects the requests of all tests, so only those from here on belong to this
  // call. Their number shows whether something was sent again.
  const from = service.requests.length
  const call = callWith(
    script,
    { baseURL: service.remoteURL, model: 'gpt-6.2-sol', ...request },
    { fetch: net.fetch, ...more },
  )
  // A failure becomes a value, so that a test can look at its status and still see what had been
  // read before it.
  const error: HttpError | null = await streamOpenAi(call).then(
    () => null,
    error => error,
  )
  return { error, result: call.result, events: call.events, requests: service.requests.slice(from) }
}

/** An answer of these events, read as if a service had sent them. */
function read(events: object[], more: Partial<ModelCall> = {}) {
  // Each event becomes one data line with an empty line after it, the form of a server-sent event.
  // There is no closing mark, so the answer ends where the events do.
  const body = events.map(event => `data: ${JSON.stringify(event)}\n\n`).join('')
  return ask('', {}, { fetch: async () => new Response(body), ...more })
}

test('a task goes on with all that the model thought, and the next question with its words', async () => {
  const picture = { type: 'image_url' as const, image_url: { url: png } }
  const look = () => ({ ok: true, text: 'Seen', meta: { kind: 'other' }, look: [picture] })
  const chat = await startChat({ ...openAi, families: [familyOf({ look, list: null })] })
  const think = { effort: 'medium' as const, body: { reasoning_effort: 'medium' } }
  const request = { baseURL: chat.service.remoteURL, model: 'gpt-6.2-sol', temperature: 0.5, think }
  // The part before #then is the answer to the first request, the part after it the answer to the
  // one that brings the results of the tools.
  const script = '#think Two things. #say I look. #call look {"a": 1} #call list {} #then #think Well. #say Done.'
  const system = { role: 'system' as const, content: 'Be kind.' }
  const asked = { role: 'user' as const, content: [{ type: 'text' as const, text: script }, picture] }

  const events = await chat.ask('', { ...request, messages: [system, asked] })
  expect(textIn(events)).toBe('I look.Done.')
  const answer = { role: 'assistant' as const, content: 'Done.' }
  await chat.ask('', { ...request, messages: [system, asked, answer, { role: 'user', content: 'And now?' }] })
  // Three requests for two questions: the first takes two because of its calls. None was refused.
  expect(chat.service.requests.map(({ path, refused }) => [path, refused])).toEqual(
    Array(3).fill(['/v1/responses', undefined]),
  )

  const [, second, third] = chat.service.requests.map(({ body }) => body.input as { type?: string; role?: string }[])
  // Items with a role are listed by it, the others by their type. The thinking must stand before
  // the words and calls that followed it, and both calls before their results.
  expect(second?.map(({ type, role }) => role ?? type)).toEqual([
    ...['developer', 'user', 'reasoning', 'assistant', 'function_call', 'function_call'],
    ...['function_call_output', 'function_call_output', 'user'],
  ])
  // The picture goes out once with the question and once as what the tool looked at.
  expect(second?.filter(item => JSON.stringify(item).includes(png))).toHaveLength(2)
  // The old answer comes back as a plain message. It has no kept items, so its request is built
  // from its words, without the thinking or the calls.
  expect(third?.slice(2)).toEqual([answer, { role: 'user', content: 'And now?' }])
})

test('without thinking, too, what the model says between its calls goes back as a remark', async () => {
  const chat = await startChat({ ...openAi, families: [familyOf({ list: null })] })
  const request = { baseURL: chat.service.remoteURL, model: 'gpt-6-luna', ...effort('none') }
  expect(textIn(await chat.ask('#say I look. #call list {} #then #say Done.', request))).toBe('I look.Done.')
  const input = chat.service.requests.at(-1)?.body.input
  // The phase marks these words as a remark between calls. It would be lost if the message were
  // rebuilt from its text.
  const remark = { type: 'message', role: 'assistant', phase: 'commentary', content: [{ text: 'I look.' }] }
  expect(input).toMatchObject([{ role: 'user' }, remark, { type: 'function_call' }, { type: 'function_call_output' }])
  // The quotes matter: call_id may and must be there, but an id of the item itself may not, since
  // the service stores nothing that it could point to.
  expect(JSON.stringify(input)).not.toContain('"id"')
})

test('a task goes on where its service no longer takes what the model thought', async () => {
  const chat = await startChat({ ...openAi, families: [familyOf({ list: null })] })
  const { net } = chat.program.platform
  const { fetch } = net
  // Spoils the sealed thinking in each request on its way out, so the service meets a seal that it
  // can't accept.
  net.fetch = (url, options) =>
    fetch(url, { ...options, body: String(options?.body).replaceAll('"sealed reasoning', '"spoilt reasoning') })
  const request = { baseURL: chat.service.remoteURL, model: 'gpt-6.2-sol', ...effort('high') }
  const events = await chat.ask('#say One. #call list {} #then #say Two. #call list {"a":1} #then #say Done.', request)
  expect(textIn(events)).toBe('One.Two.Done.')
  // The repair stays out of sight: the user gets neither a notice nor a word about the depth of
  // thinking.
  expect(events.filter(({ type }) => type === 'notice' || type === 'effort_rejected')).toEqual([])
  // The first request has no thoughts yet. The second carries those of the first answer, is
  // refused and goes out again without them. The next answer brings new thoughts, so the same
  // happens once more: five requests for three answers.
  expect(chat.service.requests.map(({ refused }) => /invalid_encrypted_content/.test(refused ?? ''))).toEqual([
    ...[false, true, false],
    ...[true, false],
  ])
})

const item = (output_index: number, item: object) => ({ type: 'response.output_item.done', output_index, item })
const added = (output_index: number, item: object) => ({ type: 'response.output_item.added', output_index, item })
/**
 * The given fields come last and can replace the status.
 */
const ended = (response: object) => ({ type: 'response.completed', response: { status: 'completed', ...response } })

// The same words come up to three times: in pieces, in the finished item and in the output at the
// end. They may be shown once.
test('what several items say is told in paragraphs, and no word twice', async () => {
  const summary = (summary_index: number, delta: string) => ({
    type: 'response.reasoning_summary_text.delta',
    output_index: 0,
    summary_index,
    delta,
  })
  const said = (text: string) => ({ type: 'message', content: [{ type: 'output_text', text }] })
  // Two pieces of summary 0 join to one word, and summary 1 begins a paragraph. Item 0 then
  // repeats both and is passed over, as is item 1. Item 2 had no pieces, so its text is taken from
  // the item. The output at the end adds nothing, since places 0 to 2 are filled.
  const { result, events } = await read([
    summary(0, '**Ad'),
    summary(0, 'ding**'),
    summary(1, 'More'),
    item(0, { type: 'reasoning', summary: [{ text: '**Adding**' }, { text: 'More' }], encrypted_content: 'x' }),
    { type: 'response.output_text.delta', output_index: 1, delta: 'First.' },
    item(1, said('First.')),
    item(2, said('Then.')), // no pieces came before
    ended({ output: [{}, said('First.'), said('Then.')], usage: { input_tokens: 90, output_tokens: 40 } }),
  ])
  expect(events).toEqual([
    { type: 'reasoning', delta: '**Adding**\n\nMore' },
    { type: 'text', delta: 'First.\n\nThen.' },
  ])
  expect(result).toMatchObject({ finish: 'stop', usage: { input: 90, output: 40 } })
})

test('calls are put together by their places, and get ids of their own', async () => {
  // Both calls use this one id, as a service might send it. Left alone, their results couldn't be
  // told apart.
  const call = { type: 'function_call', call_id: 'call_1', name: 'add', arguments: '' }
  const args = (output_index: number, delta: string) => ({
    type: 'response.function_call_arguments.delta',
    output_index,
    delta,
  })
  // The pieces are interleaved: place 1 begins, place 0 comes whole, then place 1 ends. Joined by
  // arrival instead of by place, neither would be valid JSON.
  const events = [added(0, call), added(1, call), args(1, '{"b"'), args(0, '{"a":1}'), args(1, ':2}')]
  // The finished items repeat the arguments. Added to the pieces they would give {"a":1}{"a":1},
  // so they have to replace them.
  const whole = [item(0, { ...call, arguments: '{"a":1}' }), item(1, { ...call, arguments: '{"b":2}' }), ended({})]
  const { result } = await read([...events, ...whole], { tools: toolsNamed('add') })
  const ids = result.toolCalls.map(({ id }) => id)
  expect(result.toolCalls.map(one => one.arguments)).toEqual(['{"a":1}', '{"b":2}'])
  expect([new Set(ids).size, result.finish]).toEqual([2, 'tool_calls'])
  // The items that go back must name the new ids, or they would no longer fit the calls and their
  // results.
  expect(result.blocks?.map(block => block.call_id)).toEqual(ids)
  // Of an answer that was cut off, the calls still count, but no thought can go back.
  const cut = await read(events, { tools: toolsNamed('add') })
  // Without the closing event the finish is neither stop nor tool_calls, so end() leaves before it
  // sets the blocks. The empty objects check just the number of calls.
  expect(cut.result).toMatchObject({ finish: 'connection_error', toolCalls: [{}, {}] })
  expect(cut.result.blocks).toBeUndefined()
})

// The rows cover an error inside its event, one spread over the event itself, a code that isn't in
// the table and so counts as 400, and a failure that gives no error at all and so counts as 500.
test.each([
  [{ type: 'error', error: { type: 'insufficient_quota', code: 'insufficient_quota', message: 'No quota' } }, 429],
  [{ type: 'error', code: 'server_error', message: 'Sorry', param: null }, 500],
  [{ type: 'response.failed', response: { error: { code: 'invalid_prompt', message: 'No' } } }, 400],
  [{ type: 'response.failed', response: { error: null } }, 500],
])('%j fails like status %i', async (event, status) => {
  // The event before it has no step of its own and must be passed over without harm.
  expect((await read([{ type: 'response.created', response: {} }, event])).error?.status).toBe(status)
})

// Each row has a model, its request, its wish for thinking and what the last body must hold. Where
// none is refused, the nearest known depth is low. A limit of 1 is raised to 16, the shortest that
// is sent, and a temperature of 0 goes along because 0 isn't null and the model doesn't think.
test.each<[string, Partial<ChatRequest>, Partial<ModelCall>, object]>([
  ['gpt-6.2-sol', {}, effort('none'), { reasoning: { effort: 'low' } }],
  ['glm-5.3', { baseURL: relay }, effort('none'), { reasoning_effort: 'low' }],
  ['gpt-6-unverified', {}, effort('high'), { reasoning: { effort: 'high' } }],
  ['gpt-4.1', {}, effort('high'), {}],
  ['gpt-6.3-astra', { maxTokens: 200_000 }, effort('high'), { max_output_tokens: 128_000 }],
  ['gpt-5.6-sol', { maxTokens: 1, temperature: 0 }, effort('none'), { max_output_tokens: 16, temperature: 0 }],
])('what %s refuses isn’t sent a second time', async (model, request, more, sent) => {
  // The first call may need several requests to learn what is refused. The second must get its
  // answer with a single one, which shows that the lesson was kept.
  const first = await ask('#say Yes', { model, ...request }, more)
  const { requests, result } = await ask('#say Yes', { model, ...request }, more)
  expect([first.result.content, result.content, requests.length]).toEqual(['Yes', 'Yes', 1])
  // Looks only for the listed fields. The empty object for gpt-4.1 therefore asks nothing of the
  // body; there the single request is the proof.
  expect(requests[0]?.body).toMatchObject(sent)
})

test('depths that a refusal names are told, to be kept with the model', async () => {
  const chat = await startChat(openAi)
  const request = { baseURL: chat.service.remoteURL, model: 'gpt-6-astra', ...effort('none') }
  // The wish was none, which is missing here, so the refusal can teach the depths that the model
  // does have.
  const levels = ['low', 'medium', 'high', 'xhigh', 'max']
  expect(await chat.ask('Hi', request)).toContainEqual(expect.objectContaining({ type: 'efforts_learned', levels }))
})

test('a check of a model finds out all that it can do, without a refusal', async () => {
  const chat = await startChat(openAi)
  const provider = { ...chat.service.settings.providers[0], baseURL: chat.service.remoteURL } as ProviderEntry
  const { notes, ...found } = await probeProvider(provider, 'gpt-6-luna', chat.program)
  expect([notes, found]).toMatchObject([{}, { chat: 'ok', stream: 'ok', tools: 'ok', thinking: 'ok', vision: 'ok' }])
  // Five requests for five findings, all to the same interface. A sixth would mean that a check
  // had to be repeated.
  expect(chat.service.requests.map(({ path, refused }) => [path, refused])).toEqual(
    Array(5).fill(['/v1/responses', undefined]),
  )
})

test('a refusal that names the other interface is obeyed, and remembered for that model', async () => {
  // Gives the interfaces in the order in which they were asked, so that one string shows both the
  // detour and its absence the next time.
  const paths = async (request: Partial<ChatRequest>, more: Partial<ModelCall> = {}) => {
    const asking = await ask('#say Yes', request, { tools: toolsNamed('add'), ...more })
    expect(asking.result.content).toBe('Yes')
    return asking.requests.map(({ path }) => path.slice('/v1/'.length)).join(' ')
  }
  expect(await paths({ baseURL: relay, model: 'practice-responder' })).toBe('chat/completions responses')
  expect(await paths({ baseURL: relay, model: 'practice-responder' })).toBe('responses')
  // Same host, other model: the lesson from the model before must not reach this one.
  expect(await paths({ baseURL: relay, model: 'practice-large' })).toBe('chat/completions')
  // The other way round: at this address the Responses interface is tried first, and the refusal
  // leads to chat completions.
  expect(await paths({ model: 'practice-chatter' })).toBe('responses chat/completions')
  expect(await paths({ model: 'practice-chatter' })).toBe('chat/completions')

  // This one has no such interface: the model has to do without thinking, but not without tools.
  const fetch: ModelCall['fetch'] = async (url, options) =>
    url.endsWith('/responses') ? new Response('Not found', { status: 404 }) : net.fetch(url, options)
  const model = { baseURL: relay, model: 'gpt-5.6-sol' }
  // The 404 is made up before the network, so requests to the missing interface never reach the
  // service and don't show in the path. The three that do are all to chat completions, and the
  // next call needs just one.
  expect(await paths(model, { fetch, ...effort('high') })).toBe('chat/completions chat/completions chat/completions')
  expect(await paths(model, { fetch, ...effort('high') })).toBe('chat/completions')
})
