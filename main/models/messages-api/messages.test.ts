/*
 * Checks the Messages format in both directions: what is sent for a conversation, and what is made
 * of the answer. Most cases go through ask, which runs streamMessages against a scripted local
 * service and gathers the result, events and error. Where the exact wire data matters, read wraps
 * ask and feeds it a handmade stream instead of the service. Cases about the request alone call
 * the builders directly, and the last one runs a whole chat turn. The service is shared by the
 * tests and keeps its list of requests, so they look at the latest one.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import { effortRequestFields } from '../../../shared/models/effort'
import { effortProfileFor } from '../../../shared/models/effort-profiles'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { type ModelService, startModelService } from '../../../tests/services/model'
import { familyOf, startChat, textIn } from '../../chat/engine.fixture'
import type { ModelCall } from '../model-call'
import { callWith, toolsNamed } from '../model-call.fixture'
import { completeMessages, streamMessages } from './messages'
import { buildMessagesRequest, toAnthropicMessages } from './messages-request'

let service: ModelService
beforeAll(async () => {
  service = await startModelService()
})
afterAll(() => service.stop())

async function ask(script: string, more: Partial<ModelCall> = {}, request: Partial<ChatRequest> = {}) {
  const call = callWith(
    script,
    { baseURL: service.baseURL, ...request },
    { fetch: fetch as ModelCall['fetch'], ...more },
  )
  // A failure is caught and returned as a value, so a test can look at the error and at what had
  // arrived before it.
  const error: unknown = await streamMessages(call).then(
    () => null,
    error => error,
  )
  // sent is the last body that reached the local service. When a test passes its own fetch,
  // nothing new arrives there, and sent does not belong to that call.
  return {
    error,
    result: call.result,
    events: call.events,
    sent: service.requests.at(-1)?.body,
    citations: call.citations,
  }
}

test('an answer is shown, and goes back unchanged with the results of its calls', async () => {
  const tools = toolsNamed('read_file')
  // The part before #then answers the first request. The part behind it answers the request that
  // brings the results.
  const script = '#bytes 1 #think 想 🤔 #say 看看 #call read_file {"path": "甲"} #call other {"a": [1]} #then #say 好'
  const first = await ask(script, { tools })
  expect(first.events.slice(0, 3)).toMatchObject([
    { type: 'reasoning', delta: '想 🤔' },
    { type: 'text', delta: '看看' },
    { type: 'tool_start', name: 'read_file', args: '' },
  ])
  const { result } = first
  expect(result).toMatchObject({ content: '看看', reasoning: '想 🤔', finish: 'tool_calls', usage: { cached: 0 } })
  // Only read_file was offered, so the call of "other" is recorded but not shown. Arguments are
  // the JSON text without the space that the script has after the colon.
  expect(result.toolCalls.map(call => [call.name, call.arguments, call.shown])).toEqual([
    ['read_file', '{"path":"甲"}', true],
    ['other', '{"a":[1]}', false],
  ])

  const results = result.toolCalls.map(({ id }) => ({ role: 'tool' as const, tool_call_id: id, content: '' }))
  // The assistant message has no content, so everything it sends back must come from _blocks. A
  // blank text is put in front of them to show that answerBlocks drops it.
  const second = await ask('', {
    tools,
    messages: [
      { role: 'user', content: script },
      { role: 'assistant', content: null, _blocks: [{ type: 'text', text: '\n\n' }, ...(result.blocks ?? [])] },
      ...results,
      { role: 'user', content: '[Tavrin: go on]' },
    ],
  })
  expect(second.result.content).toBe('好')
  const turns = second.sent?.messages as unknown as { content: { type: string }[] }[]
  // The thinking keeps its signature, without which the service would not take it back, and the
  // blank text is gone.
  expect(turns[1]?.content).toEqual([
    { type: 'thinking', thinking: '想 🤔', signature: 'signed' },
    ...(result.blocks?.slice(1) ?? []),
  ])
  // Two tool messages and a user message were sent as one turn, because neighbours of one role are
  // joined. The results stand before the text, as the format demands.
  expect(turns[2]?.content.map(block => block.type)).toEqual(['tool_result', 'tool_result', 'text'])
})

test('a call whose end is missing keeps what had come, and errors have their status', async () => {
  // Neither stream closes its block. Whole JSON is still read as the input, while JSON cut off in
  // the middle gives an empty object.
  for (const [partial_json, input] of [
    ['{"a":1}', { a: 1 }],
    ['{"a":"cut o', {}],
  ] as const) {
    const { result } = await read([
      { type: 'content_block_start', content_block: { type: 'tool_use', id: 'x', name: 'f', input: {} } },
      { type: 'content_block_delta', delta: { type: 'input_json_delta', partial_json } },
    ])
    // The raw text of the arguments stays as it came, even where it cannot be parsed. Only the
    // input of the block has to be an object.
    expect(result.toolCalls).toMatchObject([{ id: 'x', arguments: partial_json }])
    expect(result.blocks).toMatchObject([{ input }])
  }
  expect((await ask('#say One #error busy')).error).toMatchObject({ status: 529 })
  expect((await ask('#error auth')).error).toMatchObject({ status: 401 })
  // The response itself counts as a success here, so the status 429 can only come from the type of
  // the error inside the stream.
  expect((await read([{ error: { type: 'rate_limit_error' } }])).error).toMatchObject({ status: 429 })
  // A refusal in a relay's own shape, sent with a success status. It must become an error that
  // keeps the whole body, not an empty answer.
  const own = { code: 500, msg: '404 NOT_FOUND', success: false }
  expect((await ask('', { fetch: async () => Response.json(own) })).error).toMatchObject({ body: JSON.stringify(own) })
})

test('pieces that a relay sends empty are nothing, in words as in arguments', async () => {
  // The stream mixes nulls into nearly every place where an object or a string is usual: the
  // message, the text, the citations, a whole delta, the input and the usage. A null must neither
  // throw nor end up as the word "null" in the text.
  const piece = (index: number, delta: object | null) => ({ type: 'content_block_delta', index, delta })
  const { error, result } = await read([
    { type: 'message_start', message: null },
    { type: 'content_block_start', index: 0, content_block: { type: 'text', text: null, citations: null } },
    piece(0, { type: 'text_delta', text: null }),
    piece(0, null),
    piece(0, { type: 'text_delta', text: 'Hi' }),
    piece(0, { type: 'citations_delta', citation: null }),
    { type: 'content_block_stop', index: 0 },
    { type: 'content_block_start', index: 1, content_block: { type: 'tool_use', id: 'x', name: 'f', input: null } },
    piece(1, { type: 'input_json_delta', partial_json: null }),
    piece(1, { type: 'input_json_delta', partial_json: '{"a":1}' }),
    { type: 'message_delta', delta: null, usage: null },
  ])
  // The text is gathered twice, for display and in the block that goes back, and both must agree.
  expect([error, result.content, result.blocks?.[0]?.text]).toEqual([null, 'Hi', 'Hi'])
  expect(result.toolCalls).toMatchObject([{ arguments: '{"a":1}' }])
  // A whole JSON answer without a type. readMessage adds the type "message", and without that the
  // reader could not tell what it has before it.
  const untyped = Response.json({ content: [{ type: 'text', text: 'Hi' }] })
  expect((await ask('', { fetch: async () => untyped })).result.content).toBe('Hi')
})

test('an answer that ends without a word was cut off', async () => {
  const start = { type: 'content_block_start', content_block: { type: 'text', text: 'Half a' } }
  // The same half text is judged by what follows it. With nothing behind it, the connection broke
  // off; a message_stop makes it a finished answer, even without a stop reason.
  expect((await read([start])).result.finish).toMatch(/error/)
  expect((await read([start, { type: 'message_stop' }])).result.finish).toBe('stop')
  // A whole message needs no closing event, as its stop_reason says that it ended. Its content may
  // be null.
  expect((await read([{ type: 'message', content: null, stop_reason: 'end_turn' }])).result.finish).toBe('stop')
})

test('a tool of ours belongs to no tool set, and is forced on the model only when it is asked for', async () => {
  const { result } = await read([
    { type: 'message', content: [{ type: 'tool_use', id: 'x', name: 'f', input: {}, toolset_name: null }] },
  ])
  // A toolset_name of null must leave the property out altogether, not set it to null, since the
  // check is for its presence.
  expect(result.toolCalls[0]).not.toHaveProperty('toolset')
  const request = { model: 'claude-opus-4-8', maxTokens: null, temperature: null }
  // A declaration that is not of type "function" has no function name and is passed on as it is.
  // Offering it alone must not bring a tool_choice.
  const tools: ModelCall['tools'] = [{ type: 'computer_toolset_20260801' }]
  expect(buildMessagesRequest({ request, messages: [], tools })).not.toHaveProperty('tool_choice')
})

test('a call with the id of an earlier one gets its own, for its card, its result and the service', async () => {
  const call = { type: 'tool_use', id: 'f:0', name: 'f', input: {} }
  // The id "f:0" is used by an earlier result, and the answer then brings it twice more. Both new
  // calls need ids of their own, which makes three different ones together with the old.
  const { result, events } = await read([{ type: 'message', content: [call, call] }], {
    messages: [{ role: 'tool', tool_call_id: 'f:0', content: '' }],
    tools: toolsNamed('f'),
  })
  const ids = result.toolCalls.map(({ id }) => id)
  expect(new Set([...ids, 'f:0']).size).toBe(3)
  // The blocks are sent back with the next request and the results refer to them by id, so blocks,
  // calls and cards must carry the same new ids in the same order.
  expect(result.blocks?.map(block => block.id)).toEqual(ids)
  expect(events.flatMap(event => (event.type === 'tool_start' ? event.id : []))).toEqual(ids)
})

test('what the input has cost is known from the start, or from the end', async () => {
  const counts = { input_tokens: 100, output_tokens: 5 }
  // In the first pair the start says 100 in and 1 out, and the end says 0 in and 5 out: the zero
  // must not wipe out the 100, but 5 replaces 1. In the second pair the counts arrive only at the
  // end. Both give 100 and 5.
  for (const [start, end] of [
    [
      { ...counts, output_tokens: 1 },
      { input_tokens: 0, output_tokens: 5 },
    ],
    [{ input_tokens: 0 }, counts],
  ]) {
    const { result } = await read([
      { type: 'message_start', message: { usage: start } },
      { type: 'message_delta', usage: end },
    ])
    expect(result.usage).toMatchObject({ input: 100, output: 5 })
  }
})

/**
 * Plays the given objects as a finished event stream. Each event is named "x", so the reader has
 * to go by the type inside the data. What stands in more is spread last and could replace the
 * fetch.
 */
