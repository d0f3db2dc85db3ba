/*
 * Tests the life of the engine's server, mostly through a whole program opened on a practice
 * engine: start, load, unload, stop, failures, and a server left running. `practice.wishes` steers
 * how that engine behaves, such as holding a step open with `holdAt`, and `practice.told` lists
 * what has reached it. Files, notes and variables that the program must find at its start are set
 * before `openProgram`. Polling is used where a process or a state follows a moment after the
 * call. The last test feeds the traceback parser directly.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ChatEvent } from '../../../../shared/chat/turn-events'
import type { Wishes } from '../../../../tests/services/kilnor'
import { startOllama } from '../../../../tests/services/ollama'
import { textIn } from '../../../chat/engine.fixture'
import { isRunning, openProgram, practiceEngine, putInPlace } from '../engine.fixture'
import { describeEngineLoadError, parsePythonTraceback } from './traceback'

/**
 * An event of another type gives false, which becomes an empty array, and `flatMap` drops it.
 */
const stagesIn = (events: ChatEvent[]) => events.flatMap(event => (event.type === 'progress' && event.stage) || [])
const service = (preset: string, baseURL: string) => ({
  id: preset,
  name: preset,
  preset,
  baseURL,
  apiKey: '',
  enabled: true,
  models: [],
})

test('turns on a stopped engine share one start and one load, which goes on when one of them is stopped', async () => {
  const practice = await practiceEngine()
  putInPlace(practice)
  const log = join(practice.folder, 'data/logs/kilnor.log')
  mkdirSync(join(log, '..'))
  // 5 MB is over the 4 MB at which `RunLog` moves a log aside, so the server's start has to begin
  // a new file. The check further down sees this by the date line standing at the very beginning.
  writeFileSync(log, Buffer.alloc(5 * 1024 ** 2))
  const { chat, ask, state, request } = await openProgram(practice, {
    kilnor: { idleMin: 10, uncensored: true },
    providers: [service('kilnor', `http://127.0.0.1:${practice.env.TAVRIN_KILNOR_PORT}/v1`)],
  })
  const askOnce = () => chat.page.invoke('chat:complete', { ...request, apiKey: '', messages: [] })
  // A single question does not bring the engine up as a turn does; it fails while no model is
  // loaded. The count of one `/load` below also shows that it set none off.
  await expect(askOnce()).rejects.toThrow('Kilnor 的模型没有加载')

  // Holding the load keeps both turns waiting, so that one can be aborted while the other still
  // depends on the same load.
  practice.wishes.holdAt = 'load'
  const [stopped = '', patient = ''] = await Promise.all([chat.send('Hi', request), chat.send('Hi', request)])
  await expect.poll(state).toMatchObject({ phase: 'loading', own: false })
  await chat.page.invoke('chat:abort', stopped)
  expect((await chat.until(stopped)).at(-1)?.type).toBe('aborted')
  practice.wishes.holdAt = undefined
  const events = await chat.until(patient)
  // The patient turn came before the server was up, so it is told of the start first, and of the
  // load once the server has been asked for it.
  expect([stagesIn(events), textIn(events)]).toEqual([
    ['kilnor-start', 'kilnor-load', 'ready'],
    'Hello from the engine',
  ])
  expect(practice.told('/load')).toHaveLength(1)
  // The ten idle minutes from the settings reach the server as 600 seconds.
  expect(practice.told('server')).toMatchObject([{ args: expect.arrayContaining(['--idle-unload', '600']) }])
  expect(await state()).toMatchObject({
    phase: 'ready',
    modelName: 'its-own-name',
    context: 65_536,
    lastLoadMs: expect.any(Number),
  })
  expect(readFileSync(log, 'utf8')).toMatch(/^\n---- \d{4}.*Z ----\n/)

  // With the model loaded, `ensure` returns before it reports any progress, hence no stages.
  expect(stagesIn(await chat.ask('Again', request))).toEqual([])
  expect(await askOnce()).toBe('Hello from the engine')
  // Three requests have arrived: the patient turn, the second turn and the single question. The
  // aborted turn and the refused first question never got this far.
  expect(practice.told('/v1/chat/completions').map(body => body.experimental_speed_projection)).toEqual([
    true,
    true,
    true,
  ])

  // Unloading leaves the server running, so the phase is idle and not stopped. The first stop then
  // has a server to end, and the second finds none and answers false.
  await ask('unload')
  expect((await state()).phase).toBe('idle')
  expect([await ask('stop'), await ask('stop')]).toEqual([true, false])
  await expect.poll(() => isRunning(practice.told('server')[0]?.pid)).toBe(false)
  expect(await state()).toMatchObject({ phase: 'stopped', error: undefined })
})

