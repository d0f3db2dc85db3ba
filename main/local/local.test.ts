/*
 * Tests the local model code: measuring hardware, fitting a context, speaking Ollama's chat form,
 * loading models and telling the user about the wait. Most tests that need Ollama talk over HTTP
 * to a practice server, which follows the # commands in a message and records the requests it
 * gets. One such server and one temporary folder are shared by the whole run, so a test that
 * counts requests clears the record first or starts a server of its own. The last test puts a
 * whole chat turn through.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { TurnEvent } from '../../shared/chat/turn-events'
import type { HardwareInfo } from '../../shared/models/local-models'
import { type PracticeOllama, startOllama } from '../../tests/services/ollama'
import { startChat, textIn } from '../chat/engine.fixture'
import type { ModelCall } from '../models'
import { callWith, toolsNamed } from '../models/model-call.fixture'
import { measureHardware } from './hardware'
import { fitContext } from './ollama/context-fit'
import { LoadWatch } from './ollama/load-watch'
import { LocalModels } from './ollama/models'
import { Ollama } from './ollama/ollama'
import { ollamaChatOnce, streamOllamaChat, toOllamaMessages } from './ollama/ollama-chat'

const net = fetch as ModelCall['fetch']
/**
 * From these facts comes a head dimension of 4096 / 32 = 128. With 32 layers and 8 key-value
 * heads, a token of context then takes 2 * 32 * 8 * 128 * 2 = 131,072 bytes.
 */
const facts = {
  capabilities: ['completion', 'tools', 'thinking'],
  details: { parameter_size: '8.2B' },
  model_info: {
    'general.architecture': 'qwen3',
    'qwen3.context_length': 40_960,
    'qwen3.block_count': 32,
    'qwen3.embedding_length': 4096,
    'qwen3.attention.head_count': 32,
    'qwen3.attention.head_count_kv': 8,
  },
}
let server: PracticeOllama
const dir = mkdtempSync(join(tmpdir(), 'local-'))
beforeAll(async () => {
  server = await startOllama(
    [{ name: 'qwen3:latest', facts }, { name: 'old' }, { name: 'large', facts, size: 8.8e9 }],
    30,
  )
})
afterAll(() => {
  server.stop()
  rmSync(dir, { recursive: true })
})

// The largest card counts, not the sum: 8192 and 24,576 give 24,576. In the Windows case
// 0x200000000 bytes are 8192 MB, while the second registry key has no driver name and yields no
// card. The Mac has no card of its own, and about 66 percent of its shared memory is expected to
// count: 21,627 of 32,768 MB.
test.each<[string, Parameters<typeof measureHardware>[0], Record<string, string>, Partial<HardwareInfo>]>([
  [
    'two cards, and a line without memory',
    { platform: 'linux', arch: 'x64', ramMB: 32_000, cpus: 16, compositing: 'enabled' },
    { 'nvidia-smi': 'RTX A, 8192\nRTX B, 24576\nOld, [N/A]\n' },
    {
      gpus: [
        { name: 'RTX A', vramMB: 8192 },
        { name: 'RTX B', vramMB: 24_576 },
      ],
      vramMB: 24_576,
      tier: 'high',
    },
  ],
  [
    'a card that only Windows knows',
    { platform: 'win32', arch: 'x64', ramMB: 16_000, cpus: 8, compositing: 'enabled' },
    {
      'reg HardwareInformation.qwMemorySize':
        'HKEY_X\\0000\r\n  HardwareInformation.qwMemorySize  REG_QWORD  0x200000000\r\nHKEY_X\\0001\r\n  HardwareInformation.qwMemorySize  REG_QWORD  0x8000000\r\n',
      'reg DriverDesc': 'HKEY_X\\0000\r\n    DriverDesc    REG_SZ    Radeon RX\r\n',
    },
    { gpus: [{ name: 'Radeon RX', vramMB: 8192 }], vramMB: 8192, tier: 'mid' },
  ],
  [
    'a Mac',
    { platform: 'darwin', arch: 'arm64', ramMB: 32_768, cpus: 10, compositing: 'enabled' },
    {},
    { gpus: [], vramMB: 21_627, unified: true, tier: 'high' },
  ],
  [
    'a computer without graphics',
    { platform: 'linux', arch: 'x64', ramMB: 64_000, cpus: 16, compositing: 'disabled_software' },
    {},
    { vramMB: null, compositing: false, tier: 'low' },
  ],
])('hardware: %s', async (_, computer, answers, expected) => {
  // Stands in for running programs. Calls of reg are told apart by their last argument, the name
  // of the value asked for; a program without an entry prints nothing, as if it weren't there.
  const run = async (program: string, args: string[]) =>
    answers[program === 'reg' ? `reg ${args.at(-1)}` : program] ?? ''
  expect(await measureHardware(computer, run)).toMatchObject(expected)
})

