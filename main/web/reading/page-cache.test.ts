/*
 * Checks PageCache by what it answers and by the files it leaves in a temporary folder. Files are
 * written in the background, so tests wait for them before they go on to the disk. A second
 * PageCache on the same folder plays a later start of the program, with empty memory and only the
 * files to go by.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { PageCache } from './page-cache'

const root = mkdtempSync(join(tmpdir(), 'pages-'))
const dir = join(root, 'cache/pages')
// This removes the root as well. The next test can still write, because the cache creates the
// whole path again.
afterEach(() => rmSync(root, { recursive: true, force: true }))

const page = (url: string, text = 'Words') => ({ url, title: 'A page', text })

test('a page is known by both its addresses: for some minutes to the model, for long to its citations', async () => {
  // Only the date is faked: timers and file work must go on as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  const cache = new PageCache(dir)
  // Longer than the 600,000 characters that are kept, so only the copy of the last page read is
  // whole.
  const long = 'x'.repeat(700_000)
  cache.cachePage('https://a.test/old/#part', page('https://a.test/new', long), 'chat')
  for (const address of ['https://a.test/old', 'https://a.test/new/#end']) {
    expect(cache.cachedPage(address)?.text).toBe(long)
  }
  cache.cachePage('https://a.test/short', page('https://a.test/short'), 'chat')
  // A failed page is turned away before anything changes, so the good one stays both in memory and
  // as the last read.
  cache.cachePage('https://a.test/short', { ...page('https://a.test/busy', 'Try again later'), failed: true }, 'chat')
  expect(cache.cachedPage('https://a.test/short')?.text).toBe('Words')
  expect(cache.cachedPage('https://a.test/old')).toBeNull() // the model must not take what is kept for all of it
  expect(cache.cachedPageAnyAge('https://a.test/old')?.text).toHaveLength(600_000)
  // One minute more than a page counts as fresh.
  vi.setSystemTime(Date.now() + 21 * 60_000)
  expect(cache.cachedPage('https://a.test/short')).toBeNull()
  vi.useRealTimers()
  // Two files for the two addresses of the long page and one for the short. Unfinished ones end in
  // ".tmp" and don't count.
  await vi.waitFor(() => expect(readdirSync(dir).filter(name => name.endsWith('.json'))).toHaveLength(3))
  const later = new PageCache(dir)
  expect(later.cachedPage('https://a.test/old')).toBeNull()
  expect(later.cachedPageAnyAge('https://a.test/old')).toMatchObject({ url: 'https://a.test/new', title: 'A page' })
  // Reading it from disk has put it in memory, but with time 0, so it never passes for fresh.
  expect(later.cachedPage('https://a.test/old')).toBeNull()
  // Half a JSON text must count as no page and not throw. It takes a new cache to see this, as the
  // other one answers from memory.
  for (const name of readdirSync(dir)) writeFileSync(join(dir, name), '{"text":')
  expect(new PageCache(dir).cachedPageAnyAge('https://a.test/old')).toBeNull()
})

test('what was read for a chat goes with it', async () => {
  const cache = new PageCache(dir)
  // "b-a" ends like "a": a look at the end of the name alone would drop its file too.
  for (const chat of ['a', 'b', 'b-a']) cache.cachePage(`https://a.test/${chat}`, page(`https://a.test/${chat}`), chat)
  await vi.waitFor(() => expect(readdirSync(dir).filter(name => name.endsWith('.json'))).toHaveLength(3))
  await cache.drop('a')
  // Dropping removes files only, and the first cache still has all three pages in memory.
  const later = new PageCache(dir)
  const known = ['a', 'b', 'b-a'].filter(chat => later.cachedPageAnyAge(`https://a.test/${chat}`))
  expect(known).toEqual(['b', 'b-a'])
})

test('a page that several chats have read is kept as the last of them has seen it', async () => {
  const cache = new PageCache(dir)
  const address = 'https://a.test/news'
  for (const [i, chat] of ['a', 'b'].entries()) {
    cache.cachePage(address, page(address, `Seen by ${chat}`), chat)
    // The first file must be there before the second is begun, since the newest time of change
    // decides.
    await vi.waitFor(() => expect(readdirSync(dir).filter(name => name.endsWith('.json'))).toHaveLength(i + 1))
    await new Promise(resolve => setTimeout(resolve, 20)) // else both may have the same time
  }
  expect(new PageCache(dir).cachedPageAnyAge(address)?.text).toBe('Seen by b')
})

test('of sites that name their pages behind a "#", each page is one of its own', () => {
  const cache = new PageCache(join(root, 'gone\0')) // nothing can be written there
  const [first, second] = ['https://a.test/#/first', 'https://a.test/#!/second']
  cache.cachePage(first, page(first, 'First'), 'chat')
  // A plain "#part" is cut from an address, but these must stay, or the second page would get the
  // text of the first.
  expect(cache.cachedPage(second)).toBeNull()
  cache.cachePage(second, page(second, 'Second'), 'chat')
  expect([first, second].map(address => cache.cachedPageAnyAge(address)?.text)).toEqual(['First', 'Second'])
})

test('a page of this computer is read anew each time: the model may be building it', () => {
  const cache = new PageCache(join(root, 'gone\0'))
  const address = 'http://localhost:5173/start'
  cache.cachePage(address, page(address), 'chat')
  expect(cache.cachedPage(address)).toBeNull()
  expect(cache.cachedPageAnyAge(address)).toMatchObject({ text: 'Words' })
})

test('only the newest pages stay', async () => {
  const cache = new PageCache(join(root, 'gone\0')) // nothing can be written there
  // That makes 25 pages for 24 places, so page 0 has to go.
  for (let i = 0; i <= 24; i++) cache.cachePage(`https://a.test/${i}`, page(`https://a.test/${i}`), 'chat')
  expect([0, 1, 24].map(i => cache.cachedPage(`https://a.test/${i}`) !== null)).toEqual([false, true, true])

  mkdirSync(dir, { recursive: true })
  for (let i = 0; i <= 400; i++) writeFileSync(join(dir, `${i}.json`), '')
  // One second after 1970 makes this the oldest of the 401 files, however fast the others were
  // written.
  utimesSync(join(dir, '7.json'), 1, 1)
  await new PageCache(dir).prunePageCache()
  expect(readdirSync(dir)).toHaveLength(400)
  expect(readdirSync(dir)).not.toContain('7.json')
})