test('Ollama and the engine take turns on the graphics card', async () => {
  const practice = await practiceEngine()
  putInPlace(practice)
  const ollama = await startOllama([{ name: 'small' }], 300)
  onTestFinished(ollama.stop)
  const toOllama = { preset: 'ollama', baseURL: `${ollama.origin}/v1`, model: 'small' }
  const { chat, ask, state, request } = await openProgram(practice, {
    providers: [
      service('ollama', toOllama.baseURL),
      service('kilnor', `http://127.0.0.1:${practice.env.TAVRIN_KILNOR_PORT}/v1`),
    ],
  })
  // The turns alternate so that each side has to push the other off the card, in both directions,
  // and the last two rounds do so when both have been loaded before.
  for (const turn of [toOllama, request, toOllama, request]) {
    expect(textIn(await chat.ask('Hi', turn))).toMatch(/^Hello/)
    const onCard = { engine: (await state()).phase === 'ready', ollama: ollama.loaded.size > 0 }
    expect(onCard).toEqual({ engine: turn === request, ollama: turn === toOllama })
  }
  await ask('unload')
  // The warming is deliberately not awaited, so the engine's turn arrives while it is under way.
  // It must still end well, and Ollama must have let go of its model once the turn is over.
  const warming = chat.page.invoke('local:warm', toOllama)
  await chat.ask('Hi', request)
  expect([await warming, ollama.loaded.size]).toEqual([true, 0])

  // A turn and a single question take different ways to the engine, and both must count as work
  // that keeps the model.
  const questions = [
    () => chat.ask('Hi', request).then(textIn),
    () => chat.page.invoke('chat:complete', { ...request, apiKey: '', messages: [] }),
  ]
  for (const question of questions) {
    // The last step of each round gives the card to Ollama, so the engine's model has to be loaded
    // again for the next one.
    await ask('load')
    practice.wishes.holdAt = 'answer'
    const answered = practice.told('/v1/chat/completions').length
    const answer = question()
    // The request must have reached the engine before the warming is tried; earlier, the model
    // might not yet count as answering and would be let go.
    await expect.poll(() => practice.told('/v1/chat/completions')).toHaveLength(answered + 1)
    // `makeRoom` answers false while an answer is being written, so the warming is turned down and
    // the model stays.
    expect([await chat.page.invoke('local:warm', toOllama), (await state()).phase]).toEqual([false, 'ready'])
    practice.wishes.holdAt = undefined
    expect(await answer).toMatch(/^Hello/)
    expect(await chat.page.invoke('local:warm', toOllama)).toBe(true)
  }
})

