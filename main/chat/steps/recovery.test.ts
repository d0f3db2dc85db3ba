/*
 * Sends chat turns through the engine to a scripted model service and checks how they survive
 * refusals, failures, cut answers and silence. Trouble comes from `#error` and similar words in
 * the question, from an `answer` function that looks at the request, or from a replaced
 * `platform.net.fetch`. Most tests then compare two things: the events the user's page receives,
 * and the requests that reached the service, whose number shows whether something was tried again.
 * What a service has refused is remembered beyond a single chat, so that memory is emptied before
 * each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import { attachmentUrl } from '../../../shared/chat/conversation'
import type { ChatEvent } from '../../../shared/chat/turn-events'
import { textBlock } from '../../../shared/model-texts/text-block'
import { type ContentPart, type ProviderMessage, textPart } from '../../../shared/models/provider-messages'
import type { ChatBody } from '../../../tests/services/model'
import { setup as setupLocal } from '../../local'
import { refused } from '../../models'
import { familyOf, startChat, textIn } from '../engine.fixture'
import type { ToolFamily } from '../tool-family'

// Hoisted above the imports, so the variable is already set if a module reads it while loading.
// Three short waits go with the three retries that the tests below count on.
vi.hoisted(() => {
  process.env.TAVRIN_RETRY_WAITS = '5,10,15'
})

// These sets live in a module and outlast `startChat`. Left filled, a refusal learnt in one test
// would spare the next one a request and upset its counts.
beforeEach(() => {
  for (const { known } of Object.values(refused)) known.clear()
})

const noticesIn = (events: ChatEvent[]) => events.flatMap(event => (event.type === 'notice' ? event.message : []))
/**
 * Two separate fields ask for thinking here, so a test can watch one of them go before the other.
 */
const think: ChatRequest['think'] = {
  effort: 'high',
  body: { reasoning_effort: 'high', thinking: { type: 'enabled', budget_tokens: 12_288 } },
}

// Each row pairs a failure of the service with the kind of error shown. None of them is worth
// another try, hence the single event and the single request.
test.each([
  ['auth', 'auth'],
  ['forbidden', 'auth'],
  ['balance', 'balance'],
  ['quota', 'balance'],
  ['model', 'model'],
  ['notOpen', 'closed'],
  ['filter', 'filter'],
  ['vision', 'vision'],
  ['variant', 'vision'],
  ['modelId', 'model'],
  ['request', 'other'],
  ['server', 'server'],
])('a service that says "%s" ends the turn with the reason', async (failure, kind) => {
  const chat = await startChat()
  const events = await chat.ask(`#error ${failure}`)
  expect(events).toMatchObject([{ type: 'error', kind }])
  expect(chat.service.requests).toHaveLength(1)
})

// Status and header are the same in both rows, so the body alone decides: a page of HTML points to
// the proxy's login, a JSON error to the service's key.
test.each([
  ['<html>401 Authorization Required</html>', 'config', /用户名:密码@/],
  ['{"error": {"message": "no such key"}}', 'auth', /API Key/],
])('a proxy that wants a login is told from a service that wants another key: %s', async (body, kind, message) => {
  const chat = await startChat()
  const headers = { 'WWW-Authenticate': 'Basic realm="firm"' }
  chat.program.platform.net.fetch = async () => new Response(body, { status: 401, headers })
  expect((await chat.ask('Hello')).at(-1)).toMatchObject({ kind, message: expect.stringMatching(message) })
})

test('a key that the user has renewed since the question is used in place of the refused one', async () => {
  const chat = await startChat()
  const { settings } = chat.program
  // The settings now hold the service's own provider, while the question below still carries the
  // key `wrong`. The turn can succeed only with the key from the settings.
  settings.replace({ ...settings.current, providers: chat.service.settings.providers })
  expect(textIn(await chat.ask('#say Here.', { apiKey: 'wrong' }))).toBe('Here.')
})

test('a request with pictures that is refused for no known reason can be sent without them', async () => {
  const picture = { type: 'image_url', image_url: { url: 'data:image/png;base64,iVBORw0KGgo=' } } as const
  const chat = await startChat()
  // The same `#error request` without a picture ends as kind `other` in the table above. The
  // picture in the question is what turns it into `pictures`.
  const events = await chat.ask('', { messages: [{ role: 'user', content: [textPart('#error request'), picture] }] })
  expect(events.at(-1)).toMatchObject({ type: 'error', kind: 'pictures' })
})

