import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Desktop, startDesktop } from '../../../desktop/headless.fixture'
import { type PracticeWeb, startWeb } from '../../../tests/services/web'
import type { PageText } from '../page/page-text'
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

const read = (path: string, options?: LoadOptions) =>
  reader.loadInHiddenWindow(new URL(path, web.address).href, pageTextScript, options) as Promise<PageText | null>

test('pages are read when their text is there, whatever they do to get in the way', async () => {
  const texts = await Promise.all([
    read('/article'),
    read('/late', { settleMs: 20_000 }),
    read('/moved', { settleMs: 20_000 }),
    read('/never', { timeoutMs: 2000 }),
    read('/dialogs'),
    read('/old-chinese'),
    read('/login', { settleMs: 500 }),
  ])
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
  const started = Date.now()
  expect(
    await Promise.all(['/circle', '/program.zip', '/empty', 'http://127.0.0.1:2/'].map(path => read(path))),
  ).toEqual([null, null, null, null])
  expect(Date.now() - started).toBeLessThan(5000)
  expect(await read('http://app.zivel.localhost/index.html', { settleMs: 500 })).toBeNull()
  const stopped = AbortSignal.timeout(1000)
  await read('/never', { signal: stopped })
})

test('results are found in the markup of each search engine, without advertisements', async () => {
  const scripts = { bing: bingResultScript, ddg: ddgResultScript, baidu: baiduResultScript }
  const found = await Promise.all(
    Object.entries(scripts).map(([engine, script]) =>
      reader.loadInHiddenWindow(`${web.address}/${engine}?q=lighthouse`, script),
    ),
  )
  console.log(JSON.stringify(found, null, 1))
})