function read(events: object[], more: Partial<ModelCall> = {}) {
  const body = events.map(event => `event: x\ndata: ${JSON.stringify(event)}\n\n`).join('')
  return ask('', { fetch: async () => new Response(body), ...more })
}

test('what the service searched and read has its cards, and its quotes become numbered links', async () => {
  const page = {
    type: 'web_fetch_result',
    url: 'https://b.test/(x)',
    content: { title: 'B', source: { type: 'text', data: 'text' } },
  }
  // Three uses of tools that the service runs itself: a search, a page that was read and a page
  // that failed. The text then cites the search result twice, the page by its title, and a
  // document that nobody knows.
  const blocks = [
    { type: 'server_tool_use', id: 's', name: 'web_search', input: { query: 'q' } },
    {
      type: 'web_search_tool_result',
      tool_use_id: 's',
      content: [{ type: 'web_search_result', url: 'https://a.test' }],
    },
    { type: 'server_tool_use', id: 'f', name: 'web_fetch', input: { url: 'https://b.test' } },
    { type: 'web_fetch_tool_result', tool_use_id: 'f', content: page },
    { type: 'server_tool_use', id: 'g', name: 'web_fetch', input: { url: 'https://c.test' } },
    { type: 'web_fetch_tool_result', tool_use_id: 'g', content: { type: 'error', error_code: 'url_not_accessible' } },
    {
      type: 'text',
      text: 'So.',
      citations: [
        { type: 'web_search_result_location', url: 'https://a.test', cited_text: 'it  says\n"yes"' },
        { type: 'web_search_result_location', url: 'https://a.test', cited_text: 'again' },
        { type: 'char_location', document_title: 'B' },
        { type: 'char_location', document_title: 'unknown', document_index: 7 },
      ],
    },
  ]
  // The page already has number 1, so the search result, which is new, must get 2.
  const citations = new Map([['https://b.test/(x)', 1]]) // from an earlier step
  const onPage = vi.fn()
  const message = { type: 'message', content: blocks, stop_reason: 'pause_turn' }
  const { result, events } = await read([message], { citations, onPage })
  // Only the page that was read is reported, with its text. The failed one is not.
  expect(onPage.mock.calls).toEqual([[{ url: 'https://b.test/(x)', title: 'B', text: 'text' }]])
  // The second quote of one source adds no second link. In the title of the link, white space is
  // drawn together and double quotes become single ones, and the parentheses in the address are
  // encoded, as either could end the Markdown link early. The document with an unknown title
  // leaves no trace.
  expect(result).toMatchObject({
    content: `So.[2](https://a.test "it says 'yes'")[1](https://b.test/%28x%29)`,
    finish: 'pause',
    serverTools: ['web_search', 'web_fetch', 'web_fetch'],
  })
  // The search result has no title, so its address stands in. The length of 4 is that of the word
  // "text". The failed page takes its address from the input of the call, as its result has none.
  expect(events.filter(event => event.type === 'tool_end')).toMatchObject([
    {
      id: 's',
      ok: true,
      meta: { kind: 'search', query: 'q', results: [{ title: 'https://a.test', url: 'https://a.test' }] },
    },
    { id: 'f', ok: true, meta: { kind: 'fetch', url: 'https://b.test/(x)', title: 'B', chars: 4 } },
    { id: 'g', ok: false, meta: { kind: 'fetch', url: 'https://c.test', error: '打不开这个网页' } },
  ])
})

