/*
 * Runs `streamChatCompletion` on answers in many shapes and checks the result, the events, the
 * error and the body that was sent. A script goes to a local model service that starts once before
 * the tests and stops after them, while `read` and some tests put a ready `Response` in place of
 * `fetch`. Both ways go through `ask`, which turns a rejection into a value, so a test can check a
 * failure together with what had arrived before it.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createNet } from '../../../desktop/net/client'
import { Routes, straight } from '../../../desktop/net/routes'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { StepResult } from '../../../shared/tools/tool'
import { floodText } from '../../../tests/services/answer'
import { type ModelService, startModelService } from '../../../tests/services/model'
import { HttpError } from '../errors/http-error'
import type { ModelCall } from '../model-call'
import { callWith, toolsNamed } from '../model-call.fixture'
import { streamChatCompletion } from './chat-completions'

const net = createNet(new Routes(async () => straight))
let service: ModelService
beforeAll(async () => {
  service = await startModelService()
  // The proxy's address is known only once the service has started, so the net gets it here and
  // not where it is created.
  net.setProxy({ mode: 'custom', url: service.proxy.url })
})
afterAll(() => service.stop())

/**
 * `request` changes the chat request and `more` the call around it. Both are spread last, so a
 * test can replace even the address or `fetch`.
 */
async function ask(script: string, more: Partial<ModelCall> = {}, request: Partial<ChatRequest> = {}) {
  const call = callWith(script, { baseURL: service.remoteURL, ...request }, { fetch: net.fetch, ...more })
  const error: unknown = await streamChatCompletion(call).then(
    () => null,
    error => error,
  )
  // The last request that the service has recorded. Where a test brings its own `fetch`, nothing
  // reaches the service, and `sent` then belongs to an earlier ask or is undefined.
  return { error, result: call.result, events: call.events, sent: service.requests.at(-1)?.body }
}

/** An answer of these chunks, read as if a service had sent them. */
function read(chunks: unknown[], more: Partial<ModelCall> = {}, request: Partial<ChatRequest> = {}) {
  // Strings go out as they are, so a test can send `[DONE]` or broken JSON. Other chunks are
  // written as JSON, and the empty line after each closes its event.
  const body = chunks
    .map(chunk => `data: ${typeof chunk === 'string' ? chunk : JSON.stringify(chunk)}\r\n\r\n`)
    .join('')
  // `more` comes after `fetch` and could replace it too.
  return ask('', { fetch: async () => new Response(body), ...more }, request)
}
const delta = (delta: object) => ({ choices: [{ delta }] })

test('an answer arrives whole, however the network packs it', async () => {
  // The second round sends the same answer in the smallest packets, which split characters of
  // several bytes. The events must not differ, since an answer is read by lines and not by
  // packets.
  for (const packets of ['', '#bytes 1 ']) {
    const { result, events } = await ask(`${packets}#think 想一想 🤔 #say 你好，世界 🌏🇨🇳！`)
    expect(result).toMatchObject({ reasoning: '想一想 🤔', content: '你好，世界 🌏🇨🇳！', finish: 'stop' })
    expect(result.usage?.output).toBeGreaterThan(0)
    expect(events).toEqual([
      { type: 'reasoning', delta: '想一想 🤔' },
      { type: 'text', delta: '你好，世界 🌏🇨🇳！' },
    ])
  }
  expect((await ask('#flood 40000')).result.content).toBe(floodText(40_000))
})

test('a character that the service cuts in two is shown whole', async () => {
  // `split('')` cuts by UTF-16 units, so the emoji becomes two halves, each in a chunk of its own.
  // `JSON.stringify` writes a lone half as an escape, which is how it survives the encoding of the
  // body. A half must wait for the other, so one event per field is expected, not two.
  const halves = (field: string) => '😀'.split('').map(half => delta({ [field]: half }))
  const { events } = await read([...halves('reasoning_content'), ...halves('content')])
  expect(events).toEqual([
    { type: 'reasoning', delta: '😀' },
    { type: 'text', delta: '😀' },
  ])
})