/**
 * These make 131,072 bytes per token, the same as the practice server's facts.
 */
const known = { trained: 131_072, layers: 32, kvHeads: 8, headDim: 128, params: 8 }
// On the large card 92 percent of 12,288 MB is about 11.85e9 bytes. Less the 5e9 of the model and
// 700 MB of overhead, 6.12e9 remain, which is 46,692 tokens, rounded down to a multiple of 2048:
// 45,056. With few facts, 32 billion parameters double the estimate to 262,144 bytes per token, so
// 11,345 tokens become 10,240. Without a card the main memory decides, with the border at 30,000
// MB.
test.each([
  ['on a large card', known, 5e9, { vramMB: 12_288, ramMB: 32_000, tier: 'high' }, 45_056],
  ['on a middling one', known, 5e9, { vramMB: 8192, ramMB: 32_000, tier: 'mid' }, 16_384],
  ['on one that is too small', known, 5e9, { vramMB: 4096, ramMB: 32_000, tier: 'mid' }, 4096],
  ['without a card', known, 5e9, { vramMB: null, ramMB: 32_768, tier: 'mid' }, 16_384],
  ['without a card and little memory', null, null, { vramMB: null, ramMB: 16_384, tier: 'mid' }, 8192],
  [
    'with few facts',
    { trained: 40_960, layers: null, kvHeads: null, headDim: null, params: 32 },
    2e10,
    { vramMB: 24_576, ramMB: 64_000, tier: 'high' },
    10_240,
  ],
] as const)('a context that fits, %s', (_, facts, size, hardware, tokens) => {
  expect(fitContext(facts, size, hardware)).toBe(tokens)
})

test('an answer in Ollama’s language', async () => {
  // Only f is offered, so the call of g is kept in the result but not shown, and brings no
  // tool_start event.
  const tools = toolsNamed('f')
  const script = '#bytes 3 #think 想 #say Let me see </think>好 #call f {"a": "甲"} #call g {} #finish length'
  const call = callWith(script, { model: 'qwen3', temperature: 0.5 }, { fetch: net, tools })
  const think = { effort: 'max', body: { think: true } } as const
  await streamOllamaChat({ ...call, think }, { origin: server.origin, context: 8192, keepAlive: '-1', maxTokens: 100 })
  // A closing think tag without an opening one turns the text before it into reasoning, so "Let me
  // see " moves out of the content.
  expect(call.result).toMatchObject({
    content: '好',
    reasoning: '想Let me see ',
    finish: 'length',
    usage: { input: 1 },
  })
  expect(call.result.toolCalls.map(({ name, arguments: args, shown }) => [name, args, shown])).toEqual([
    ['f', '{"a":"甲"}', true],
    ['g', '{}', false],
  ])
  // The text had already been sent when the tag came, hence retro_reasoning, which takes it back
  // as reasoning before the real answer goes on.
  expect(call.events.map(event => event.type)).toEqual(['reasoning', 'text', 'retro_reasoning', 'text', 'tool_start'])
  // The setting is the string '-1', but the request must carry the number.
  expect(server.requests.at(-1)?.body).toMatchObject({
    keep_alive: -1,
    think: true,
    options: { num_ctx: 8192, num_predict: 100, temperature: 0.5 },
    tools,
  })
})

test('refusals look like those of other services', async () => {
  const options = { origin: server.origin, context: 8192, keepAlive: '' }
  const ask = (script: string, model: string) => streamOllamaChat(callWith(script, { model }, { fetch: net }), options)
  // The error comes after the text "A" has been streamed, and must still reject with a status and
  // body instead of ending as a short answer.
  await expect(ask('#say A #error server', 'old')).rejects.toMatchObject({
    status: 500,
    body: expect.stringContaining('Internal'),
  })
  await expect(ask('', 'none')).rejects.toMatchObject({ status: 404 })
  const request = { model: 'old', messages: [{ role: 'user' as const, content: '#say Hi' }] }
  expect(await ollamaChatOnce(net, request, { ...options, timeoutMs: 1000 })).toEqual({
    text: 'Hi',
    usage: { input: 1, output: 1 },
    finish: 'stop',
  })
})