test('a load that the user stops is no failure of the engine', async () => {
  const practice = await practiceEngine()
  putInPlace(practice)
  const { chat, ask, state, request } = await openProgram(practice)
  // The stop is tried at both places where a load can wait: for the server to start, and for the
  // answer to `/load`. The second round begins with the server that the first one stopped.
  for (const [holdAt, phase] of [
    ['start', 'starting'],
    ['load', 'loading'],
  ]) {
    practice.wishes.holdAt = holdAt
    const waiting = chat.ask('Hi', request)
    await expect.poll(async () => (await state()).phase).toBe(phase)
    expect(await ask('stop')).toBe(true)
    expect((await waiting).at(-1)).toMatchObject({ type: 'error', message: 'Kilnor 的模型没有加载' })
    // The waiting turn ends with an error, but the state keeps none: `assertNotStopped` throws
    // before the model's `error` is set.
    expect(await state()).toMatchObject({ phase: 'stopped', error: undefined, loadError: undefined })
  }
})

/**
 * It breaks off inside a line and names no exception. The message is then made from the exit code
 * and the last line printed, trimmed to `load(`.
 */
const halfTraceback = 'Traceback (most recent call last):\n  File "server.py", line 1\n    load('
// Each row gives a name, the engine's wishes, variables, the expected error and the phase
// afterwards. The phase is idle where the server outlives the failed load, and error where the
// process has died. With a limit of 300 ms the message rounds to 0 minutes, so that row checks
// just a part of the text.
test.for<[string, Partial<Wishes>, Record<string, string>, object, string]>([
  ['refuses', { load: { refuses: 'out of memory' } }, {}, { message: 'Kilnor 没能加载模型：out of memory' }, 'idle'],
  [
    'prints a traceback',
    { load: { raises: "engine exited before it was ready\nthe engine log's last lines:\nCUDA error 2" } },
    {},
    {
      message: 'Kilnor 的引擎没准备好就退出了：CUDA error 2',
      detail: expect.stringMatching(/^RuntimeError: engine.*2$/s),
    },
    'idle',
  ],
  [
    'dies in the middle of one',
    { load: { dies: halfTraceback } },
    {},
    { message: 'Kilnor 停了（退出码 3）：load(' },
    'error',
  ],
  [
    'takes too long',
    { holdAt: 'load' },
    { TAVRIN_KILNOR_LOAD_MS: '300' },
    { message: expect.stringContaining('不等了') },
    'idle',
  ],
])('a turn is told why when the engine %s', async ([, wishes, env, error, phase]) => {
  const practice = await practiceEngine()
  putInPlace(practice)
  Object.assign(practice.wishes, wishes)
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  const { chat, ask, state, request } = await openProgram(practice)
  expect((await chat.ask('Hi', request)).at(-1)).toMatchObject({ type: 'error', kind: 'server', ...error })
  expect(await state()).toMatchObject({ phase, loadError: expect.any(String) })
  // New wishes replace the old ones whole, so neither a hold nor a failure remains. The same
  // program must then load without being opened again, and the old error must be gone.
  practice.wishes = { tag: '' }
  vi.stubEnv('TAVRIN_KILNOR_LOAD_MS', '')
  expect(await ask('load')).toBe(true)
  expect(await state()).toMatchObject({ phase: 'ready', error: undefined, loadError: undefined })
})

test('an engine that is not installed, finds its port taken, or has lost its Python says so', async () => {
  const practice = await practiceEngine()
  const failure = async ({ chat, request }: Awaited<ReturnType<typeof openProgram>>) =>
    (await chat.ask('Hi', request)).at(-1)
  // This program is opened before the engine is put in place, so it finds no record and blames the
  // configuration, not the server.
  expect(await failure(await openProgram(practice))).toMatchObject({
    kind: 'config',
    message: expect.stringContaining('还没有安装好'),
  })
  const dir = putInPlace(practice)
  const program = await openProgram(practice)
  // The stranger holds the port and even answers as a healthy server might. The engine still has
  // to be started, and its exit because of the taken port is what the user is told.
  const stranger = createServer((_, reply) => reply.end('{"status":"ok"}')).listen(
    Number(practice.env.TAVRIN_KILNOR_PORT),
    '127.0.0.1',
  )
  // `close` alone waits for connections that are kept alive, so these are ended as well.
  onTestFinished(() => stranger.close().closeAllConnections())
  expect(await failure(program)).toMatchObject({ message: expect.stringMatching(/^Kilnor 停了（退出码 1）.*in use$/) })
  rmSync(join(dir, '.venv'), { recursive: true })
  expect(await program.ask('start')).toBe(false)
  expect(await program.state()).toMatchObject({ phase: 'error', error: expect.stringContaining('Python 环境不见了') })
})