test('what had arrived stays when the connection dies, and the failure says so', async () => {
  const { result, error } = await ask('#say Half an #cut')
  expect(result).toMatchObject({ content: 'Half an', emitted: true, toolCalls: [] })
  // Either network error will do: what counts is that the call fails while the text before it
  // stays in the result.
  expect(error).toMatchObject({ message: expect.stringMatching(/ERR_CONNECTION_(CLOSED|RESET)/) })
})

test('an answer that just stops was cut off, unless its service never says that one is over', async () => {
  const words = delta({ content: 'Half a' })
  // No other test uses this model name. What is learnt about how a service ends its answers
  // outlasts a call, so a shared name would make the outcome depend on the order of the tests.
  const finishOf = async (...chunks: unknown[]) => (await read(chunks, {}, { model: 'taciturn' })).result.finish
  // Nothing has shown yet that this service marks its ends, so a missing mark proves nothing and
  // `finish` stays undefined.
  expect([await finishOf(words), await finishOf(words)]).toEqual([undefined, undefined])
  // The order matters: `[DONE]` sets no `finish` itself, but from then on this service is known to
  // mark its ends. The same words without it now count as cut off.
  expect([await finishOf(words, '[DONE]'), await finishOf(words)]).toEqual([undefined, 'connection_error'])
  expect(await finishOf()).toBe('connection_error') // a task would end there as if it were done
})

test('a silent service can be stopped', async () => {
  const stop = new AbortController()
  // `emit` stops the call at its first event, when `One` has arrived and nothing more will come.
  // The abort therefore has to end a read that is still waiting.
  const asked = ask('#say One #hang', { signal: stop.signal, emit: () => stop.abort() })
  expect((await asked).error).toMatchObject({ name: 'AbortError' })
})

// Each row gives the last data, what the service does after it and how many milliseconds the clock
// moves on. After `[DONE]` 5000 must be enough for the call to end by itself, after a mere
// `finish_reason` 20000.
test.each([
  ['[DONE]', 'never hangs up', 5000],
  ['[DONE]', 'breaks off', 0],
  ['{"choices":[{"delta":{},"finish_reason":"stop"}]}', 'never hangs up', 20_000],
])('an answer that is over after %s ends well when its service %s', async (end, how, ms) => {
  // The clock has to be replaced before the call starts, or its timers would run in real time and
  // not follow `advanceTimersByTimeAsync`.
  vi.useFakeTimers()
  const said = `data: ${JSON.stringify(delta({ content: 'All.' }))}\n\ndata: ${end}\n\n`
  const body = new ReadableStream({
    start: stream => stream.enqueue(new TextEncoder().encode(said)),
    // A stream holds one chunk by default, so `pull` first runs when the text has been taken. An
    // error raised in `start` would throw the waiting text away. The promise that never settles
    // stands for a connection that stays open without data.
    pull: stream => (how === 'breaks off' ? stream.error(new Error('ERR_CONNECTION_RESET')) : new Promise(() => {})),
  })
  const asked = ask('', { fetch: async () => new Response(body) })
  await vi.advanceTimersByTimeAsync(ms)
  vi.useRealTimers()
  // Even the reset is no error here, because the answer had already said that it was over.
  expect(await asked).toMatchObject({ error: null, result: { content: 'All.' } })
})

test('refusals keep their status, also in the middle of an answer', async () => {
  expect((await ask('#error quota')).error).toMatchObject({ status: 429, body: expect.stringContaining('quota') })
  const { error, result } = await ask('#say A start. #error busy')
  expect(error).toMatchObject({ status: 503 })
  expect(result.content).toBe('A start.')
  // The code inside the body decides the status: the text `503` becomes 503, while `x1` is no
  // number and falls back to 400. The error keeps the JSON as its body.
  expect((await read([{ error: { message: 'no', code: '503' } }])).error).toMatchObject({ status: 503 })
  expect((await read([{ error: { message: 'no', code: 'x1' } }])).error).toEqual(
    new HttpError(400, '{"error":{"message":"no","code":"x1"}}'),
  )
  // These bodies have no `error` field and come with the status 200 that `new Response` gives by
  // default, so only their shape shows the refusal.
  for (const refusal of [
    { code: 1234, msg: '该模型已下线', success: false },
    { code: 'Arrearage', message: 'Access denied.' },
    { choices: null, base_resp: { status_code: 1008, status_msg: 'insufficient balance' } },
  ]) {
    const bare = JSON.stringify(refusal)
    // A `Response` made from a string is text/plain, so it is read as events at first. Its line is
    // no event data, so it is kept and parsed as one JSON text at the end.
    const answered = await ask('', { fetch: async () => new Response(bare) })
    expect(answered.error).toEqual(new HttpError(400, bare))
  }
})

