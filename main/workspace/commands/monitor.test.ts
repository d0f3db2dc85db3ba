/*
 * Runs monitors from the tool call to the closing note, against real shells, a local WebSocket
 * server and, for the time limits, a made-up source under fake timers. A CommandTurn collects the
 * tasks, cards and notes, and the expectations read them there. Where real time passes, until
 * waits for the notes to arrive; under fake timers the clock is moved by hand.
 */
import { mkdtempSync, realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocket as Socket } from 'undici'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocketServer } from 'ws'
import type { ApprovalRequest } from '../../../shared/tools/tool'
import { lacks } from '../../../tests/lacks'
import { enginesFromPackages } from '../../safety/engines.fixture'
import { OwnFiles } from '../own-files'
import { CommandTurn, until } from './command.fixture'
import { startMonitor } from './monitor'
import { runMonitorTool } from './monitor-tool'

// Runs after a failed test too, so that fake time can't leak into tests that wait for real.
afterEach(() => void vi.useRealTimers())

/** The tool with a user who says yes. */
enginesFromPackages()

/**
 * Each question is kept in asked and approved: push returns the new length, which is above zero.
 * The task context comes from the turn, so two sets made for one turn share its notes and tasks.
 */
function monitors(turn: CommandTurn, mode: 'ask' | 'auto' = 'ask') {
  const asked: ApprovalRequest[] = []
  const own = new OwnFiles()
  const run = (args: Record<string, unknown>) =>
    runMonitorTool(args, {
      mode,
      roots: ['/tmp'],
      commands: true,
      own,
      registry: turn.registry,
      task: turn.context,
      openSocket: async (url, protocols) => new Socket(url, protocols) as WebSocket,
      isOpen: async url => !url.endsWith('/private'),
      approve: async question => asked.push(question) > 0,
    })
  return { asked, own, run }
}

test.skipIf(lacks.shell)('each line of a command is an event, lines close together are one', async () => {
  const turn = new CommandTurn()
  // The 40 lines come at once and make one event. The sleep outlasts the 200 ms of a batch, so the
  // event is out before the exit. What goes to stderr is no event, but it shows in the end note
  // because the exit code isn't 0.
  const { text } = await monitors(turn).run({ description: 'x', command: 'seq 40; sleep 0.5; echo 错 >&2; exit 4' })
  expect(text).toMatch(/^Monitor started — task m\w{8}\. Each line its command writes.*after 5 min/)
  await until(() => turn.notes.length === 2)
  const [event, end] = turn.notes
  expect(event).toMatchObject({ kind: 'event', task: 'monitor', text: expect.stringMatching(/^1\n2\n.*\n40$/s) })
  expect(end).toMatchObject({
    kind: 'failed',
    code: 4,
    text: expect.stringMatching(/\(exit code 4\) after 1 event.*\n错$/s),
  })
  expect(turn.cards.at(-1)).toMatchObject({ monitor: { events: 1 }, exitCode: 4, bg: { running: false } })
})

test('a socket can be watched, and one that does not open leaves nothing behind', async () => {
  // Port 0 lets the system pick a free one, which is read back from the server's address.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  await new Promise(resolve => server.once('listening', resolve))
  const url = `ws://127.0.0.1:${(server.address() as { port: number }).port}/`
  // Both messages fall into one batch, hence a single event of two lines; the binary one is only
  // described. The close comes after 300 ms, later than the batch, with code 1000, which counts as
  // done.
  server.on('connection', socket => {
    socket.send('up')
    socket.send(Uint8Array.of(1, 2, 3))
    setTimeout(() => socket.close(1000), 300)
  })
  const turn = new CommandTurn()
  const { run } = monitors(turn)
  expect(await run({ description: 'x', ws: { url } })).toMatchObject({ ok: true })
  await until(() => turn.notes.length === 2)
  expect(turn.notes).toMatchObject([
    { kind: 'event', text: 'up\n[binary frame, 3 bytes]' },
    { kind: 'done', code: 1000, text: expect.stringContaining('(the socket closed, code 1000) after 1 event(s).') },
  ])
  // Nothing listens at the URL any more, so the next attempt fails while opening.
  server.close()
  // The ended monitor is still listed; emptying the list lets the last expectation show that
  // failed starts add no task.
  turn.tasks.length = 0
  const failed = await run({ description: 'x', ws: { url } })
  expect(failed).toMatchObject({
    ok: false,
    text: expect.stringContaining("can't open the WebSocket"),
    meta: { kind: 'cmd' },
  })
  expect(await run({ description: 'x', ws: { url: 'ws://127.0.0.1:1' } })).toMatchObject({ ok: false }) // never tried
  expect([turn.tasks, turn.notes.length]).toEqual([[], 2])
})