test('our messages are put into the format', () => {
  const png = 'data:image/png;base64,AA=='
  // Each entry holds an edge case: spaces around the system text, an answer before any question, a
  // blank text part, a picture type that is not on the list, files that can and cannot be sent,
  // arguments that are JSON but no object, and a result with two pictures.
  const messages: ProviderMessage[] = [
    { role: 'system', content: ' Be brief. ' },
    { role: 'assistant', content: 'A start that the format does not know' },
    {
      role: 'user',
      content: [
        { type: 'text', text: '\n' },
        { type: 'image_url', image_url: { url: 'data:image/bmp;base64,AA==' } },
        { type: 'image_url', image_url: { url: 'https://a.test/b.png' } },
        { type: 'file', file: { filename: 'a.pdf', file_data: 'data:application/pdf;base64,AA==' } },
        { type: 'file', file: { filename: 'a.zip', file_data: 'data:application/zip;base64,AA==' } },
        { type: 'video_url', video_url: { url: 'data:' }, _name: 'cat.mp4' },
      ],
    },
    {
      role: 'assistant',
      content: ' ',
      tool_calls: [{ id: 'c', type: 'function', function: { name: 'f', arguments: '[1]' } }],
    },
    {
      role: 'tool',
      tool_call_id: 'c',
      content: 'Seen',
      _images: [png, 'data:image/bmp;base64,AA=='],
      _toolset: 't',
      _error: true,
    },
  ]
  const source = { type: 'base64', media_type: 'image/png', data: 'AA==' }
  // The first answer is gone, since turns start with the user. The bitmap is sent as image/png in
  // the user's message but left out of the tool result, where the picture stands before the text.
  // The arguments "[1]" become an empty object, and the blank text beside the call vanishes.
  expect(toAnthropicMessages(messages)).toEqual({
    system: [{ type: 'text', text: 'Be brief.' }],
    tools: [],
    messages: [
      {
        role: 'user',
        content: [
          { type: 'image', source },
          { type: 'image', source: { type: 'url', url: 'https://a.test/b.png' } },
          { type: 'document', source: { ...source, media_type: 'application/pdf' }, title: 'a.pdf' },
          { type: 'text', text: '[Attached file "a.zip" — this model can\'t read this kind of file directly.]' },
          { type: 'text', text: '[Attached video "cat.mp4" — this model can\'t watch or listen to it directly.]' },
        ],
      },
      { role: 'assistant', content: [{ type: 'tool_use', id: 'c', name: 'f', input: {} }] },
      {
        role: 'user',
        content: [
          {
            type: 'tool_result',
            tool_use_id: 'c',
            toolset_name: 't',
            content: [
              { type: 'image', source },
              { type: 'text', text: 'Seen' },
            ],
            is_error: true,
          },
        ],
      },
    ],
  })
})

