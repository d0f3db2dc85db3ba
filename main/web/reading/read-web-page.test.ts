/*
 * Reads pages of a practice server through readWebPage, with a made-up browser and PDF reader but
 * real downloads. The result tells which road was taken: the title "Seen" comes from the browser,
 * "Read from" from the PDF reader, and others from a plain download.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { textOfHtml, titleOfHtml } from '../../../shared/formats/html-text'
import { type PracticeWeb, startWeb } from '../../../tests/services/web'
import { type ReadingRoads, readWebPage } from './read-web-page'

let web: PracticeWeb

beforeAll(async () => {
  web = await startWeb()
})
afterAll(() => web.stop())

/** A browser that sees only what is given. */
function read(path: string, seen = ''): Promise<object> {
  const url = new URL(path, web.address).href
  const roads: ReadingRoads = {
    // The plain fetch knows no timeoutMs and ignores it.
    fetch: (address, o) => fetch(address, o as RequestInit),
    reader: { loadInHiddenWindow: async () => (seen ? { url: `${url}#end`, title: 'Seen', text: seen } : null) },
    // One marker line in each language, which makes two pages. The title has to come from the line
    // after the first marker.
    readDoc: async name => `--- Page 1 ---\nRead from ${name}\n\n--- 第 2 页 ---\nEnd`,
    signal: new AbortController().signal,
  }
  return readWebPage(url, roads)
}

/**
 * 120 characters, above the 50 that a page from the browser needs to be accepted.
 */
const long = 'Some words. '.repeat(10)

// Rows with long text that still don't end as "Seen" show that the browser was passed over. "Log
// in" is too short, so that page is downloaded.
test.each([
  ['/article', long, { url: '/article#end', title: 'Seen', text: long }],
  ['/landing.pdf', long, { url: '/landing.pdf#end', title: 'Seen', text: long }],
  [
    '/report.pdf',
    long,
    { url: '/report.pdf', title: 'Read from report.pdf', text: expect.stringMatching(/^---/), pdf: 2 },
  ],
  ['/report', '', { url: '/report', title: 'Read from report.pdf', text: expect.stringMatching(/^---/), pdf: 2 }],
  ['/download', '', { url: '/download', title: 'Read from download.pdf', text: expect.anything(), pdf: 2 }],
  ['/login', 'Log in', { url: '/login', title: 'Practice', text: expect.stringMatching(/Log in to read on Members/) }],
  ['/old-chinese', '', { url: '/old-chinese', title: 'GB', text: expect.stringContaining('你好，世界。你好') }],
  ['/old-chinese.txt', long, { url: '/old-chinese.txt', title: '127.0.0.1', text: '你好，世界。' }],
  ['/browsers-only.txt', long, { url: '/browsers-only.txt', title: '127.0.0.1', text: 'Hi' }],
  ['/table.csv', long, { url: '/table.csv', title: '127.0.0.1', text: 'city,people\nOslo,717710\n' }],
])('%s', async (path, seen, page) => {
  expect(await read(path, seen)).toEqual({ ...page, url: web.address + page.url })
})

test.each([
  ['nowhere', '无效的网址'],
  ['file:///etc/passwd', '只支持 http/https 网址'],
  ['/missing', 'HTTP 404'],
  ['/huge.pdf', '这个 PDF 太大了（70 MB），没有读'],
  ['/endless.pdf', '这个 PDF 太大了（> 60 MB），没有读'],
  ['/program.zip', '这个地址给的不是文字'],
  ['/picture.png', '这个地址给的不是文字'],
])('%s fails', async (address, message) => {
  // "nowhere" goes in directly, since read() would make it a valid address of the server. Empty
  // roads will do, as the address is checked first.
  await expect(address === 'nowhere' ? readWebPage(address, {} as ReadingRoads) : read(address)).rejects.toThrow(
    message,
  )
})

test('a page that is broken on purpose takes no time', () => {
  for (const piece of ['<', '<script ', '<title ', '<script></script ', '<style></style>']) {
    // If each start searched the rest of the text for its end, the time would grow with the square
    // of the length.
    const html = `${piece.repeat(200_000)}>`
    // Time of the processor, so that waiting for other programs doesn't count.
    const before = process.cpuUsage()
    expect(titleOfHtml(html) + textOfHtml(html)).not.toContain('<')
    expect(process.cpuUsage(before).user).toBeLessThan(2_000_000) // µs
  }
  // A tag ends at its first ">", even within quotes, so one quote and bracket remain. The style
  // that is never closed swallows the "d".
  expect(textOfHtml('a <b title=">">b</b><SCRIPT>x</SCRIPT > &lt;c <style>d')).toBe('a ">b <c')
})