test('twenty calls are put together from their pieces', async () => {
  const names = Array.from({ length: 20 }, (_, i) => `tool_${i}`)
  // The number in the arguments equals the position in `names`, so a piece that lands in the wrong
  // call shows up below.
  const script = names
    .map((name, i) => `#call ${name} {"text": "${'长'.repeat(200)} {#then}", "number": ${i}}`)
    .join(' ')
  const { result, events } = await ask(`#say First this. ${script}`, { tools: toolsNamed(...names.slice(1)) })
  expect(result.toolCalls.map(call => [call.name, JSON.parse(call.arguments).number, call.shown])).toEqual(
    names.map((name, i) => [name, i, i > 0]), // the first was not offered, so it gets no card yet
  )
  // A card starts as soon as the name is known, so its `args` are still empty. `tool_0` causes no
  // event before it.
  expect(events.slice(0, 2)).toMatchObject([{ type: 'text' }, { type: 'tool_start', name: 'tool_1', args: '' }])
})

// Each row holds the `tool_calls` of each chunk in order, then the expected id, name and
// arguments. An id with `call_` is one of ours, given where the service sent none or one already
// taken. In the second row `y` begins no new call, because the arguments so far are empty and not
// yet whole JSON; the card was shown at the full name, so `x` stays. With all under one index,
// `{"n":1}` is whole when `y` brings a name, so a second call begins. A call that never gets a
// name is left out.
test.each<[string, object[][], [id: unknown, name: string, args: string][]]>([
  [
    'without index and id',
    [[{ function: { name: 'a', arguments: '{' } }], [{ function: { arguments: '}' } }]],
    [[expect.stringMatching(/^call_/), 'a', '{}']],
  ],
  [
    'with names in pieces, then repeated',
    [
      [{ index: 0, id: 'x', function: { name: 'read_' } }],
      [{ index: 0, id: 'x', function: { name: 'file' } }],
      [{ index: 0, id: 'y', function: { name: 'read_file', arguments: { path: '.' } } }],
    ],
    [['x', 'read_file', '{"path":"."}']],
  ],
  [
    'that a whole message repeats',
    [[{ index: 0, id: 'x', function: { name: 'a', arguments: '{"n":1}' } }], []],
    [['x', 'a', '{"n":1}']],
  ],
  [
    'all under one index',
    [
      [{ index: 0, id: 'x', function: { name: 'a', arguments: '{"n":1}' } }],
      [{ index: 0, id: 'y', function: { name: 'a', arguments: '{"n":2}' } }],
    ],
    [
      ['x', 'a', '{"n":1}'],
      ['y', 'a', '{"n":2}'],
    ],
  ],
  [
    'all under one index and without id',
    [
      [{ index: 0, function: { name: 'a', arguments: '{"n":1}' } }],
      [{ index: 0, function: { name: 'read_file', arguments: '{"n":2}' } }],
    ],
    [
      [expect.any(String), 'a', '{"n":1}'],
      [expect.any(String), 'read_file', '{"n":2}'],
    ],
  ],
  [
    'all under one index, the first without arguments',
    [
      [{ index: 0, id: 'x', function: { name: 'a', arguments: '' } }],
      [{ index: 0, id: 'y', function: { name: 'read_file', arguments: '{"n":2}' } }],
    ],
    [
      ['x', 'a', ''],
      ['y', 'read_file', '{"n":2}'],
    ],
  ],
  [
    'all under one id, with an index that is a text',
    [
      [{ index: '0', id: 'x', function: { name: 'a', arguments: '' } }],
      [{ index: '0', function: { arguments: '{"n":1}' } }],
      [{ index: '1', id: 'x', function: { name: 'a', arguments: '' } }],
      [{ index: '1', function: { arguments: '{"n":2}' } }],
    ],
    [
      ['x', 'a', '{"n":1}'],
      [expect.stringMatching(/^call_/), 'a', '{"n":2}'],
    ],
  ],
  [
    'all under one id',
    [
      [
        { index: 0, id: 'x', function: { name: 'a', arguments: '{}' } },
        { index: 1, id: 'x', function: { name: 'a', arguments: '{}' } },
        { index: 2, id: 'x', function: { arguments: '{}' } },
      ],
    ],
    [
      ['x', 'a', '{}'],
      [expect.stringMatching(/^call_/), 'a', '{}'],
    ],
  ],
  [
    'with the id of an earlier answer’s call',
    [
      [{ index: 0, id: 'earlier', function: { name: 'a', arguments: '{}' } }],
      [{ index: 0, id: 'earlier', function: { name: 'a', arguments: '' } }],
    ],
    [[expect.stringMatching(/^call_/), 'a', '{}']],
  ],
])('calls %s are told apart', async (_, chunks, calls) => {
  // Both tools are offered in each row, so a call gets its card once its name is complete. The
  // tool message makes `earlier` a taken id, which the last row depends on.
  const { result, events } = await read(
    chunks.map(tool_calls => delta({ tool_calls })),
    {
      tools: toolsNamed('a', 'read_file'),
      messages: [{ role: 'tool', tool_call_id: 'earlier', content: '' }],
    },
  )
  expect(result.toolCalls.map(call => [call.id, call.name, call.arguments])).toEqual(calls)
  const cards = events.filter(event => event.type === 'tool_start')
  // An id must be final when the card starts, since the card and the finished call are matched by
  // it. The check also demands exactly one card for each call.
  expect(cards.map(card => card.id)).toEqual(result.toolCalls.map(call => call.id))
})