test('our messages in Ollama’s form', () => {
  const call = { id: 'c', type: 'function' as const, function: { name: 'f', arguments: '5' } }
  const parts = [
    { type: 'text' as const, text: 'Look' },
    { type: 'image_url' as const, image_url: { url: 'data:image/png;base64,AA==' } },
    { type: 'image_url' as const, image_url: { url: 'https://a.test/b.png' } },
    { type: 'file' as const, file: { filename: 'a.pdf', file_data: 'data:' } },
  ]
  // Only the inline image can be passed on, without its data prefix; the one behind a web address
  // is left out, and the PDF becomes a line of text. The arguments "5" are valid JSON but no
  // object, so they become {}. A tool result gets its name from the earlier call with the same id;
  // the id "lost" matches none and gets no name.
  expect(
    toOllamaMessages([
      { role: 'user', content: parts },
      { role: 'assistant', content: null, tool_calls: [call], reasoning_content: 'why' },
      { role: 'tool', tool_call_id: 'c', content: 'Seen' },
      { role: 'tool', tool_call_id: 'lost', content: 'Seen' },
    ]),
  ).toEqual([
    {
      role: 'user',
      content: 'Look\n[Attached file "a.pdf" — this model can\'t read this kind of file directly.]',
      images: ['AA=='],
    },
    { role: 'assistant', thinking: 'why', content: '', tool_calls: [{ function: { name: 'f', arguments: {} } }] },
    { role: 'tool', content: 'Seen', tool_name: 'f' },
    { role: 'tool', content: 'Seen' },
  ])
})

/**
 * Builds the models for a computer with a 12,288 MB card. A chosen context of 0 leaves the size to
 * the fit, and `more` replaces single parts of this.
 */
function onLargeCard(fetch: typeof net, more: Partial<ConstructorParameters<typeof LocalModels>[0]> = {}) {
  const computer = { gpus: [], vramMB: 12_288, unified: false, ramMB: 32_000, cpus: 8, compositing: true }
  return new LocalModels({
    ollama: new Ollama(fetch),
    hardware: async () => ({ ...computer, tier: 'high' }),
    // The user has chosen none.
    chosenContext: () => 0,
    timesFile: join(dir, 'times.json'),
    makeRoom: async () => true,
    changed() {},
    ...more,
  })
}

test('a model gets the context that fits it also when Ollama was started after the program', async () => {
  let started = false
  const models = onLargeCard((...request) => (started ? net(...request) : Promise.reject(new Error('refused'))))
  expect(await models.status(server.origin, 'large')).toMatchObject({ reachable: false })
  started = true
  // The 8.8e9 bytes of this model leave room for 17,701 tokens, so 16,384. Had the failed first
  // look been kept as the answer, there would be no facts, and the estimate would end at the
  // 32,768 limit.
  expect(await models.fitLocalContext(server.origin, 'large')).toBe(16_384)
})

test('a cloud model has its full window, and nothing is loaded for it here, or let go', async () => {
  const cloud = await startOllama([{ name: 'qwen3:cloud', facts, remote_model: 'qwen3' }])
  const makeRoom = vi.fn(async () => true)
  // A chosen size of 4096 must not shrink the window of a model that runs elsewhere.
  const models = onLargeCard(net, { chosenContext: () => 4096, makeRoom })
  const { origin } = cloud
  await models.makeRoomFor(origin, 'qwen3:cloud')
  expect(await models.status(origin, 'qwen3:cloud')).toMatchObject({ caps: { context: 40_960, remote: true } })
  expect(await models.warm(origin, 'qwen3:cloud', '30m')).toBe(true)
  const options = await models.sized({ origin, context: 40_960, keepAlive: '30m' }, 'qwen3:cloud')
  await streamOllamaChat(callWith('#say Hi', { model: 'qwen3:cloud' }, { fetch: net }), options)
  // Loading goes through /api/generate, so its absence shows that warming did nothing here,
  // although it answers true.
  expect(cloud.requests.map(({ path }) => path)).not.toContain('/api/generate')
  expect(makeRoom).not.toHaveBeenCalled()
  expect(cloud.requests.at(-1)?.body.options).not.toHaveProperty('num_ctx')
  cloud.stop()
})

