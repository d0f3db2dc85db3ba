/*
 * Checks what web searches and page reads show in the thread, and the geometry of the deck in
 * which the pages lie. The tables pair made-up calls with the three texts that `line` reads back
 * from the drawn step: what is done, on what, and a remark. The deck's pose and grid are reckoned
 * without drawing anything.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ToolPart } from '../../shared/chat/conversation'
import type { FetchMeta, SearchMeta } from '../../shared/workspace'
import { fakeBridge } from '../../tests/fake-bridge'
import { deckGrid, fanPose } from '../content/web/deck-pose'
import { WebReadStep } from '../content/web/WebReadStep'
import { call, line, showCall } from './card.fixture'

// `void` drops the bridge, as Vitest takes a function that a hook returns for its teardown.
beforeEach(() => void fakeBridge())
afterEach(cleanup)

const hit = { title: '', url: 'https://www.a.b/c', snippet: '' }
/**
 * The finished calls below have empty arguments, so the `q` in their lines comes from here.
 */
const search = (meta: Partial<SearchMeta>): SearchMeta => ({ kind: 'search', query: 'q', results: [], ...meta })

// A running search has no results yet and is told from its arguments: a week and `cn` become 近一周 ·
// 中国. Of three sites the first two are named, and 等 stands for the third.
test.each<[ToolPart, string[]]>([
  [
    call('web_search', { query: 'q', recency: 'week', region: 'cn' }, { status: 'running' }),
    ['正在搜索', 'q近一周 · 中国', ''],
  ],
  [call('web_search', {}, { meta: search({ results: [hit, hit] }) }), ['搜索', 'q', '2 个网页']],
  [call('web_search', {}, { meta: search({ results: [hit], server: true }) }), ['搜索', 'q', '官方1 个网页']],
  [call('web_search', {}, { status: 'error', meta: search({ error: 'x' }) }), ['搜索', 'q', '失败']],
  [
    call(
      'web_search',
      {},
      { meta: search({ via: { engine: 'bing', from: 'tavily', why: 'x' }, filters: { sites: ['a', 'b', 'c'] } }) },
    ),
    ['搜索', 'qa、b 等', '必应没有结果'],
  ],
])('%o reads %j', (part, expected) => {
  showCall(part)
  expect(line()).toEqual(expected)
})

/**
 * The id is made of address and meta, so that several parts in one step differ. Two with the same
 * of both would share an id.
 */
const page = (url: string, meta: Partial<FetchMeta> = {}, more: Partial<ToolPart> = {}) =>
  call(
    'fetch_url',
    {},
    { id: url + JSON.stringify(meta), meta: { kind: 'fetch', url: `https://${url}/`, ...meta }, ...more },
  )
/**
 * Reckons 10,000 characters to a page: `pdf(1, 20)` goes from 10,000 to 200,000 of 900,000.
 */
const pdf = (first: number, last: number) =>
  page('a.b', { chars: 9e5, pdf: 85, from: first * 1e4, to: last * 1e4, pages: [first, last] })
const notes = { model: 'm', read: 5000, chars: 800 }
const failure = { model: 'm', error: 'x' }

// Parts with the same address count as one page read in pieces, so three of the PDF give 分 3 段读.
// Lengths of different pages are added, 4,000 and 9,000 to 13k, but 35 and 90 are too few for a
// sum. An expected note of `undefined` means that the first card has no note element at all.
test.each<[ToolPart[], string[], string | undefined]>([
  [[page('www.a.b', { chars: 54_300, from: 12_000, to: 24_000 })], ['阅读', 'a.b', ''], '12–24k / 54k 字'],
  [[pdf(1, 20), pdf(21, 40), pdf(41, 41)], ['阅读', 'a.b', '分 3 段读'], 'PDF · 第 1–20 页 / 85'],
  [[page('a.b', { chars: 4e3 }), page('c.d', { chars: 9e3 })], ['阅读了 2 个网页', 'a.b、c.d', '共 13k 字'], '4k 字'],
  [[page('a.b', { chars: 35 }), page('c.d', { chars: 90 })], ['阅读了 2 个网页', 'a.b、c.d', ''], '35 字'],
  [[page('a.b', {}, { status: 'error' }), page('c.d')], ['阅读了 2 个网页', 'a.b、c.d', '1 个没读到'], '没读到'],
  [
    [page('a.b'), page('c.d', { digest: { model: 'm', reading: true } }, { status: 'running' })],
    ['本机模型正在读', 'c.d', ''],
    undefined,
  ],
  [
    [page('a.b', { chars: 5e3, digest: notes }), page('c.d')],
    ['阅读了 2 个网页', 'a.b、c.d', '本机读过 1 页'],
    '5k 字',
  ],
  [[page('a.b', { digest: failure })], ['阅读', 'a.b', '本机没读成'], undefined],
])('pages %# read %j, the first with the note %s', (parts, expected, note) => {
  render(<WebReadStep parts={parts} />)
  expect(line()).toEqual(expected)
  expect(document.querySelector('.sitecard .site-note')?.textContent).toBe(note)
})

test('a page that the user is asked about has the question in its step', () => {
  const approval = { risk: 'read', title: 'Open localhost:80' } as const
  render(<WebReadStep parts={[page('a.b'), page('c.d', {}, { status: 'waiting', approval })]} />)
  expect(screen.getByRole('region', { name: 'Open localhost:80' }).textContent).toContain('允许')
  expect(line()[2]).toBe('等待确认')
})

// The second call has neither arguments nor an address in its meta, so even the open deck has one
// link for two cards.
test('cards are links only in an open deck, and only where the address is known', () => {
  render(<WebReadStep parts={[page('a.b'), call('fetch_url', '', { id: 'b' })]} />)
  const links = () => [...document.querySelectorAll('a[href]')].map(link => link.getAttribute('href'))
  expect(links()).toEqual([])
  fireEvent.click(screen.getByRole('button', { name: '展开读过的网页' }))
  expect(links()).toEqual(['https://a.b/'])
})

// Not every count has its own look: four pages show three cards, and seven show five.
test('a closed deck shows one, two, three or five cards', () => {
  const shown = [1, 2, 3, 4, 7].map(
    count => Array.from({ length: count }, (_, i) => fanPose(i, count, false)).filter(({ hidden }) => !hidden).length,
  )
  expect(shown).toEqual([1, 2, 3, 3, 5])
})

// The heights follow from rows of 64 px with gaps of 8: twelve cards in two columns make 6 × 64 +
// 5 × 8 = 424. With snippets a row takes 104, which gives 664. The second column comes at a width
// of 460, so two cards need 2 × 64 + 8 = 136 just below it, and 64 from there on.
test.each([
  [700, 12, false, 2, 424],
  [700, 12, true, 2, 664],
  [459, 2, false, 1, 136],
  [460, 2, false, 2, 64],
])(
  '%i px wide, %i cards lie in a grid (snippets: %s) of %i columns, %i px high',
  (width, count, snippets, columns, height) => {
    expect(deckGrid(width, count, snippets)).toMatchObject({ columns, height })
  },
)