// `noted` names the process whose id is written down before the program opens, and `ours` tells
// whether the program may treat the running server as its own.
test.for([
  ['an earlier run has left is stopped', 'server', true],
  ['the user has started is left alone', undefined, false],
  ['runs beside a stranger with the noted id is left alone, and the stranger too', 'stranger', false],
] as const)('a server that %s', async ([, noted, ours]) => {
  const practice = await practiceEngine()
  const dir = putInPlace(practice)
  const port = Number(practice.env.TAVRIN_KILNOR_PORT)
  // The path has to contain `serve/server.py`, because `runsServer` recognises a server by that
  // part of its command line.
  const args = [join(dir, 'serve/server.py'), '--config', join(dir, 'kilnor-q2_0.json'), '--port', String(port)]
  const running = { server: spawn('python3', args), stranger: spawn('sleep', ['60']) }
  onTestFinished(() => Object.values(running).forEach(child => void child.kill()))
  // The server must already answer when the program opens, or there would be nothing to find.
  await expect.poll(() => fetch(`http://127.0.0.1:${port}/health`)).toMatchObject({ ok: true })
  const note = join(practice.folder, 'data/kilnor-server.json')
  if (noted) writeFileSync(note, JSON.stringify({ pid: running[noted].pid, port }))

  const { ask, state } = await openProgram(practice)
  // The running server is taken up in every row. A note that names it stays, while one that names
  // the stranger is removed, and the server then counts as the user's.
  await expect
    .poll(async () => ({ ...(await state()), noted: existsSync(note) }))
    .toMatchObject({ phase: 'idle', own: !ours, noted: ours })
  // Loading works on the user's server too, but a stop is carried out just for the one we may end.
  expect([await ask('load'), await ask('stop')]).toEqual([true, ours])
  await expect.poll(() => [isRunning(running.server.pid), isRunning(running.stranger.pid)]).toEqual([!ours, true])
  // One start in all: the program used the server that was there and began none beside it.
  expect(practice.told('server')).toHaveLength(1)
})

// Each row pairs the exception with words its message must contain. Among them are an encoder
// failure without a reason, 600 seconds told as 10 minutes, a log tail with nothing in it, and an
// unknown exception that is passed on as it stands.
test.each([
  [
    'RuntimeError: the vision encoder failed to start: The vision encoder did not start: no DLL',
    '看图组件没能启动：no DLL',
  ],
  ['RuntimeError: the vision encoder did not start', '它一启动就退出了，没说原因'],
  ['OSError: Windows blocked engine.exe', '智能应用控制'],
  ['TimeoutError: did not report READY within 600 seconds', '引擎 10 分钟还没准备好'],
  ["RuntimeError: engine exited before it was ready\r\nthe engine log's last lines:\r\n", '没准备好就退出了，没说原因'],
  ['torch.OutOfMemory', 'Kilnor 没能加载模型：torch.OutOfMemory'],
])('the last traceback is put into words: %s', (exception, words) => {
  // Printed text goes on after the exception, and the parser must not take the dashes or `later`
  // into the message.
  const traceback = (end: string) =>
    `Traceback (most recent call last):\n  File "a.py"\n\n${end}\n${'-'.repeat(40)}\nlater\n`
  // The `KeyError` comes first and must be passed over, since an earlier traceback in the output
  // need not belong to this load.
  const parsed = parsePythonTraceback(traceback('KeyError: 1') + traceback(exception))
  expect(parsed && describeEngineLoadError(parsed)).toContain(words)
})