/**
 * 333 characters long: 33 at the start and 300 times `A`.
 */
const picture = `data:image/png;base64,iVBORw0KGgo${'A'.repeat(300)}`
/**
 * The rows below cut this text between JSON tokens: `slice(-14)` begins at the colon before `"one
 * two"`, and `slice(0, 12)` ends after `{"choices":[`. A line break there is mere white space to
 * JSON, so the joined lines parse.
 */
const long = JSON.stringify(delta({ content: 'one two' }))
// Each row gives the chunks and the fields of the result they must lead to. The broken line makes
// the finish `damaged` although `[DONE]` follows, because `readEvents` sets that last. The picture
// inside the text is cut after 60 of its 333 characters, so `333` in the expected link shows that
// both pieces were joined first.
test.each<[string, unknown[], Partial<StepResult>]>([
  ['more after "[DONE]"', [delta({ content: 'a' }), '[DONE]', delta({ content: 'b' })], { content: 'ab' }],
  ['a line in two', [`${long.slice(0, -14)}\r\n${long.slice(-14)}`], { content: 'one two' }],
  ['an event of two lines', [`${long.slice(0, 12)}\ndata: ${long.slice(12)}`], { content: 'one two' }],
  ['a broken line', [delta({ content: 'a' }), '{"tool_calls":[],"con', '[DONE]'], { content: 'a', finish: 'damaged' }],
  ['thinking and text in one piece', [delta({ reasoning: 'why', content: 'so' })], { reasoning: 'why', content: 'so' }],
  ['a whole message', [{ choices: [{ message: { content: [{ type: 'text', text: 'hi' }] } }] }], { content: 'hi' }],
  ['another style', [{ type: 'response.output_text.delta', delta: 'hi' }], { content: 'hi' }],
  [
    'a third style',
    [{ candidates: [{ content: { parts: [{ text: 'hm', thought: true }, { text: 'hi' }] } }] }],
    { content: 'hi' },
  ],
  [
    'a picture',
    [delta({ content: 'See:' }), delta({ images: [{ image_url: { url: picture } }] })],
    { content: `See:![](${picture.slice(0, 30)})` },
  ],
  [
    'a picture inside the text',
    [`See ${picture.slice(0, 60)}`, `${picture.slice(60)}\n\nNice?`].map(content => delta({ content })),
    { content: `See \n\n![图片](zivel-file://att/${picture.length}.png)\n\n\n\nNice?` },
  ],
])('%s: understood', async (_, chunks, answer) => {
  expect((await read(chunks)).result).toMatchObject(answer)
})