test.skipIf(lacks.shell)('what is asked, and what is no monitor', async () => {
  const turn = new CommandTurn()
  const auto = monitors(turn, 'auto')
  await auto.run({ description: 'x', command: 'true' })
  expect(auto.asked).toEqual([])
  await auto.run({ description: 'x', command: 'rm x; true' })
  expect(auto.asked).toMatchObject([{ risk: 'command', detail: 'rm x; true' }])
  // The real path is taken since the temporary folder may be a symbolic link, and the recorded
  // path is compared as text.
  const script = join(realpathSync(mkdtempSync(join(tmpdir(), 'monitor-'))), 'a.py')
  await auto.run({ description: 'x', command: `echo 'import os' > ${script}` })
  expect([...auto.own.paths]).toContain(script)
  // In auto mode the open address goes through without a question and the private one is asked
  // about. Neither has to connect for that.
  for (const path of ['', '/private']) await auto.run({ description: 'x', ws: { url: `ws://127.0.0.1:1${path}` } })
  expect(auto.asked.slice(1)).toMatchObject([{ detail: 'ws://127.0.0.1:1/private' }])
  // Neither source, both sources, and a URL that is no WebSocket address.
  for (const source of [{}, { command: 'true', ws: { url: 'wss://a.b' } }, { ws: { url: 'http://a.b' } }]) {
    expect(await auto.run({ description: 'x', ...source })).toMatchObject({ ok: false })
  }
  const ask = monitors(turn, 'ask')
  await ask.run({ description: 'x', ws: { url: 'ws://127.0.0.1:1', protocols: ['b'] } })
  const detail = 'ws://127.0.0.1:1\nb'
  expect(ask.asked).toMatchObject([{ detail, scope: expect.stringContaining(detail) }]) // not for all commands
})

test('a monitor that never stops talking is stopped, and one that nobody stops runs out of time', async () => {
  vi.useFakeTimers()
  const watch = async (timeoutMs: number, everyMs: number) => {
    const turn = new CommandTurn()
    const options = { description: 'logs', cwd: '/tmp', timeoutMs }
    // Replaced at once, as a Promise runs its executor synchronously, so the source below gets the
    // real stop.
    let stop = () => {}
    const ended = new Promise<null>(resolve => {
      stop = () => resolve(null)
    })
    // A source that repeats one line until it is stopped. Its ended gives null, as there is no
    // exit code.
    await startMonitor(turn.registry, turn.context, options, onLine => {
      const lines = setInterval(onLine, everyMs, 'line')
      void ended.then(() => clearInterval(lines))
      return { command: 'x', isSocket: false, ended, output: () => '', written: () => 0, stop }
    })
    await vi.advanceTimersByTimeAsync(200_000)
    return turn.notes
  }
  const busy = await watch(900_000, 500)
  expect(busy).toHaveLength(31)
  expect(busy.at(-1)).toMatchObject({ kind: 'stopped', text: expect.stringContaining('more than 30 events a minute') })
  // Lines at 60 s and 120 s give two events; the limit of 150 s comes before a third. Its 2.5
  // minutes are rounded to 3.
  const calm = await watch(150_000, 60_000)
  expect(calm.map(({ kind }) => kind)).toEqual(['event', 'event', 'done'])
  expect(calm.at(-1)?.text).toContain('ran out of time after 3 min (2 event(s))')
})