test('four marks let the service reuse its work', () => {
  // Even positions belong to the user, so the five turns start and end with one. The last two user
  // turns are at 2 and 4.
  const messages = ['one', 'two', 'three', 'four', 'five'].map((content, i) => ({
    role: i % 2 ? ('assistant' as const) : ('user' as const),
    content,
  }))
  const request = buildMessagesRequest({
    request: { model: 'claude-opus-4-6', maxTokens: null, temperature: 1 },
    messages: [{ role: 'system', content: 'Be brief.' }, ...messages],
    tools: [...toolsNamed('a', 'b'), { type: 'web_search_20250305' }],
    cache: true,
  })
  expect(request.messages.map(turn => turn.content[0]?.cache_control !== undefined)).toEqual([
    false,
    false,
    true,
    false,
    true,
  ])
  // Splitting at four marks leaves five pieces. This counts the marks in the whole request, so a
  // fifth one anywhere would fail.
  expect(JSON.stringify(request).split('cache_control')).toHaveLength(5)
  // The mark is on the second tool, not on the third, which the service runs itself and which has
  // no input_schema.
  expect(request).toMatchObject({
    max_tokens: 32_000,
    temperature: 1,
    tools: [{ name: 'a' }, { cache_control: {} }, {}],
  })
})

// Each row has the model, the effort, the fields that must be there and whether a tool may be
// forced. Limits above the usual one come from the thinking: 20,480 instead of 16,000 in the first
// row, 64,000 instead of 32,000 in the last. In the second row thinking is switched off expressly,
// in the third no thinking field is expected, and both let the tool be forced.
test.each([
  ['claude-sonnet-4-5', 'high', { max_tokens: 20_480, thinking: { type: 'enabled' } }, false],
  [
    'claude-opus-4-6',
    'none',
    { max_tokens: 32_000, thinking: { type: 'disabled' }, tool_choice: { type: 'tool', name: 'a' } },
    true,
  ],
  ['claude-3-7-sonnet', 'none', { max_tokens: 16_000, tool_choice: { type: 'tool', name: 'a' } }, true],
  ['claude-opus-5', 'max', { max_tokens: 64_000, output_config: { effort: 'max' } }, false],
] as const)('%s with the effort "%s" gets a request it can take', (model, effort, expected, canBeForced) => {
  const think = effortRequestFields(effortProfileFor(model, { baseURL: 'https://a.test' }), effort)
  const request = { model, maxTokens: null, temperature: null }
  const body = buildMessagesRequest({ request, messages: [], tools: toolsNamed('a'), think, forcedTool: 'a' })
  expect(body).toMatchObject(expected)
  // reasoning_effort must be missing in all rows, whatever the effort, as this format has no such
  // field.
  expect(['tool_choice' in body, 'reasoning_effort' in body]).toEqual([canBeForced, false])
})