test('an answer in one piece is read under any name, and a web page is not', async () => {
  // The indentation spreads the JSON over many lines, none of which can be parsed alone. Under
  // `text/plain` they are collected and joined before they are read.
  const whole = JSON.stringify({ choices: [{ message: { content: 'hi' } }] }, null, 2)
  const page = '<html>Please log in</html>'
  const as = async (type: string, body: string) => {
    const response = new Response(body, { headers: { 'Content-Type': type } })
    const { result, error } = await ask('', { fetch: async () => response })
    return error ?? result.content
  }
  expect(await as('application/json', whole)).toBe('hi')
  expect(await as('text/plain', whole)).toBe('hi')
  // The request itself succeeded, so the error carries the status 200, with the page as its body.
  for (const type of ['application/json', 'text/html']) expect(await as(type, page)).toEqual(new HttpError(200, page))
})

// Each row gives the texts in order and the events they must cause. `<th` has to wait for what
// follows, while the `<` in `so < that` is plain text. A closing tag without an opening one makes
// earlier text into thinking afterwards: `retro_reasoning` has length 7, for `First I`. A second
// closing tag stays text, and so do tags that are only quoted or part of code.
test.each<[string, string[], TurnEvent[]]>([
  [
    'a tag in pieces',
    ['<th', 'ink>why</thi', 'nk>so < that'],
    [
      { type: 'reasoning', delta: 'why' },
      { type: 'text', delta: 'so < that' },
    ],
  ],
  [
    'no opening tag',
    ['First I', ' think</think>So. </think>'],
    [
      { type: 'text', delta: 'First I' },
      { type: 'retro_reasoning', length: 7 },
      { type: 'reasoning', delta: ' think' },
      { type: 'text', delta: 'So. </think>' },
    ],
  ],
  ...[
    "Use `re.sub(r'<think>.*?</think>', '', text)`.",
    'Like this:\n```\n<think>\nwhy\n</think>\nso\n```',
    'Split at `</think>` or "</think>".',
  ].map((text): [string, string[], TurnEvent[]] => [
    `words about it: ${text}`,
    [text],
    [{ type: 'text', delta: text }],
  ]),
])('thinking inside the text, with %s, is told apart', async (_, texts, events) => {
  expect((await read(texts.map(content => delta({ content })))).events).toEqual(events)
})

test('notes to ourselves stay here, and a service gets what it can take', async () => {
  // `_tavrin` stands both on a message and on a part inside it, so the fields have to be removed
  // at each depth.
  const messages: ModelCall['messages'] = [
    { role: 'system', content: 'Be brief.' },
    { role: 'user', content: [{ type: 'text', text: 'Hi', _tavrin: true }], _tavrin: true },
  ]
  // This underscore is in a value and not in the name of a field, so it has to go out unchanged.
  const tools = toolsNamed('_tool')
  const think = {
    effort: 'high',
    body: { reasoning_effort: 'high' },
    minMaxTokens: 20_480,
    dropTemperature: true,
  } as const
  const request = { temperature: 0.5, maxTokens: 100 }
  const plain = await ask('', { messages, tools, forcedTool: '_tool' }, request)
  expect(plain.sent).toEqual({
    model: 'practice-large',
    messages: [
      { role: 'system', content: 'Be brief.' },
      { role: 'user', content: [{ type: 'text', text: 'Hi' }] },
    ],
    stream: true,
    stream_options: { include_usage: true },
    tools,
    tool_choice: { type: 'function', function: { name: '_tool' } },
    temperature: 0.5,
    max_tokens: 100,
  })
  // Thinking raises `max_tokens` from 100 to the 20480 it needs at least, and neither the
  // temperature nor the forced tool is sent. `Be brief.` turns from a text into a list of parts,
  // because `cache_control` needs a part to stand on.
  const claude = await ask('', { messages, tools, think, forcedTool: '_tool' }, { ...request, model: 'claude-opus-5' })
  const cache_control = { type: 'ephemeral' }
  expect(claude.sent).toEqual({
    model: 'claude-opus-5',
    messages: [
      { role: 'system', content: [{ type: 'text', text: 'Be brief.', cache_control }] },
      { role: 'user', content: [{ type: 'text', text: 'Hi', cache_control }] },
    ],
    stream: true,
    stream_options: { include_usage: true },
    tools,
    max_tokens: 20_480,
    reasoning_effort: 'high',
  })
  // The test sets no limit here and asks at `baseURL` instead of `remoteURL`, yet a limit is sent.
  expect((await ask('', {}, { baseURL: service.baseURL })).sent?.max_tokens).toBe(8192)
})