test('a model that can’t see is sent no pictures of earlier questions, and refuses them once at most', async () => {
  // The service refuses as long as a picture is anywhere in the conversation, not just in the
  // newest question.
  const answer = (_: string, { messages }: ChatBody) =>
    JSON.stringify(messages).includes('image_url') ? '#error vision' : '#say Yes.'
  const chat = await startChat({ answer })
  const picture = { type: 'image_url', image_url: { url: 'data:image/png;base64,iVBORw0KGgo=' } } as const
  const shown: ProviderMessage = { role: 'user', content: [textPart('Look'), picture] }
  const later: ProviderMessage[] = [shown, { role: 'assistant', content: 'A lake.' }, { role: 'user', content: 'Big?' }]
  expect(noticesIn(await chat.ask('', { messages: later }))).toHaveLength(1)
  expect(textIn(await chat.ask('', { messages: later }))).toBe('Yes.')
  // Two requests for the first turn, one refused and one without the picture, and a single one for
  // the second, which already knows.
  expect(chat.service.requests).toHaveLength(3)
  // Here the picture belongs to the question being asked. Dropping it would change the question,
  // so the turn ends with an error.
  expect((await chat.ask('', { messages: [shown] })).at(-1)).toMatchObject({ kind: 'vision' }) // the user has to say
})

test('when all pictures of a chat are too much for a proxy, the newest are sent', async () => {
  const chat = await startChat()
  const model = 'practice-small'
  const { fetch } = chat.program.platform.net
  // A picture takes 30,000 characters, so one passes the limit of 50,000 and two, at 60,000, get a
  // 413.
  chat.program.platform.net.fetch = async (url, o) =>
    String(o?.body).length > 50_000 ? new Response('<h1>Too Large</h1>', { status: 413 }) : fetch(url, o)
  const picture = { type: 'image_url', image_url: { url: `data:image/png;base64,${'A'.repeat(30_000)}` } } as const
  const asked = (text: string): ProviderMessage => ({ role: 'user', content: [textPart(text), picture] })
  const messages: ProviderMessage[] = [asked('Look'), { role: 'assistant', content: 'A lake.' }, asked('#say A hill.')]
  const events = await chat.ask('', { messages, model })
  expect([textIn(events), noticesIn(events).length]).toEqual(['A hill.', 1])
  const sent = JSON.stringify(chat.service.requests.at(-1)?.body.messages)
  // One picture is left, and a note in the text says that the other was not sent this time.
  expect([sent.match(/data:image/g)?.length, sent.includes('这次没有再发')]).toEqual([1, true])

  const more: ProviderMessage[] = [
    { role: 'assistant', content: 'A hill.' },
    { role: 'user', content: '#say Green.' },
  ]
  // The following question has no picture of its own, and the history must still fit: again one
  // picture goes out, not two.
  expect(textIn(await chat.ask('', { messages: [...messages, ...more], model }))).toBe('Green.')
  expect(JSON.stringify(chat.service.requests.at(-1)?.body.messages).match(/data:image/g)).toHaveLength(1)
})

test('passing failures are tried again unseen, three times', async () => {
  const chat = await startChat()
  const events = await chat.ask('#error busy 3 #say Here I am.')
  // One `progress` for each of the three failed tries, then an ordinary answer. The exact list
  // also shows that no error or notice slips in between.
  expect(events.map(event => event.type)).toEqual([
    'progress',
    'progress',
    'progress',
    'text',
    'usage',
    'context',
    'done',
  ])
  // This failure has no count and doesn't pass, so the retries run out and the message says how
  // many there were.
  const failed = await chat.ask('#error page')
  expect(failed.at(-1)).toMatchObject({ type: 'error', message: expect.stringMatching(/（已自动重试 3 次）。$/) })
})

test('an account that may ask only so often a minute is asked until one has passed', async () => {
  const chat = await startChat()
  // Five refusals are more than the three retries that other failures get, so a rate limit must be
  // given more tries.
  expect(textIn(await chat.ask('#error rate 5 #say Here I am.'))).toBe('Here I am.')
})

test('a scheduled task goes on trying for longer, also while the computer is offline', async () => {
  const chat = await startChat()
  const taskId = 'briefing'
  // The `taskId` marks the turn as a scheduled task. Nine failures would end an ordinary turn
  // after the third retry.
  expect(textIn(await chat.ask('#error busy 9 #say Good morning.', { taskId }))).toBe('Good morning.')
  const { net } = chat.program.platform
  const { fetch } = net
  // `tries` counts down with each request, and from zero on the requests go through. `fetch` was
  // taken before the first replacement, so calling this again doesn't stack one outage on another.
  const goOffline = (tries: number, failure = 'ERR_NAME_NOT_RESOLVED') => {
    net.fetch = async (...request) => {
      if (tries-- > 0) throw new Error(failure)
      return fetch(...request)
    }
  }
  goOffline(9)
  expect(textIn(await chat.ask('#say Here again.', { taskId }))).toBe('Here again.')
  goOffline(9, 'ERR_PROXY_CONNECTION_FAILED') // it starts after the computer has woken up
  expect(textIn(await chat.ask('#say Here, too.', { taskId }))).toBe('Here, too.')
  goOffline(9, 'ERR_CONNECTION_FAILED') // the proxy is there, and reaches nobody yet
  expect(textIn(await chat.ask('#say And here.', { taskId }))).toBe('And here.')
  // The contrast: without a `taskId` one such failure ends the turn at once, though the next
  // request would have gone through.
  goOffline(1)
  expect(await chat.ask('#say Hello.')).toMatchObject([{ type: 'error', kind: 'network' }])
})

