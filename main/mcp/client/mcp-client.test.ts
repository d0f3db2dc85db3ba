/*
 * Runs the client against real processes and local web servers, through `startServers`, which
 * hands out the calls used here. The practice server takes its habits from a string such as "http
 * modern locked", and reports through `seen` what has reached it. The tests cover each era's
 * greeting, the words of failures, the limits on tool lists, headers, and recovery from a lost
 * session or a restart. The last ones repeat the basics with the protocol's reference server.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer as createWebServer } from 'node:http'
import { type AddressInfo, createServer } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { McpAddress } from '../../../shared/settings/settings'
import { practiceProgram, referenceProgram, startPracticeAddress } from '../../../tests/services/mcp'
import { practiceServer, startServers } from '../mcp.fixture'

test.each([
  ['banner', 'legacy', '2025-11-25'],
  ['deaf', 'legacy', '2025-11-25'],
  ['strict', 'legacy', '2025-11-25'],
  ['modern', 'modern', '2026-07-28'],
  ['http', 'legacy', '2025-11-25'],
  ['http modern', 'modern', '2026-07-28'],
  ['sse', 'sse', '2024-11-05'],
])('a server that is "%s" is spoken to in the %s era', async (habits, era, version) => {
  const { started, call, seen } = startServers(await practiceServer(habits))
  // Both lines come from stdout and are no messages: `42` is valid JSON, but not an object, so it
  // is kept in the log as well.
  const log = habits === 'banner' ? ['[stdout] Practice server 1.0', '[stdout] 42'] : []
  expect(await started()).toMatchObject({ status: 'ready', era, version, server: { name: 'practice' }, log })

  const progress: string[] = []
  // 900,000 bytes in UTF-8, three for each character, so that a long answer has to be put together
  // from pieces without breaking a character.
  const long = '长'.repeat(300_000)
  // Both calls are under way at once, and each has to get its own answer.
  expect(await Promise.all([call('work', {}, { progress }), call('echo', { text: long })])).toEqual(['worked', long])
  expect(progress).toEqual(['1/2', '2/2'])
  // Requests from the server to the client: a ping is answered, and one for roots gets -32601,
  // JSON-RPC's "method not found". They arrive at their own time, hence the poll.
  await expect.poll(async () => (await seen()).seen).toEqual(expect.arrayContaining(['ping: ok', 'roots: -32601']))
  // Only `legacyReady` sends this notification; a modern server is done after "discover".
  expect((await seen()).seen.includes('notifications/initialized')).toBe(era !== 'modern')

  const stop = new AbortController()
  const hanging = call('hang', {}, { signal: stop.signal })
  // Aborting before the server has the call would not show that a running one can be cancelled.
  await expect.poll(async () => (await seen()).seen).toContain('hang')
  stop.abort()
  await expect(hanging).rejects.toHaveProperty('name', 'AbortError')
  if (habits !== 'http modern') await expect.poll(async () => (await seen()).seen).toContain('notifications/cancelled')
})

test.each([
  ['future', '这个服务只支持协议 2031-01-01'],
  ['http future', /2031|Unsupported/],
  ['ancient', '这个服务的协议版本是 2023-01-01'],
  ['http locked', '服务需要授权（401）'],
  ['sse astray', '服务没有给出发送消息的地址'],
])('a server that is "%s" fails, and says why', async (habits, error) => {
  // `toMatch` takes a string as a part of the message, so these entries leave out what follows.
  expect((await startServers(await practiceServer(habits)).started()).error).toMatch(error)
})

// The messages are compared whole. Of the output, up to three last lines are joined with " / ", as
// in "no / key". Stack lines and the version line of Node.js are dropped. When npm has the last
// word and nobody else wrote anything, its first line with a reason is taken: "npm error code
// E404" is passed over for "npm error 404 Not Found - x".
test.each([
  [{ command: 'no-such-program' }, '没有找到命令「no-such-program」'],
  [{ command: ' ' }, '没有填写要运行的命令'],
  [{ args: ['-e', 'console.error("\\x1b[31mno\\nkey"); process.exit(2)'] }, '进程退出了（代码 2）：no / key'],
  [{ args: ['/no/such.js'] }, "进程退出了（代码 1）：Error: Cannot find module '/no/such.js'"],
  [
    {
      args: [
        '-e',
        'console.error("npm error code E404\\nnpm error 404 Not Found - x\\nnpm error 404\\nnpm error A log"); process.exit(1)',
      ],
    },
    '进程退出了（代码 1）：npm error 404 Not Found - x',
  ],
  [{ transport: 'http', url: 'localhost:80' }, '地址要以 http:// 或 https:// 开头'],
  [
    { transport: 'http', url: 'http://localhost:9', headers: { 'X-Key': '密钥' } },
    '请求头「x-key」里有中文或其他不能用的字符',
  ],
] as const)('the entry %j fails, and says why', async (fields, error) => {
  // The fields replace those of the practice program, so an entry with only `args` still runs its
  // command.
  expect((await startServers(Object.assign(practiceProgram(), fields)).started()).error).toBe(error)
})

// Neither status is among those that lead on to SSE (400, 404, 405), so the error of the
// streamable channel is what the user sees. The redirect is reported with its target, and the page
// is reduced to its text.
test.each([
  [301, '', /请求被转到了 http:\/\/127.0.0.1:\d+/],
  [502, '<html><head><title>Bad</title></head>\n<h1>Gateway</h1></html>', /^HTTP 502: Bad Gateway$/],
])('behind a proxy that answers %i, a server fails in words that help', async (status, page, error) => {
  const cfg = (await practiceServer('http locked')) as McpAddress
  const proxy = createWebServer((_, reply) => reply.writeHead(status, { location: cfg.url }).end(page))
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void proxy.close())
  const url = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}/mcp`
  expect((await startServers({ ...cfg, url, headers: { Authorization: 'Bearer open' } }).started()).error).toMatch(
    error,
  )
})

test('tools are read for 30 pages, without the entries that are none and those that can’t be called', async () => {
  const { tools } = await startServers(practiceProgram('pages')).started()
  expect(tools.map(({ name }) => name)).toEqual(Array.from({ length: 30 }, (_, page) => `page${page}`))
  const { manager, started } = startServers(practiceProgram('countless'))
  await started()
  // Counts distinct full names: 2000 is the most that `listTools` keeps, and no two tools may
  // share a name.
  expect(new Set(manager.tools().map(({ full }) => full)).size).toBe(2000)
})

test('keys come from the environment, and arguments travel as headers where a tool asks for it', async () => {
  vi.stubEnv('PRACTICE_KEY', 'open')
  onTestFinished(() => void vi.unstubAllEnvs())
  const cfg = await practiceServer('http modern locked')
  const { started, call } = startServers({
    ...cfg,
    headers: { Authorization: `Bearer \${PRACTICE_KEY}` },
  } as McpAddress)
  expect((await started()).tools.map(({ name }) => name)).not.toContain('misroute')
  // A header can't carry 北京 as it is, so the value is the Base64 of its UTF-8 bytes between
  // markers.
  expect(JSON.parse(await call('route', { place: { city: '北京' } }))).toMatchObject({
    'mcp-method': 'tools/call',
    'mcp-name': 'route',
    'mcp-param-city': '=?base64?5YyX5Lqs?=',
  })
})

test('a session that the server has forgotten is begun anew, and ended at the stop', async () => {
  const { cfg, nextLine, stop } = await startPracticeAddress('http')
  onTestFinished(stop)
  const { manager, call } = startServers(cfg)
  await call('forget')
  const texts = ['one', 'two', 'three']
  // All three calls meet the forgotten session together, and each still has to return its own
  // text.
  expect(await Promise.all(texts.map(text => call('echo', { text })))).toEqual(texts)
  await manager.stopAll()
  expect(await nextLine()).toBe('ended')
})

/** The reference server listens where it is told to. `restart` gives it no memory of before. */
async function referenceAddress(transport: string, path: string) {
  // Borrows a free port from the system. It is read before the close, since a closed server has no
  // address, and the close is awaited so that the reference server can take the port.
  const probe = createServer().listen(0)
  const { port } = probe.address() as AddressInfo
  await once(probe.close(), 'close')
  const { command, args } = referenceProgram('everything', transport)
  const start = async () => {
    const child = spawn(command, args, { env: { PORT: String(port) }, stdio: ['ignore', 'ignore', 'pipe'] })
    onTestFinished(() => void child.kill())
    // The server counts as started once its stderr mentions the port.
    await new Promise(resolve => child.stderr.on('data', text => String(text).includes(`${port}`) && resolve(null)))
    return child
  }
  let child = await start()
  const url = `http://localhost:${port}${path}`
  return {
    cfg: { id: 'a', name: 'a', enabled: true, transport: 'http', url } satisfies McpAddress,
    async restart() {
      child.kill()
      // The port is free for the next process only after this one has exited.
      await once(child, 'exit')
      child = await start()
    },
  }
}

