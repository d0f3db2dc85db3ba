/*
 * Checks when Nearby puts a question to the user before the model reads an address of this
 * computer or its network, and when it stays quiet. The first two tests call it directly with
 * made-up commands and name lookups, and count the approvals or collect their titles. The last
 * runs the real fetch tool against two local servers, one redirecting to the other. Within a test
 * one Nearby serves all calls, so what was heard, answered or seen outside carries over, and the
 * order of calls matters.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { PageSource } from '../../desktop'
import { settingsDefaults } from '../../shared/settings/settings'
import type { ApprovalRequest } from '../../shared/tools/tool'
import type { ToolRun, Turn } from '../chat'
import type { LocalModels } from '../models'
import type { Program } from '../shell'
import { Nearby } from './nearby'
import { PageCache } from './reading/page-cache'
import type { Web } from './setup'
import { webTools } from './tools'

/**
 * The extra fields are spread last, so they replace whole fields: a test that passes its own
 * request loses the tools flag. Turns without a convId share conversation a, and with it the
 * places heard and the answers given there.
 */
function turnWith(words: string, more: object = {}): Turn {
  return {
    convId: 'a',
    sub: null,
    settings: settingsDefaults,
    request: { tools: true },
    messages: [{ role: 'user', content: words }],
    reading: { full: false, pageChars: 5000, resultChars: 0 },
    signal: new AbortController().signal,
    ...more,
  } as object as Turn
}

/**
 * A page on one of this machine's own addresses needs a question whichever network the address
 * belongs to, so the cases are taken from the machine itself and their number varies with it. IPv6
 * addresses get the brackets a URL needs.
 */
const ownHosts = Object.values(networkInterfaces())
  .flatMap(found => found ?? [])
  .map(({ address, family }) => (family === 'IPv6' ? `[${address}]` : address))

test.each<[address: string, words: string, times: number]>([
  ...ownHosts.map((host): [string, string, number] => [`http://${host}/`, '', 1]),
  ['http://127.0.0.1:8080/', '', 1],
  ['http://2130706433:8080/', '', 1],
  ['http://[::1]:8080/', '', 1],
  ['http://[::ffff:192.168.1.1]/', '', 1],
  ['http://app.localhost/', '', 1],
  ['https://192.168.1.10/', 'Look at 192.168.1.1', 1],
  ['https://192.168.1.10/', '看看192.168.1.10上有什么。', 0],
  ['http://127.0.0.1:8080/', 'Open http://localhost:8080/start', 0],
  ['http://[::ffff:192.168.1.1]:8080/', 'Open http://localhost:8080/start', 1],
  ['http://localhost:3000/', 'Write 3000 words on http://a.test/?from=localhost:3000', 1],
  ['http://localhost:3000/', 'It runs on port 3000.', 0],
  ['http://localhost:3000/', '看看3000端口', 0],
  ['http://127.0.0.1:5173/', '', 0], // a command serves it
  ['https://198.18.0.7/', '', 0], // from a proxy
  ['https://1.1.1.1/', '', 0],
])('%s, after "%s": asked %i times', async (address, words, times) => {
  const server = { command: 'npm run dev', status: 'running', output: () => 'Local: http://localhost:5173/' }
  const nearby = new Nearby({ shellsOf: () => [server] }, { addressesOf: () => [] })
  const approve = vi.fn(async () => true)
  nearby.listen(turnWith(words))
  // A turn with a sub must not count as the user naming a place. If it did, each address here
  // would be open and the cases that expect one question would see none.
  nearby.listen(turnWith(address, { sub: {} })) // the model's own words
  const ask = () => nearby.assertOpen([{ address }], turnWith(words), { approve })
  // Two calls at once may cause only one question: the promise of the answer is stored before it
  // is awaited, so the second call waits for the same one. The third finds it settled.
  await Promise.all([ask(), ask()])
  await ask()
  expect(approve).toHaveBeenCalledTimes(times)
  // In full mode the check returns before it looks at the address, so even a fresh conversation
  // without an answer adds no question.
  const free = turnWith(words, { convId: 'b', request: { wsMode: 'full', wsModeChosen: true } })
  await nearby.assertOpen([{ address }], free, { approve })
  expect(approve).toHaveBeenCalledTimes(times)
})