// The name fits none of the patterns in usualLimit, so the limit named by the service decides:
// 8,192 is kept, 128,000 is capped, and without one the general 16,000 applies.
test.each([
  [8192, 8192],
  [128_000, 32_000],
  [undefined, 16_000],
])('an answer of a model with any name may be as long as its service allows (%s)', (answer, limit) => {
  const request = { model: 'deepseek-flash', maxTokens: null, temperature: null }
  expect(buildMessagesRequest({ request, messages: [], facts: { answer } }).max_tokens).toBe(limit)
})

test('one question gets one answer', async () => {
  const request = {
    baseURL: service.baseURL,
    apiKey: 'k',
    model: 'm',
    messages: [{ role: 'user' as const, content: '#think x #say Hi' }],
  }
  // The script also makes the model think, but only text blocks enter the answer, so the text is
  // just "Hi".
  expect(await completeMessages(request, fetch as ModelCall['fetch'], 5000)).toMatchObject({
    text: 'Hi',
    usage: { output: 1 },
  })
})

test('a whole turn with tools runs in the Messages format', async () => {
  const chat = await startChat({
    families: [familyOf({ look: () => ({ ok: true, text: '三只猫', meta: { kind: 'other' } }) })],
  })
  const [provider] = chat.service.settings.providers
  // The settings are replaced before the question is asked, so that the chat picks the Messages
  // format for both of its requests.
  chat.program.settings.replace({
    ...chat.program.settings.current,
    providers: provider ? [{ ...provider, format: 'anthropic' }] : [],
  })
  const events = await chat.ask('#think 看 #call look {} #then #say 三只')
  expect(textIn(events)).toBe('三只')
  expect(chat.service.requests.map(({ path }) => path)).toEqual(['/v1/messages', '/v1/messages'])
  // The second request must hold the signed thinking first, then the result with the tool's own
  // text. If the turn lost its blocks between the steps, the signature would be missing.
  expect(JSON.stringify(chat.service.requests[1]?.body.messages)).toMatch(/"signature":"signed".*"tool_result".*三只猫/)
})
