/*
 * Drives both web tools through runWebTool, with the network replaced by stubs in the context. The
 * helper call builds a run and a context in which a search echoes what it was asked and a page is
 * a long text of known length; a test overrides the parts it is about. The expected numbers follow
 * from these texts, so a change to them shifts offsets and totals further down.
 */
import { expect, test, vi } from 'vitest'
import { settingsDefaults } from '../../shared/settings/settings'
import type { FetchMeta, WebPage } from '../../shared/workspace'
import type { ToolRun } from '../chat'
import { runWebTool } from './run-web-tool'
import type { WebToolContext } from './web-tool'
import { webToolDefs } from './web-tool-defs'

const url = 'https://a.test/'
const page = (text: string, pdf?: number): WebPage => ({ url, title: 'A', text, ...(pdf && { pdf }) })
/**
 * Each paragraph has 90 characters of filler after its number, 103 to 105 in all. Joined by blank
 * lines the 300 come to 31,988 characters, well over one part of 14,000.
 */
const paragraphs = Array.from({ length: 300 }, (_, i) => `Paragraph ${i}. ${'The lamp was lit. '.repeat(5)}`)
/**
 * The same paragraphs as 30 pages of ten, each under a marker line; joined by blank lines they
 * make the 32,189 characters expected below.
 */
const book = Array.from(
  { length: 30 },
  (_, i) => `--- Page ${i + 1} ---\n${paragraphs.slice(i * 10, i * 10 + 10).join('\n')}`,
)

/**
 * Arguments given as a string stand for a call whose JSON was cut short: args is then null, and
 * runWebTool has to find the query or address in the raw text.
 */
function call(name: string, args: object | string, context: Partial<WebToolContext> = {}) {
  const text = typeof args === 'string' ? args : JSON.stringify(args)
  return runWebTool({ name, text, args: typeof args === 'string' ? null : args } as ToolRun, {
    settings: settingsDefaults.webSearch,
    reading: { full: true, pageChars: 14_000, resultChars: 0 },
    signal: new AbortController().signal,
    // The query returns as the title and the count as the snippet, so the text of a result shows
    // what reached the search.
    search: async ({ query, filters }) => ({
      engine: 'bing',
      hits: [{ title: query, url, snippet: `${filters?.count}` }],
    }),
    getPage: async () => page(paragraphs.join('\n\n')),
    reader: null,
    show: () => {},
    ...context,
  })
}

const brief = { reading: { full: false, pageChars: 14_000, resultChars: 0 } }

test('a search gives numbered results, and a card with its limits', async () => {
  // No count was asked for, so the 10 in the snippet is the usual one and is missing from filters,
  // while "uk" arrives there as GB.
  expect(await call('web_search', { q: 'lamps', region: 'uk' })).toEqual({
    ok: true,
    text: `[1] lamps\nURL: ${url}\n10`,
    meta: {
      kind: 'search',
      query: 'lamps',
      results: [{ title: 'lamps', url, snippet: '10' }],
      filters: { region: 'GB' },
    },
  })
  // The JSON breaks off inside the string, and what stands before the break is still searched for.
  expect((await call('web_search', '{"query": "lamps of the nor', brief)).text).toBe(
    `[1] lamps of the nor\nURL: ${url}\n6`,
  )
  expect(await call('web_search', {})).toMatchObject({
    text: 'Error: 缺少搜索关键词',
    meta: { query: '', results: [] },
  })
  const search = async () => {
    throw new Error('offline')
  }
  expect(await call('web_search', { query: 'x' }, { search })).toMatchObject({
    ok: false,
    meta: { query: 'x', error: 'offline' },
  })
})

