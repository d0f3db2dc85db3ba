/*
 * Runs the manager against real practice servers and watches it through states, process ids and
 * tool names. Where waiting times matter, timers are faked only after the server is up, and just
 * the functions named in `toFake`, so that processes and connections go on in real time. The last
 * test starts no server and checks names alone.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { isRunning } from '../../../tests/program/processes'
import { practiceProgram } from '../../../tests/services/mcp'
import { practiceServer, startServers } from '../mcp.fixture'
import { offeredMcpTools } from './tool-names'

test('a server is started anew only for a change that needs it, and ends when it is switched off', async () => {
  const cfg = practiceProgram('stubborn')
  const { manager, seen } = startServers(cfg)
  const first = await seen()
  // Name, switched-off tools and approval can change while the process runs on, which the same pid
  // proves.
  manager.sync([{ ...cfg, name: 'Notes', off: ['echo'], approval: 'full' }])
  expect((await seen()).pid).toBe(first.pid)
  expect(manager.tools()[0]).toMatchObject({ full: 'mcp__notes__answer', approval: 'full' })

  // A process gets its environment when it starts, so this change needs a new one.
  manager.sync([{ ...cfg, env: { MORE: '1' } }])
  const second = await seen()
  expect(second.pid).not.toBe(first.pid)
  manager.sync([{ ...cfg, enabled: false }])
  // Restarting a server that is switched off must leave it off.
  manager.restart(cfg.id)
  expect([manager.states()[0]?.status, manager.tools()]).toEqual(['off', []])
  // Processes may take a while to end, so this is polled. The first must not have outlived its
  // replacement either.
  await expect.poll(() => [first.pid, second.pid].filter(isRunning)).toEqual([])
})

test('a crashed server comes back three times, whatever happens to others, and again when the user asks', async () => {
  const cfg = practiceProgram()
  const { manager, started, call } = startServers(cfg)
  const status = () => manager.states()[0]?.status
  await started()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // The waits grow by 1500 ms over three tries. The fourth crash gets no further try, so the
  // status is still `error` after a whole minute.
  for (const waitMs of [1500, 3000, 4500, 60_000]) {
    await expect(call('crash')).rejects.toThrow('进程退出了（代码 3）：out of luck')
    // An equal config and a new neighbour must neither start the wait afresh nor reset the count
    // of tries.
    manager.sync([{ ...cfg }, { ...practiceProgram('', `other${waitMs}`), enabled: false }])
    vi.advanceTimersByTime(waitMs - 1)
    expect(manager.states()[0]).toMatchObject({ status: 'error', log: ['out of luck'] })
    vi.advanceTimersByTime(1)
    expect(status()).toBe(waitMs < 60_000 ? 'starting' : 'error')
  }
  manager.restart(cfg.id)
  await call('crash').catch(() => {})
  // Switched off while it would wait for its next try, the server must not be brought back by that
  // timer.
  manager.sync([{ ...cfg, enabled: false }])
  vi.advanceTimersByTime(60_000)
  expect(status()).toBe('off')
})

test('a server whose quiet connection is cut every minute stays at hand', async () => {
  const { until, call } = startServers(await practiceServer('sse'))
  await until(({ status }) => status === 'ready')
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // Five cuts are more than the three tries of the crash test. After a quiet minute the count has
  // to begin again, so 1500 ms, the first wait, is enough in every round.
  for (let minute = 0; minute < 5; minute++) {
    vi.advanceTimersByTime(60_000)
    await expect(call('leave')).rejects.toThrow('连接断开了')
    vi.advanceTimersByTime(1500)
    expect(await call('echo', { text: 'here' })).toBe('here')
  }
})

test('a server that is removed in the middle of its handshake is not tried a second time', async () => {
  // Prints its pid, which ends up in the log, and never answers, so the handshake stays open.
  const script = 'console.error(process.pid); process.stdin.resume()'
  const { manager, until } = startServers({ ...practiceProgram(), args: ['-e', script] })
  const { log } = await until(state => state.log.length > 0)
  const children = () => process.getActiveResourcesInfo().filter(kind => kind === 'ProcessWrap').length
  // Counted while the server runs. A second try would put a new process in its place, and the
  // count wouldn't fall.
  const before = children()
  manager.sync([])
  await expect.poll(() => isRunning(Number(log[0]))).toBe(false)
  await expect.poll(children).toBeLessThan(before)
})

test('new tools are noticed', async () => {
  const { until, call } = startServers(practiceProgram())
  await call('grow')
  await until(({ tools }) => tools.some(({ name }) => name === 'grown'))
})

test('every tool gets a name that model services take, and no two the same', () => {
  const server = (name: string, tools: string[], off?: string[]) => ({
    cfg: { ...practiceProgram('', name), off },
    instructions: '',
    tools: tools.map(tool => ({ name: tool, inputSchema: {}, readOnly: false })),
  })
  // The first two names both become `my_notes`, so the second server gets a 2. `a/b` needs a
  // suffix because `a.b` takes the same form, even though that one is off and not offered. The
  // long name is cut to 44 signs: 15 for `mcp__my_notes__`, those 44 and 5 for the suffix make 64.
  const servers = [
    server(' My Notes! ', ['a.b', 'a/b', 'x'.repeat(80)], ['a.b']),
    server('my_notes', ['add']),
    server('地图', ['搜索', '导航', '天气']),
  ]
  const names = offeredMcpTools(servers).map(({ full }) => full)
  expect(names.join(' ')).toMatch(
    /^mcp__my_notes__a_b_\w{4} mcp__my_notes__x{44}_\w{4} mcp__my_notes2__add (mcp__s\w{4}__)_ \1__\w{4} \1__\w{4}$/,
  )
  expect(new Set(names).size).toBe(6)
})