test('the user sees how long a busy service wants to be left alone', async () => {
  const chat = await startChat()
  const { fetch } = chat.program.platform.net
  // A tenth of a second keeps the test quick. The label rounds it up to 1 second.
  const busy = new Response('', { status: 429, headers: { 'Retry-After': '0.1' } })
  chat.program.platform.net.fetch = async () => {
    // The first call puts the real `fetch` back, so only one request is turned away.
    chat.program.platform.net.fetch = fetch
    return busy
  }
  const events = await chat.ask('#say Here I am.')
  expect(events[0]).toMatchObject({ type: 'progress', label: '服务要求先等 1 秒，到时自动再试' })
  expect(textIn(events)).toBe('Here I am.')
})

test('what was shown already stays, is not asked for again, and counts as used', async () => {
  const chat = await startChat()
  // The connection breaks after text has been shown. Another try would show the beginning twice,
  // so the turn ends with an error after one request.
  const events = await chat.ask('#say The first half #cut')
  expect(textIn(events)).toBe('The first half')
  expect(events.at(-1)).toMatchObject({ type: 'error', kind: 'network' })
  expect(chat.service.requests).toHaveLength(1)
  // The cut answer brought no usage figures, so the tokens are estimated from the text and marked
  // as such.
  expect(chat.program.usage.get().recent).toMatchObject([{ kind: 'chat', output: 4, estimated: true }])
})

test('a stop ends the wait for another try', async () => {
  const chat = await startChat()
  const id = await chat.send('#error busy')
  // A `progress` event means that the turn is now waiting between two tries, which is the moment
  // the stop has to reach.
  await chat.until(id, event => event.type === 'progress')
  await chat.page.invoke('chat:abort', id)
  expect((await chat.until(id)).at(-1)?.type).toBe('aborted')
})

test('what a service refuses is left out from then on', async () => {
  const chat = await startChat()
  const first = await chat.ask('#error options 1 #say Fine.')
  expect(textIn(first)).toBe('Fine.')
  expect(noticesIn(first)).toEqual([])
  await chat.ask('#say Again.')
  // The first question takes two requests, with the field and then without it. The second question
  // leaves it out from the start.
  expect(chat.service.requests.map(({ body }) => 'stream_options' in body)).toEqual([true, false, false])
})

// Status 200 is in the list because a service may put an error in the body of a successful
// response. That has to count as a refusal as well.
test.each([
  ['openai', 400],
  ['openai', 200],
  ['anthropic', 400],
  ['anthropic', 200],
] as const)('so it is with marks for the cache, in whatever format and answer: %s %i', async (format, status) => {
  const chat = await startChat()
  const { settings, platform } = chat.program
  const { fetch } = platform.net
  settings.replace({
    ...settings.current,
    providers: chat.service.settings.providers.map(one => ({ ...one, format })),
  })
  const marked: boolean[] = []
  platform.net.fetch = async (url, options) => {
    // Noted before the answer is chosen, so refused requests are in the list too.
    marked.push(String(options?.body).includes('"cache_control":'))
    const error = { message: 'messages.0.content.0.cache_control: Extra inputs are not permitted', code: 400 }
    return marked.at(-1) ? Response.json({ error }, { status }) : fetch(url, options)
  }
  for (const _ of [1, 2])
    expect(textIn(await chat.ask('#say Fine.', { model: 'claude-opus-4-6', think }))).toBe('Fine.')
  // Two questions, three requests: refused with the marks, repeated without them, and then without
  // them at once.
  expect(marked).toEqual([true, false, false])
})

