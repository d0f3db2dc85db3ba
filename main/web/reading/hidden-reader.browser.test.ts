/*
 * Runs HiddenReader in real hidden pages of a headless desktop, against a practice web server on
 * this computer. Desktop, server and the reader with three places are shared by the tests, so the
 * server's list of requests grows from test to test. Where the order of loads matters, a test
 * makes a reader of its own with a single place.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../../desktop/headless.fixture'
import { type PracticeWeb, startWeb } from '../../../tests/services/web'
import type { PageText } from '../in-page/page-text'
import { baiduResultScript, bingResultScript, ddgResultScript, pageTextScript } from '../page-scripts'
import { HiddenReader, type LoadOptions } from './hidden-reader'

let desktop: Desktop
let web: PracticeWeb
let reader: HiddenReader

beforeAll(async () => {
  ;[desktop, web] = await Promise.all([startDesktop(), startWeb()])
  reader = new HiddenReader(desktop.platform.hidden, 3)
})
afterAll(async () => {
  await desktop.stop()
  web.stop()
})

/**
 * An absolute address in place of a path stays as it is, so lists of paths may also name other
 * hosts.
 */
const read = (path: string, options?: LoadOptions) =>
  reader.loadInHiddenWindow(new URL(path, web.address).href, pageTextScript, options) as Promise<PageText | null>

test('pages are read when their text is there, whatever they do to get in the way', async () => {
  // Seven loads start at once for three places, so some must wait. Promise.all still answers in
  // the order of the calls, which the expected list follows.
  const texts = await Promise.all([
    read('/article'),
    read('/late', { settleMs: 20_000 }),
    read('/moved', { settleMs: 20_000 }),
    read('/never', { timeoutMs: 2000 }),
    read('/dialogs'),
    read('/old-chinese'),
    read('/login', { settleMs: 500 }),
  ])
  // "/never" gives half a page because a load that runs out of time counts as readable. The login
  // text has fewer than 200 characters, so it is asked for again until its 500 ms are over, then
  // returned anyway.
  expect(texts.map(page => page?.text.split('\n')[0])).toEqual([
    '# Lighthouses',
    '# Late news',
    '# Lighthouses',
    '# Half a page',
    '# Behind dialogs',
    '你好，世界。'.repeat(20),
    'Log in to read on',
  ])
  expect(texts[2]?.url).toBe(`${web.address}/article`)
  expect(texts[0]?.text).not.toMatch(/Weather|About us/)
  expect(web.requests).not.toContain('/popup')
})

test('there is nothing to read where no page comes, or one of the program itself', async () => {
  const paths = ['/circle', '/program.zip', '/empty', 'http://127.0.0.1:2/', 'http://app.zivel.localhost/index.html']
  for (const path of paths) expect([path, await read(path, { settleMs: 1000 })]).toEqual([path, null])
})

test('a page that hangs, or a turn that is stopped, leaves its place to the next', async () => {
  const narrow = new HiddenReader(desktop.platform.hidden, 1)
  // The script's promise never settles, so only a time limit or the end of the page can finish a
  // run.
  const load = (path: string, options: LoadOptions) =>
    narrow.loadInHiddenWindow(web.address + path, 'new Promise(() => {})', options)
  const stop = new AbortController()
  const hanging = load('/busy', { timeoutMs: 2000, settleMs: 1000 })
  const endless = load('/never', { signal: stop.signal })
  // The expectation is attached before the abort, else the rejection could come with nobody to
  // handle it. This load still waits for the place and rejects, while the one already running
  // gives null.
  const waiting = expect(load('/article', { signal: stop.signal })).rejects.toThrow('stopped')
  // It has no signal, so the abort leaves it in the queue and it gets the freed place.
  const last = narrow.loadInHiddenWindow(`${web.address}/article`, 'document.title')
  expect(await hanging).toBeNull()
  await vi.waitFor(() => expect(web.requests.at(-1)).toBe('/never'), 20_000)
  stop.abort(new Error('stopped'))
  expect(await endless).toBeNull()
  await waiting
  expect(await last).toBe('Practice')
})

test.each([
  [
    'bing',
    bingResultScript,
    [
      [/^https:\/\/www\.bing\.com\/ck\//, 'Lighthouses of the north', 'May 3, 2024 · Granite towers and their lamps.'],
      [/late$/, 'Late news', 'What happened after dark.'],
    ],
  ],
  [
    'ddg',
    ddgResultScript,
    [
      [/y\.js/, 'Hidden ad', ''],
      [/\/article\?a=1&b=2$/, 'Lighthouses', 'Granite towers.'],
    ],
  ],
  [
    'baidu',
    baiduResultScript,
    [
      [/article$/, '灯塔的历史', '花岗岩建成的灯塔。'],
      [/late$/, '晚间新闻', '晚间新闻 灯塔 亮了。'],
    ],
  ],
] as const)('results are found on a page of %s', async (engine, script, hits) => {
  // The whole list is compared, so an extra hit or another order fails too.
  expect(await reader.loadInHiddenWindow(`${web.address}/${engine}?q=lighthouse`, script)).toEqual(
    hits.map(([url, title, snippet]) => ({ url: expect.stringMatching(url), title, snippet })),
  )
})