test('a long document is read on from part to part, without a gap', async () => {
  const text = book.join('\n\n')
  const getPage = async () => page(text, 30)
  const parts: string[] = []
  let meta: FetchMeta = { kind: 'fetch', url, to: 0 }
  // Each round asks for the offset at which the last part ended, and the loop ends once a part
  // reaches the end of the text.
  while (meta.to !== text.length) {
    const result = await call('fetch_url', { url, offset: meta.to }, { getPage })
    meta = result.meta as FetchMeta
    expect(result.text).toContain(text.slice(meta.from, meta.to).trim())
    // The head of this document fills three lines, so index 3 is the note on the part.
    parts.push(`${meta.pages?.join('–')} ${result.text.split('\n')[3]}`)
  }
  // Two parts of 14,000 characters hold at most 28,000 of the 32,189, so a third is needed.
  expect(parts).toHaveLength(3)
  expect(parts[0]).toMatch(
    /^1–13 \[Tavrin: a long document — this part is characters 0–13,\d{3} of 32,189 \(pages 1–13 of 30\)\. To read on, call fetch_url with this URL and "offset": 13\d{3}\.\]$/,
  )
  expect(parts[2]).toMatch(/–30 \[Tavrin: the last part — /)
  // An offset far past the end is cut down to the length of the text, which gives the note instead
  // of an empty part.
  const past = await call('fetch_url', { url, offset: 9e9 }, { getPage })
  expect(past.text).toMatch(/\[Tavrin: the page has 32,189 characters; there is nothing after offset 32189\.\]$/)
})

test('elsewhere the start of a page has to do', async () => {
  // Without full the offset is ignored, and the text starts at paragraph 0 again.
  const { text, meta } = await call('fetch_url', { url, offset: 20_000 }, brief)
  expect(text).toMatch(
    /^Title: A\nURL: https:\/\/a.test\/\n\nParagraph 0\..*\n…\(truncated: the first 13,\d{3} of 3\d,\d{3} characters\)$/s,
  )
  expect(meta).toMatchObject({ from: 0 })
  expect(await call('fetch_url', { url }, { ...brief, getPage: async () => page('') })).toEqual({
    ok: true,
    text: `Title: A\nURL: ${url}`,
    meta: { kind: 'fetch', url, title: 'A', chars: 0 },
  })
})

test('notes stand in for a long page, unless it is wanted itself or nobody can take them', async () => {
  // It claims to have read 100 characters fewer than it was given. From offset 1000 that is 30,888
  // of 30,988, so the part ends at 31,888 and the note must say where to go on.
  const read = vi.fn(async (part: WebPage) => ({
    text: '- The lamp',
    read: part.text.length - 100,
    usage: null,
    ms: 1,
  }))
  const show = vi.fn()
  const helped = { reader: { model: 'qwen', read, warm: () => {} }, show }
  const { text, meta } = await call('fetch_url', { url, focus: 'lamps', offset: 1000 }, helped)
  expect(read.mock.lastCall).toMatchObject([{ url }, 'lamps', {}])
  expect(text).toMatch(/\(qwen\) read this page .* It read characters 1,000–.*"offset": \d+\..*\n\n- The lamp$/s)
  expect(meta).toMatchObject({ from: 1000, digest: { model: 'qwen', chars: 10 } })
  expect(show).toHaveBeenCalledWith(expect.objectContaining({ digest: { model: 'qwen', reading: true } }))

  read.mockClear()
  // The string 'true' counts like the boolean, as models write either.
  expect((await call('fetch_url', { url, raw: 'true' }, helped)).text).toContain('Paragraph 0')
  expect((await call('fetch_url', { url }, { ...helped, getPage: async () => page('Short') })).text).toContain('Short')
  expect(read).not.toHaveBeenCalled()
  // A reader that fails does not fail the call: the page itself is given, and digest carries the
  // reason.
  read.mockRejectedValueOnce(new Error('too late'))
  const failed = await call('fetch_url', { url }, helped)
  expect(failed).toMatchObject({ ok: true, meta: { digest: { model: 'qwen', error: 'too late' } } })
  expect(failed.text).toContain('Paragraph 0')
})

test('the model is told only of what it can use', () => {
  const fetchTool = (notes: boolean, full: boolean, browser = false) =>
    webToolDefs({ notes, full, results: 6, browser })[1]?.function
  // The names of the arguments that the definition offers; an argument that would have no effect
  // must not be among them.
  const fetchDef = (notes: boolean, full: boolean) => Object.keys(fetchTool(notes, full)?.parameters.properties ?? {})
  expect([fetchDef(false, false), fetchDef(true, false), fetchDef(true, true)]).toEqual([
    ['url'],
    ['url', 'focus', 'raw'],
    ['url', 'focus', 'raw', 'offset'],
  ])
  const speaksOfBrowser = [false, true].map(browser =>
    fetchTool(false, false, browser)?.description.includes('browser'),
  )
  expect(speaksOfBrowser).toEqual([false, true])
})