test('a file that a service refuses is not sent to it again, a scan is seen page by page, and a video in stills', async () => {
  const drawPdfPage = async () => ({ png: new TextEncoder().encode('png 2000x3000'), pages: 2 })
  // Refuses a request as soon as it holds a raw file or video, so the turn succeeds only after
  // these have been turned into text and pictures.
  const answer = (_: string, body: object) =>
    /"type":"(file|video_url)"/.test(JSON.stringify(body)) ? '#error request' : '#say Read.'
  const chat = await startChat({ drawPdfPage, answer })
  const store = async (name: string) =>
    attachmentUrl(await chat.program.attachments.saveAttachment(name, new Uint8Array([1])))
  const attach = async (name: string) => {
    return { type: 'file' as const, file: { filename: name, file_data: await store(name) }, _name: name }
  }
  const video = { type: 'video_url' as const, video_url: { url: await store('a.mp4') }, _name: 'a.mp4' }
  const files = [await attach('scan.pdf'), await attach('plan.dwg'), video]
  const facts = { frames: [await store('frame.jpg')], duration: 9, w: 640, h: 360, audio: false }
  // Plays the part of the page, which is asked for the frames and facts of a video. It has to be
  // listening before the question is sent, because the answer must carry the id of that request.
  // It is awaited after both questions.
  const looked = vi
    .waitUntil(() => chat.page.heardOn('facts:request')[0])
    .then(([asked]) => chat.page.invoke('facts:result', (asked as { id: string }).id, facts))
  const messages = [{ role: 'user' as const, content: [textPart('What is it?'), ...files] }]
  const ask = async () => noticesIn(await chat.ask('', { messages, vision: true }))
  // The notice comes with the first conversion. The second question goes straight to the converted
  // form and says nothing.
  expect(await ask()).toHaveLength(1)
  expect(await ask()).toEqual([])
  await looked
  const sent = chat.service.requests.map(({ body }) => [body.messages[0]?.content ?? []].flat() as ContentPart[])
  const types = (parts: ContentPart[] = []) => parts.map(({ type }) => type).join(' ')
  // The parts after conversion: two pictures for the two pages of the scan, and one for the single
  // frame of the video. The drawing is described in words alone.
  const read = 'text text image_url image_url text text image_url text'
  expect(sent.map(types)).toEqual(['text file file video_url', read, read])
  expect(JSON.stringify(sent[2])).toContain('第 1-2 页，共 2 页')
})

test('turns that learn at the same time what a service refuses all go on', async () => {
  const chat = await startChat()
  // The three start together, so more than one may send the refused field before the refusal is
  // known. A turn whose refusal teaches nothing new must still try again without the field.
  const turns = ['a', 'b', 'c'].map(text => chat.ask(`#error options 1 #say ${text}`))
  expect((await Promise.all(turns)).map(textIn)).toEqual(['a', 'b', 'c'])
})

test('thinking fields are simplified first and then left out, which the user is told', async () => {
  const chat = await startChat()
  const events = await chat.ask('#error effort 2 #say Fine.', { think })
  // `reasoning_effort` goes first and `thinking` second, so a service that objects to just one of
  // them keeps as much as possible.
  const asked = chat.service.requests.map(({ body }) => [body.reasoning_effort, body.thinking !== undefined])
  expect(asked).toEqual([
    ['high', true],
    [undefined, true],
    [undefined, false],
  ])
  expect(events).toContainEqual(expect.objectContaining({ type: 'effort_rejected' }))
  expect(noticesIn(events)).toHaveLength(1)
})