test('what counts is where an answer came from, also to a part of the page, whatever the name has been before', async () => {
  // Only own.test has an address of its own here. The other names are judged by the from of their
  // source, or count as this computer, like localhost.
  const nearby = new Nearby({ shellsOf: () => [] }, { addressesOf: host => (host === 'own.test' ? ['10.0.0.7'] : []) })
  const [a, wiki] = ['http://a.test:3000', 'http://wiki.test']
  const asked = async (convId: string, ...sources: PageSource[]) => {
    const approve = vi.fn(async (_: ApprovalRequest) => true)
    await nearby.assertOpen(sources, turnWith(`Read ${a} and ${wiki}`, { convId }), { approve })
    return approve.mock.calls.map(([{ title }]) => title)
  }
  const inside = { address: wiki, from: '10.0.0.5' }
  expect(await asked('a', inside, { address: 'http://10.0.0.6' })).toEqual([]) // named, and free to load what it needs
  expect(await asked('a', { address: a, from: '1.2.3.4' }, { address: 'https://cdn.test', from: '1.2.3.5' })).toEqual(
    [],
  )
  // Same name, same conversation, but now the answer comes from 127.0.0.1. Having named it no
  // longer helps after the mark above, so the user is asked.
  expect(await asked('a', { address: a, from: '127.0.0.1' })).toEqual(['打开 a.test:3000'])
  const parts = [{ address: 'http://own.test' }, { address: 'ws://localhost:9' }]
  // The page is outside, so each part is checked by itself, and the title also says which page
  // loaded it.
  expect(await asked('b', { address: a, from: '1.2.3.4' }, ...parts)).toEqual([
    '打开 own.test，a.test 从那里加载了内容',
    '打开 localhost:9，a.test 从那里加载了内容',
  ])
})

test('a redirect leads to no other program of this computer unasked, neither from the cache', async () => {
  const start = async (answer: Parameters<typeof createServer>[1]) => {
    const server = createServer(answer as never).listen(0, '127.0.0.1')
    onTestFinished(() => void server.close())
    // The port is picked by the system, so the address can be read only once the server listens.
    await vi.waitUntil(() => server.listening)
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  }
  const secret = await start((_, response) => void response.end('the key'))
  const named = await start((_, response) => void response.writeHead(302, { location: secret }).end())
  const folder = mkdtempSync(join(tmpdir(), 'pages-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const reader = { loadInHiddenWindow: async () => null }
  const web = {
    reader,
    cache: new PageCache(folder),
    nearby: new Nearby({ shellsOf: () => [] }, { addressesOf: () => [] }),
  } as object as Web
  const program = { platform: { net: { fetch } } } as object as Program
  const read = async (convId: string, allowed: boolean) => {
    const approve = vi.fn(async (_: ApprovalRequest) => allowed)
    // The user names the first server only. The second differs just in its port, which is enough
    // to make it another place.
    const offer = await webTools(program, web, {} as LocalModels).offer(turnWith(`Read ${named}`, { convId }))
    const call = { name: 'fetch_url', args: { url: named }, text: '', approve } as object as ToolRun
    const { text, denied } = (await offer?.run(call)) ?? {}
    return [text?.includes('the key'), denied, approve.mock.calls.map(([{ title }]) => title)]
  }
  const title = `打开 ${new URL(secret).host}`
  expect(await read('a', true)).toEqual([true, undefined, [title]])
  // The yes from the first read is kept for conversation a, so no second question comes.
  expect(await read('a', true)).toEqual([true, undefined, []])
  // Conversation b shares the cache with a but not its answers, so it is asked afresh, and a no
  // keeps the key out of the text.
  expect(await read('b', false)).toEqual([false, true, [title]])
  expect(await read('b', true)).toEqual([false, true, []]) // a no holds, until the user names the place:
  // A named place is let through before the stored answers are consulted, so the old no needn't be
  // deleted.
  web.nearby.hear('b', secret)
  expect(await read('b', true)).toEqual([true, undefined, []])
})