test('a model is loaded before it is needed, once, and its time is kept', async () => {
  const timesFile = join(dir, 'cache/times.json')
  const changes: string[] = []
  const models = onLargeCard(net, { timesFile, changed: model => changes.push(model) })
  // Earlier tests have used this server, so what they loaded and asked is cleared before counting.
  server.loaded.clear()
  server.requests.length = 0
  const { origin } = server
  expect(await models.status(origin, 'qwen3')).toMatchObject({
    reachable: true,
    loaded: false,
    caps: { context: 40_960, tools: true, thinking: { levels: ['false', 'true'] } },
  })
  // Neither is awaited before the other begins, so the second has to join the load that is under
  // way.
  const [first, second] = [models.warm(origin, 'qwen3', '30m'), models.warm(origin, 'qwen3', '30m')]
  expect(models.isLoading(origin, 'qwen3')).toBe(true)
  expect(await Promise.all([first, second])).toEqual([true, true])
  // The list must match in length too, so this also proves that there was a single load. About
  // 45,056 tokens would fit on the card, but the model was trained for 40,960, which is the limit.
  expect(server.requests.filter(({ path }) => path === '/api/generate')).toMatchObject([
    { body: { keep_alive: '30m', options: { num_ctx: 40_960 } } },
  ])
  expect(await models.status(origin, 'qwen3')).toMatchObject({ loaded: true, loading: false, size: 5e9, ctx: 40_960 })
  // The cache folder doesn't exist beforehand, so keeping the time has to create it.
  expect(JSON.parse(readFileSync(timesFile, 'utf8'))[`${origin}|qwen3`]).toBeGreaterThanOrEqual(30)
  expect(changes.length).toBeGreaterThan(1)
  expect(await models.release(origin, 'qwen3')).toBe(true)
  // This may prolong the stay of a loaded model, but must not bring back one that was let go.
  await models.keepLoaded(origin, 'qwen3', '30m') // at the end of a turn that was stopped, or outlived its model
  expect(await models.isLoaded(origin, 'qwen3')).toBe(false)
  expect(await models.warm(origin, 'none', '30m')).toBe(false)
  expect(await models.status('http://127.0.0.1:1', 'qwen3')).toMatchObject({ reachable: false, loading: false })
})

test('a turn tells that its model is being loaded, and that it is ready', async () => {
  // The first answer makes the watch begin, the second keeps it waiting, the third ends it.
  const loaded = [false, false, true]
  const marks: boolean[] = []
  const events: TurnEvent[] = []
  const models = {
    isLoading: () => false,
    isLoaded: async () => loaded.shift() ?? true,
    setAwaited: (_origin: string, _model: string, awaited: boolean) => void marks.push(awaited),
    lastLoadMs: () => 7000,
    keepLoadTime: () => {},
  }
  const watch = new LoadWatch(models, 'http://a.test', 'm', event => events.push(event))
  await vi.waitFor(() => expect(watch.loading).toBe(true))
  // Two rounds of 500 ms pass before the model counts as loaded, which is too close to the default
  // limit of a second.
  await vi.waitFor(() => expect(watch.loading).toBe(false), 3000)
  expect(events).toMatchObject([
    { stage: 'load', eta: 7000 },
    { stage: 'ready', until: expect.any(Number) },
  ])
  // Each mark that a model is awaited must be taken back, and just once.
  expect(marks).toEqual([true, false])
})

test('a whole turn runs in Ollama, with the context that fits', async () => {
  const models = await startOllama([{ name: 'qwen3:latest', facts }])
  // Fixed answers, so that 6144 in the request can only have come from fitLocalContext.
  const fit = {
    makeRoomForOllama: async () => {},
    fitLocalContext: async () => 6144,
    keepLoaded: () => {},
    warm: () => {},
  }
  const ollama = new Ollama(net)
  const noEngine = {
    ensureKilnorModel: async () => {},
    isKilnorReady: async () => false,
    keepKilnorFor: <Result>(_: object, work: Promise<Result>) => work,
    kilnorRequestFields: () => ({}),
  }
  const local = { ...fit, ...noEngine, streamOllamaChat, watchLoad: () => null, askOllama: () => Promise.reject() }
  const chat = await startChat({
    local: { ...local, ollamaCaps: async (...model) => (await ollama.modelInfo(...model)).caps },
  })
  const request = { baseURL: `${models.origin}/v1`, preset: 'ollama', model: 'qwen3' }
  expect(textIn(await chat.ask('#say 你好', request))).toBe('你好')
  // The base address ends in /v1, yet the turn must go to Ollama's own chat path, the one that is
  // sent num_ctx here.
  expect(models.requests.at(-1)).toMatchObject({ path: '/api/chat', body: { options: { num_ctx: 6144 } } })
  models.stop()
})