test.each([
  ['another service', 'https://other.test/v1|practice'],
  ['an earlier version', undefined],
])('a task that began with %s goes on without what was thought there', async (_, _by) => {
  const chat = await startChat()
  const { settings, checkpoints } = chat.program
  // Every provider is switched to the Anthropic format, the one in which thoughts come as signed
  // blocks.
  const providers = chat.service.settings.providers.map(provider => ({ ...provider, format: 'anthropic' as const }))
  settings.replace({ ...settings.current, providers })
  const target = { convId: 'conversation', msgId: 'message', variantId: 'variant' }
  // The dot and the colon in this id are there to be replaced before it is sent.
  const call = { id: 'functions.look:0', name: 'look' }
  // The signature `foreign` serves as a marker: if it shows up in a request, a thought from
  // elsewhere has been passed on.
  const _blocks = [
    { type: 'thinking', thinking: 'Hm', signature: 'foreign' },
    { type: 'tool_use', ...call, input: {} },
  ]
  const messages: ProviderMessage[] = [
    { role: 'user', content: 'Hi' },
    {
      role: 'assistant',
      content: 'Let me see.',
      tool_calls: [{ id: call.id, type: 'function', function: { name: call.name, arguments: '{}' } }],
      _blocks,
      ...(_by && { _by }),
    },
  ]
  const facts = { convId: 'conversation', target, step: 1, taskStart: 0, model: 'm', ask: '', updatedAt: 1 }
  // Saved under the id that `resume` names below. The conversation stops at a call without a
  // result, as when a task breaks off halfway.
  checkpoints.save({ v: 1, requestId: 'old', messages, ...facts })
  const sent: string[] = []
  chat.program.platform.net.fetch = async (_, options) => {
    sent.push(String(options?.body))
    return Response.json({ type: 'message', content: [{ type: 'text', text: 'Seen.' }] })
  }
  const events = await chat.ask('Hi', { resume: 'old', think })
  expect(textIn(events)).toBe('Seen.')
  // The thought is gone, but the words spoken beside it are kept.
  expect(sent.map(body => [body.includes('foreign'), body.includes('Let me see.')])).toEqual([[false, true]])
  // Nor do its ids have to suit everybody.
  for (const body of sent)
    expect(body.match(/"(tool_use_)?id":"[^"]*"/g)).toEqual(['"id":"call00000"', '"tool_use_id":"call00000"'])
})

test('a service that drops the wish for thinking is noticed once', async () => {
  const chat = await startChat({ families: [familyOf({ look: null })] })
  const ask = () => chat.ask('#flood 13000 #call look {} #then #say So.', { model: 'claude-relayed', think })
  // One notice for the first turn although it has two rounds, and none for the second turn, which
  // runs in the same program.
  expect(noticesIn(await ask())).toEqual([expect.stringMatching(/^claude-relayed 这次没有返回任何思考过程/)])
  expect(noticesIn(await ask())).toEqual([])
})

test('a conversation that is too long loses its beginning, in two steps at most', async () => {
  const chat = await startChat()
  // Sixteen messages, with 1,500 characters in each answer: about 12,000 in all, too much for the
  // window of 2,000 tokens once the rest of the request is added.
  const old: ProviderMessage[] = Array.from({ length: 8 }, (_, i) => [
    { role: 'user' as const, content: `Question ${i}` },
    { role: 'assistant' as const, content: 'A long answer. '.repeat(100) },
  ]).flat()
  const messages = [...old, { role: 'user' as const, content: '#window 2000 #say Short enough.' }]
  const events = await chat.ask('', { messages })
  expect(events[0]).toMatchObject({ type: 'context_learned', tokens: 2000 })
  expect(noticesIn(events)[0]).toMatch(/省去 \d+ 条较早的消息/)
  expect(textIn(events)).toBe('Short enough.')
  // A second program, in which a review sends the model back to work. This way the window can
  // prove too small in a later round and not just in the first.
  const reviewed = await startChat({
    families: [familyOf({ write: null }, { review: async () => '[Tavrin: a test fails]' })],
  })
  const full = '#say Done. #then #say Half, #window 2000 #say then whole. #then #say Mended.'
  const anew = await reviewed.ask('', { messages: [...old, { role: 'user', content: full }] })
  // The two pieces around `#window` belong to one answer and are joined without a gap, while
  // separate rounds are set apart by a blank line.
  expect(textIn(anew)).toBe('Done.\n\nHalf,then whole.\n\nMended.')

  const hopeless = await chat.ask('#window 1 #say Never.', {
    messages: [...old, { role: 'user', content: '#window 1' }],
  })
  expect(hopeless.at(-1)).toMatchObject({ type: 'error', kind: 'context' })
  // Five requests for the two turns of this chat. A window of 1 can't be met by shortening, so the
  // turn must give up and not go on cutting.
  expect(chat.service.requests).toHaveLength(5)
})

test('twenty papers that are too long together are read in part, each of them', async () => {
  const chat = await startChat()
  const numbers = Array.from({ length: 20 }, (_, i) => i + 1)
  // Each paper has 3,600 characters between a numbered beginning and a numbered end, so the check
  // can tell which part of which paper was sent.
  const papers = numbers.map(i =>
    textBlock('file', `Abstract ${i}.\n${'The sea. '.repeat(400)}\nEnd ${i}.`, { name: 'a' }),
  )
  const content = [...papers, '#window 8000 #say Compared.'].join('\n\n')
  const events = await chat.ask('', { messages: [{ role: 'user', content }] })
  expect(textIn(events)).toBe('Compared.')
  expect(noticesIn(events)).toEqual([expect.stringContaining('只给它看了一部分')])
  const sent = JSON.stringify(chat.service.requests.at(-1)?.body.messages)
  // Collects the numbers of papers that lost their beginning or their end. An empty list means
  // that the cuts were made in the middle, and in no paper at the cost of the whole.
  expect(numbers.filter(i => !sent.includes(`Abstract ${i}.`) || !sent.includes(`End ${i}.`))).toEqual([])
})

test('papers in a script that takes more tokens than estimated are read in part, too', async () => {
  const chat = await startChat()
  const { fetch } = chat.program.platform.net
  const message = "This model's maximum context length is 8192 tokens."
  // The limit is in bytes, 3 × 8192 = 24,576. Arabic letters take two bytes each in UTF-8, so an
  // estimate by characters comes out too low and the first cut may not be enough.
  chat.program.platform.net.fetch = async (url, options) =>
    Buffer.byteLength(String(options?.body)) > 3 * 8192
      ? Response.json({ error: { message, code: 'context_length_exceeded' } }, { status: 400 })
      : fetch(url, options)
  const papers = Array.from({ length: 20 }, () => textBlock('file', 'كان البحر هادئا. '.repeat(200), { name: 'a' }))
  const content = [...papers, '#say Compared.'].join('\n\n')
  expect(textIn(await chat.ask('', { messages: [{ role: 'user', content }] }))).toBe('Compared.')
})

test.each([
  ['names its window', "This model's maximum context length is 8192 tokens."],
  ['doesn’t say how small it is', 'Your input exceeds the context window of this model.'],
])('a chat with many tools goes on for ever at a service that %s', async (_, message) => {
  // The descriptions of 80 tools go out with the request and take up room that dropping old
  // messages can't win back.
  const tools = Array.from({ length: 80 }, (_, i) => [`a_tool_with_quite_a_long_name_and_the_number_${i}`, null])
  const chat = await startChat({ families: [familyOf(Object.fromEntries(tools))] })
  const { fetch } = chat.program.platform.net
  chat.program.platform.net.fetch = async (url, options) =>
    String(options?.body).length > 3.6 * 8192
      ? Response.json({ error: { message, code: 'context_length_exceeded' } }, { status: 400 })
      : fetch(url, options)
  // The same chat goes on through all three lengths, so what it learnt about the window at 20
  // exchanges has to hold at 200.
  for (const exchanges of [20, 40, 200]) {
    const old: ProviderMessage[] = Array.from({ length: exchanges }, (_, i) => [
      { role: 'user' as const, content: `Question ${i}` },
      { role: 'assistant' as const, content: 'An answer. '.repeat(60) },
    ]).flat()
    // The request claims a window of 128,000, far more than the service accepts, so the turn can't
    // rely on that number.
    const power = { mode: 'save', window: 128_000, foldAt: 40_000, steps: 8, workSteps: 40, budget: 0 } as const
    const events = await chat.ask('', { power, messages: [...old, { role: 'user', content: '#say Still here.' }] })
    expect(textIn(events)).toBe('Still here.')
  }
})

test('a conversation with more tokens than the account may use in a minute is shortened, too', async () => {
  const old: ProviderMessage[] = Array.from({ length: 8 }, (_, i) => [
    { role: 'user' as const, content: `Question ${i}` },
    { role: 'assistant' as const, content: 'A long answer. '.repeat(300) },
  ]).flat()
  const chat = await startChat()
  const { fetch } = chat.program.platform.net
  // The status is that of a rate limit, but waiting wouldn't help: the request needs 9000 and a
  // minute allows 6000. It has to be shortened.
  const message = 'Request too large for practice on tokens per min (TPM): Limit 6000, Requested 9000.'
  chat.program.platform.net.fetch = async () => {
    chat.program.platform.net.fetch = fetch
    return Response.json({ error: { message, code: 'rate_limit_exceeded' } }, { status: 429 })
  }
  const events = await chat.ask('', { messages: [...old, { role: 'user', content: '#say Short enough.' }] })
  expect(textIn(events)).toBe('Short enough.')
  // The refused request never reached the service, so its first entry is already the shortened
  // one.
  expect(chat.service.requests[0]?.body.messages.length).toBeLessThan(old.length)
  expect(events.some(({ type }) => type === 'context_learned')).toBe(false) // the window is as large as before
})

test('a model without tools answers without them, and nothing speaks of them any more', async () => {
  // The background text depends on whether tools are offered, so the system message must be built
  // anew after the refusal and not just lose its tools.
  const background = (withTools: boolean) => (withTools ? 'Memory, to be edited.' : 'Memory.')
  const tools = familyOf({ web_search: null }, { guidance: { skills: 'Use your skills.' }, background })
  const chat = await startChat({ families: [tools] })
  const events = await chat.ask('#error tools 1 #say By heart.', { tools: true })
  expect(noticesIn(events)).toEqual(['当前模型不支持工具调用，已关闭联网搜索后重新回答'])
  const [first, second] = chat.service.requests.map(({ body }) => body)
  expect(first?.messages[0]?.content).toMatch(/^Memory, to be edited\.\n\nAbout tools: .*\n\nUse your skills\.$/s)
  // The lookahead forbids `skills` anywhere after this heading. The `s` flag lets it look across
  // line breaks.
  expect(second?.messages[0]?.content).toMatch(/^Memory\.\n\nAbout tools: (?!.*skills)/s)
  expect(second).not.toHaveProperty('tools')
})

test('a family whose service tools are refused brings its own instead, in the same place', async () => {
  let refused = false
  const own = familyOf({ web_search: null })
  const web: ToolFamily = {
    ...own,
    // The offer is made again after the refusal. By then `refused` is set and the family returns
    // its own function instead of the service's tool.
    offer: async turn => {
      const offer = await own.offer(turn)
      return offer && !refused ? { ...offer, tools: [{ type: 'web_search_20250305', name: 'web_search' }] } : offer
    },
  }
  const chat = await startChat({ families: [web, familyOf({ read_file: null })] })
  chat.program.platform.net.fetch = async (_, o) => {
    const body = JSON.parse(String(o?.body))
    // Set with the first request, after its tools have been chosen, so the change takes effect
    // from the second request on.
    refused = true
    // Looks at the first tool only, so the replacement must stand where the refused one stood,
    // before `read_file`.
    if (body.tools[0].type === 'function') {
      return new Response('data: {"choices":[{"delta":{"content":"ok"},"finish_reason":"stop"}]}\n\n')
    }
    return new Response('tools.0: unknown type web_search_20250305', { status: 400 })
  }
  const events = await chat.ask('Hi', { tools: true })
  expect(textIn(events)).toBe('ok')
  expect(noticesIn(events)).toEqual(['这个服务不支持 Anthropic 官方的搜索，已改用 Tavrin 自己的搜索'])
})

// The address and the preset decide the advice: a well-known port, another port on this computer,
// a known preset, and otherwise just that the connection was refused.
test.each([
  ['', 'http://localhost:11434/v1', /Ollama/],
  ['', 'http://127.0.0.1:1/v1', /端口 1）/],
  ['kilnor', 'http://127.0.0.1:1/v1', /Kilnor 的服务停了/],
  ['', 'http://127.0.0.2:1/v1', /^连接被拒绝/],
])('the user learns which server to start (%s %s)', async (preset, baseURL, message) => {
  const chat = await startChat({
    // The preparation of the model is replaced by one that does nothing, so the turn gets as far
    // as its request and fails there.
    setUp: program => ({ local: { ...setupLocal(program), async ensureKilnorModel() {} } }),
  })
  chat.program.platform.net.fetch = () => Promise.reject(new Error('ERR_CONNECTION_REFUSED'))
  expect(await chat.ask('Hi', { baseURL, preset })).toMatchObject([
    { type: 'error', message: expect.stringMatching(message) },
  ])
})

test('the window that a local server names is learnt, not the size of the request', async () => {
  const chat = await startChat()
  // The exact list shows that the number learnt is the window, and that a lone short question,
  // which leaves nothing to drop, ends in an error.
  expect(await chat.ask('#error contextSize')).toMatchObject([
    { type: 'context_learned', tokens: 8192 },
    { type: 'error', kind: 'context' },
  ])
})

test.each([
  ['schema', /服务的说明：Invalid schema for function 'mcp__notes__add'/],
  ['call', /服务的说明：Failed to call a function/],
])('a service that finds fault with one %s is quoted, and asked again without tools', async (failure, notice) => {
  const chat = await startChat({ families: [familyOf({ look: null })] })
  const events = await chat.ask(`#error ${failure} 1 #say Without.`, { tools: true })
  expect([noticesIn(events), textIn(events)]).toEqual([[expect.stringMatching(notice)], 'Without.'])
  // One refusal is enough for the tools to be left out. The second request already brings the
  // answer.
  expect(chat.service.requests.map(({ body }) => 'tools' in body)).toEqual([true, false])
})

// The same ending is judged by what came before it. Text already shown, or an earlier round with a
// call, makes the turn `done` with a notice. Where nothing came but a thought, or nothing at all,
// it is an `error`. The two `#line` rows end in the middle of a JSON object, as if the stream had
// lost a piece.
test.each([
  ['#say Half a #finish length', [expect.stringMatching(/被截断了.*最大输出长度/)], 'done'],
  ['#think Hmm #finish length', [expect.stringMatching(/没来得及回答.*最大输出长度/)], 'error'],
  ['#finish length', [], 'error'],
  ['#call look {} #then #finish length', [expect.stringMatching(/没来得及回答.*最大输出长度/)], 'done'],
  ['#say Half a #finish model_length', [expect.stringMatching(/对话太长/)], 'done'],
  ['#say Half a #line data: {"choices":[{"de', [expect.stringMatching(/路上丢了一段/)], 'done'],
  ['#line data: {"choices":[{"de', [], 'error'],
])('the user is told why an answer ended too early: "%s"', async (script, notices, end) => {
  const events = await (await startChat({ families: [familyOf({ look: null })] })).ask(script)
  expect([noticesIn(events), events.at(-1)?.type]).toEqual([notices, end])
})

test('an answer that its service takes back is a failed request: no call of it runs, and nothing asks for it again', async () => {
  const look = vi.fn(() => ({ ok: true, text: 'Seen', meta: { kind: 'other' } }))
  const chat = await startChat({ families: [familyOf({ look })] })
  // Three ways in which services word the same withdrawal. Each comes after a complete call, which
  // must not run.
  for (const reason of ['refusal', 'content_filter: PROHIBITED_CONTENT', 'sensitive']) {
    const events = await chat.ask(`#say I will #call look {} #finish ${reason} #then #say Done.`)
    expect(events.at(-1)).toMatchObject({ type: 'error', kind: 'filter' })
  }
  const empty = await chat.ask('#finish content_filter')
  expect(empty.at(-1)).toMatchObject({ type: 'error', kind: 'filter' })
  // Four questions and four requests: none was repeated, and `look` was not called once.
  expect([look.mock.calls, chat.service.requests.length]).toEqual([[], 4])
})

test.each(['#error review', '#say I will #error review'])(
  'a task that its service has stopped for review is not repeated: %s',
  async script => {
    const chat = await startChat({ families: [familyOf({ look: null })] })
    const message = expect.stringMatching(/停下了这个任务/)
    // `think` is set, so there would be fields to leave out for another try. The single request
    // shows that this refusal isn't taken for one of those.
    expect((await chat.ask(script, { think })).at(-1)).toMatchObject({ type: 'error', kind: 'filter', message })
    expect(chat.service.requests).toHaveLength(1)
  },
)

test('half an answer is a failed request. Where nobody reads along it is taken back, and asked for three times more', async () => {
  const chat = await startChat()
  const half = '#say Half a #finish network_error'
  expect((await chat.ask(half)).at(-1)).toMatchObject({ type: 'error', kind: 'server' })
  expect(chat.service.requests).toHaveLength(1)
  const unwritten = await chat.ask('#say I write it: #finish function_call_filter: MALFORMED_FUNCTION_CALL')
  expect(unwritten.at(-1)).toMatchObject({ type: 'error', kind: 'server' })
  const events = await chat.ask(half, { taskId: 'briefing' })
  // One request for each of the two turns above, then four for the task: the first try and three
  // more.
  expect([events.at(-1)?.type, chat.service.requests.length]).toEqual(['error', 2 + 4])
  for (const trouble of ['gateway', 'server', 'unnamed']) {
    const mended = await chat.ask(`#say Ha #error ${trouble} 1 #say ha.`, { taskId: 'briefing' })
    // The first try breaks off after `Ha` and the second says `Ha` and `ha.` in full. Were the
    // first not taken back, the text would read `HaHaha.`.
    expect([textIn(mended), mended.at(-1)?.type]).toEqual(['Haha.', 'done'])
  }
})

test('a model that speaks first after the results of its calls sees the pictures behind them too', async () => {
  // The pictures come in `look`, apart from the text of the result, and have to reach the model in
  // a message of their own.
  const look = () => ({ ok: true, text: 'Seen', meta: { kind: 'other' }, look: [textPart('A picture')] })
  const chat = await startChat({ families: [familyOf({ look })] })
  const events = await chat.ask('#call look {} #then #say OK. #then #say A cat.', {
    model: 'practice-turntaker',
    vision: true,
  })
  expect(textIn(events)).toBe('A cat.')
  const roles = chat.service.requests.map(({ body }) => body.messages.slice(-3).map(({ role }) => role))
  // The second request ends with the result and a user message. In the third an assistant message
  // stands between the two, and the turn goes on to `A cat.`.
  expect(roles.slice(1)).toEqual([
    ['assistant', 'tool', 'user'],
    ['tool', 'assistant', 'user'],
  ])
})

test('a model that has to see a thought beside every call gets one, and is refused once at most', async () => {
  const chat = await startChat({ families: [familyOf({ look: null })] })
  // Three rounds need three requests when the model has thought. Without a thought there is one
  // more, for a single refusal, although two calls lack a thought.
  for (const [first, requests] of [
    ['#think Hm.', 3],
    ['', 4],
  ] as const) {
    // Both passes share one service, so the requests of the first are subtracted.
    const before = chat.service.requests.length
    const script = `${first} #call look {"at": 1} #then #call look {"at": 2} #then #say Seen.`
    expect(textIn(await chat.ask(script, { model: 'practice-ponderer' }))).toBe('Seen.')
    expect(chat.service.requests.length - before).toBe(requests)
  }
})

test.each(['practice-signer', 'practice-renamer'])('%s gets back at every step what it sent', async model => {
  const chat = await startChat({ families: [familyOf({ look: null })] })
  // Two calls in one round and a third in the next, so the history sent back holds both calls made
  // together and calls made one after the other.
  const script = '#think Hm. #call look {"at": 1} #call look {"at": 2} #then #call look {"at": 3} #then #say Seen.'
  expect(textIn(await chat.ask(script, { model }))).toBe('Seen.')
})

test('a scheduled task doesn’t wait for ever for a service that has fallen silent', async () => {
  // Only intervals are faked. The timeouts that the rest of the turn may need go on as usual, and
  // the watchdog counts its silence in ticks, so the real `Date` doesn't matter.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const chat = await startChat()
  const id = await chat.send('#say Half of #hang', { taskId: 'briefing' })
  // Waiting for the first text makes sure that the turn is under way before the clock is moved.
  await chat.until(id, ({ type }) => type === 'text')
  // One minute more than the 20 after which a turn that nobody watches is ended.
  vi.advanceTimersByTime(21 * 60_000)
  const message = expect.stringMatching(/20 分钟没有任何动静/)
  expect((await chat.until(id)).at(-1)).toMatchObject({ type: 'error', message })
})