test('a server that was restarted is greeted anew, within the first call', async () => {
  const { cfg, restart } = await referenceAddress('streamableHttp', '/mcp')
  const { started, call } = startServers(cfg)
  const { since } = await started()
  // A wrong argument gives a result that tells of an error, not a rejected call.
  await expect(call('get-sum', { a: 'two' })).resolves.toContain('rror')
  await restart()
  expect(await call('get-sum', { a: 2, b: 40 })).toContain('42')
  // `since` is unchanged, so the new greeting did not count as a new start.
  expect((await started()).since).toBe(since)
})

test.each([
  ['stdio', '', 'legacy'],
  ['streamableHttp', '/mcp', 'legacy'],
  ['sse', '/sse', 'sse'],
])("the protocol's reference server works over %s", async (transport, path, era) => {
  // The address carries no `sse` flag, so the SSE case also goes through the failed streamable
  // attempt first.
  const { started, call } = startServers(
    path ? (await referenceAddress(transport, path)).cfg : referenceProgram('everything'),
  )
  expect(await started()).toMatchObject({ status: 'ready', era })
  expect(await call('get-sum', { a: 2, b: 40 })).toContain('42')
  const progress: string[] = []
  await call('trigger-long-running-operation', { duration: 0.1, steps: 2 }, { progress })
  expect(progress).toEqual(['1/2', '2/2'])
})