const beside = (delta: object, content: string) => ({ choices: [{ delta, message: { content } }] })
const detail = (text: string, more = {}) => ({ reasoning_details: [{ type: 'reasoning.text', text }], ...more })

// The last two texts of a row are the expected content and reasoning. Where a message repeats what
// is known, only the rest may be added: `Hel` and then `Hello` gives `Hello`, not `HelHello`.
test.each<[string, unknown[], string, string]>([
  ['a refusal', [delta({ content: null, refusal: 'I can' }), delta({ refusal: 'not.' })], 'I cannot.', ''],
  ['a message beside empty deltas', [beside({}, 'Hel'), beside({ content: '' }, 'Hello')], 'Hello', ''],
  ['a message that repeats the deltas', [beside({}, 'H'), beside({ content: 'Hi' }, 'Hi'), beside({}, 'Hi')], 'Hi', ''],
  [
    'a whole message after its pieces',
    [
      delta({ reasoning: 'Hm' }),
      delta({ content: 'Hi' }),
      { choices: [{ message: { reasoning: 'Hm', content: 'Hi' } }] },
    ],
    'Hi',
    'Hm',
  ],
  [
    'thinking among the parts',
    [
      delta({ content: [{ type: 'thinking', thinking: [{ type: 'text', text: 'Hm' }] }] }),
      delta({
        content: [
          { type: 'thinking', thinking: 'm.' },
          { type: 'text', text: 'Yes' },
        ],
      }),
    ],
    'Yes',
    'Hmm.',
  ],
  ['thinking only in the details', [delta(detail('Hm')), delta(detail('m.', { content: 'Yes' }))], 'Yes', 'Hmm.'],
  ['thinking in a field and in the details', [delta(detail('Hmm.', { reasoning: 'Hmm.' }))], '', 'Hmm.'],
])('%s is read, and only once', async (_, chunks, content, reasoning) => {
  expect((await read(chunks)).result).toMatchObject({ content, reasoning })
})

test('signed thinking is put together, and goes back to its model alone', async () => {
  const text = { type: 'reasoning.text', index: 0 }
  const sealed = (data: string) => ({ type: 'reasoning.encrypted', index: 0, data })
  const summary = (summary: string) => ({ type: 'reasoning.summary', index: 0, summary })
  const extra_content = { google: { thought_signature: 'abc' } }
  // Pieces with the same index and type grow into one entry, so `One ` and `two` become `One two`.
  // An empty or null field changes nothing, which keeps `signed` and `v1` in place. Sealed pieces
  // are never joined: `A` and `B` share index 0 and stay two entries.
  const { result } = await read([
    delta({ reasoning_details: [{ ...text, text: 'One ', signature: '', format: 'v1' }, summary('In ')] }),
    delta({ reasoning_details: [{ ...text, text: 'two', signature: 'signed' }, summary('short'), sealed('A')] }),
    delta({
      reasoning_details: [{ ...text, signature: null, format: '' }, { ...text, index: 1, text: '3' }, sealed('B')],
    }),
    delta({ tool_calls: [{ function: { name: 'look' }, extra_content }, { function: { name: 'look' } }] }),
  ])
  // The ids have to be those of the result, because `signed` refers to its calls by id.
  const calls = result.toolCalls.map(({ id, name }) => ({
    id,
    type: 'function' as const,
    function: { name, arguments: '{}' },
  }))
  const messages = [{ role: 'assistant' as const, content: null, tool_calls: calls, _signed: result.signed }]
  const plain = { role: 'assistant', content: null, tool_calls: calls }
  // The extra content returns to the first call alone, and the entries keep the order in which
  // they first appeared. `_signed` itself is not sent.
  expect((await ask('', { messages })).sent?.messages).toEqual([
    {
      ...plain,
      tool_calls: [{ ...calls[0], extra_content }, calls[1]],
      reasoning_details: [
        { ...text, text: 'One two', signature: 'signed', format: 'v1' },
        summary('In short'),
        sealed('A'),
        { ...text, index: 1, text: '3' },
        sealed('B'),
      ],
    },
  ])
})
