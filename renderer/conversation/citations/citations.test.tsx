/*
 * Tests the way from a link to its evidence: the sentence before it, the lookup, the excerpt, the
 * collected sources, and the two components that show the result. The helpers are called directly,
 * while the components run against a fake bridge that answers the passage calls. lookupPassage
 * keeps its answers in a map of its module that outlives a single test, so the tests that look up
 * passages each use addresses of their own.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { PassageMatch } from '../../../shared/channels/web'
import type { MessagePart } from '../../../shared/chat/conversation'
import { fakeBridge } from '../../../tests/fake-bridge'
import { markdownBlocks, markdownHtml } from '../../content/markdown/renderer'
import { call, showCall } from '../card.fixture'
import { CitationCard } from './CitationCard'
import { CitationCheck } from './CitationCheck'
import { lookupPassage, passageExcerpt } from './passages'
import { sentenceBefore } from './sentence-before'
import { collectSources } from './sources'

// Components are unmounted before the body is emptied, so their effects end while their elements
// are still there. Faked timers would otherwise last into the next test.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  document.body.innerHTML = ''
})

/**
 * Sets no mark, so passageExcerpt returns the passage as plain text with nothing highlighted.
 */
const match = (url: string, found: boolean, passage = ''): PassageMatch => ({ url, title: 'Page', found, passage })

test.each([
  ['One. Two is a long enough sentence ', 'Two is a long enough sentence'],
  ['第一句话没有用。这里说明误差其实非常小。确实是这样', '这里说明误差其实非常小。确实是这样'],
  ['Version 3.5 of it is <a class="cite">1</a> out ', 'Version 3.5 of it is out'],
  ['', 'link'],
])('after %j a link stands for %j', (html, context) => {
  // The link's nearest block is the paragraph, so "Elsewhere." in the list item around it must not
  // be taken.
  document.body.innerHTML = `<ul><li>Elsewhere.<p>${html}<a id="link" href="#">link</a> and on</p></li></ul>`
  expect(sentenceBefore(document.querySelector('#link') as HTMLAnchorElement)).toBe(context)
})

test('an excerpt holds the quoted words and is cut at sentences', () => {
  // The excerpt looks back 150 characters from the quote: 100 of words, 2 for the full stop and
  // space, and 48 of x. The first sentence end there lies right before the words, so they begin
  // the excerpt.
  const before = `${'x'.repeat(100)}. ${'Word '.repeat(20)}`
  const passage = `${'Long ago. '.repeat(20)}${before}THE QUOTE is here. ${'After it. '.repeat(80)}`
  const at = passage.indexOf('THE QUOTE')
  const excerpt = passageExcerpt({ passage, mark: [at, at + 9] })
  expect(excerpt.marked).toBe('THE QUOTE')
  expect(excerpt.before).toBe(`…${'Word '.repeat(20)}`)
  expect(excerpt.after).toMatch(/^ is here\. .*After it\.…$/)
  expect(passageExcerpt({ passage: 'Short.', mark: [0, 5] })).toEqual({ before: '', marked: 'Short', after: '.' })
  // 420 characters and the ellipsis.
  expect(passageExcerpt({ passage }).before).toHaveLength(421)
})

test('what was read counts for more than what was found, also by a helper', () => {
  const call = (meta: object, sub?: object) => ({ type: 'tool', meta, sub }) as unknown as MessagePart
  // The two addresses differ only in the fragment and must share one key. The fetched page has no
  // title, so the one from the search has to survive, as does the snippet.
  const results = [{ url: 'https://a.b/#top', title: 'Found', snippet: 's' }]
  const inside = { parts: [call({ kind: 'fetch', url: 'https://a.b', title: '' })] }
  const sources = collectSources([call({ kind: 'search', results }), call({ kind: 'agent' }, inside)])
  expect([...sources]).toEqual([['https://a.b', { title: 'Found', snippet: 's', read: true }]])
})

test('a page is asked once for a passage, and again as long as it was not read', async () => {
  let read = false
  const main = fakeBridge({ passage: () => (read ? match('u', false) : null) })
  // Null is dropped from the map before the awaiting caller goes on, so both rounds ask the
  // bridge. Of the next two only the first asks, as a match with found false is kept too: 2 + 1 =
  // 3.
  for (let i = 0; i < 2; i++) await lookupPassage('https://once', '', 'q')
  read = true
  for (let i = 0; i < 2; i++) await lookupPassage('https://once', '', 'q')
  expect(main.callsOf('passage')).toHaveLength(3)
})

test('a research says how many of its quotes are in the pages, and marks the others, also when they are drawn anew', async () => {
  fakeBridge({ passage: (url: string) => (/unread|invented/.test(url) ? null : match(url, !url.includes('missing'))) })
  const results = [{ url: 'https://unread/', title: '', snippet: '' }]
  showCall(call('web_search', {}, { meta: { kind: 'search', results } }))
  const links = ['https://found', 'https://missing', 'https://unread', 'https://invented']
  // Four quotes count: two pages answer, one of them without the quote, one is known from the
  // search and one not at all. Link 5 has a blank title and link 6 is not http, so both are left
  // out. The escapes check that badge and lookup read a quote alike.
  const text = `${links.map((url, i) => `[[${i + 1}]](${url} "a\\_b \\"c\\"")`).join(' ')} [5](https://x "  ") [6](ftp://x "y")`
  const badges = markdownHtml(markdownBlocks(text).tokens)
  document.body.innerHTML =
    '<div class="msg-assistant" data-msg="m"><div class="msg-body"><p class="md"></p></div></div>'
  const view = document.querySelector('.md') as HTMLElement
  view.innerHTML = badges
  render(<CitationCheck msgId="m" text={text} />)
  await waitFor(() =>
    expect(document.querySelector('.cite-check')?.textContent).toMatch(
      /^引用核对：2 .* 1 .*另有 1 处引自搜索结果，另有 1 处没能核对$/,
    ),
  )
  const marked = () => [...document.querySelectorAll('.miss')].map(badge => badge.getAttribute('href'))
  await waitFor(() => expect(marked()).toEqual(['https://missing']))
  // Fresh badges carry no mark, so the observer in markMissing has to set it again.
  view.innerHTML = badges
  await waitFor(() => expect(marked()).toEqual(['https://missing']))
})

test('the card opens after a moment, stays under the pointer and goes with it', async () => {
  // Only these two are faked; promises run on, and the async advance lets the lookup settle
  // between timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  fakeBridge({ passage: (url: string) => match(url, true, 'The words on the page.') })
  render(
    <div className="msg-assistant">
      <div className="md">
        <a className="cite" href="https://a.b/page">
          1
        </a>
        <p>elsewhere</p>
      </div>
      <CitationCard />
    </div>,
  )
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  const card = () => document.querySelector('.cite-card')
  fireEvent.mouseOver(screen.getByRole('link'))
  // The card opens after 280 ms: not yet at 270, but at 290.
  await pass(270)
  expect(card()).toBeNull()
  await pass(20)
  expect(card()?.textContent).toContain('The words on the page.')

  fireEvent.mouseOver(screen.getByText('elsewhere'))
  // Closing takes 180 ms, so reaching the card after 100 still stops it.
  await pass(100)
  fireEvent.mouseOver(card() as Element)
  await pass(1000)
  expect(card()).not.toBeNull()
  fireEvent.mouseOver(screen.getByText('elsewhere'))
  // 190 ms pass the closing delay and start the fade, 140 more outlast its 130. They are separate
  // steps because the fade timer is set in an effect, which runs once act has flushed the state.
  await pass(190)
  await pass(140)
  expect(card()).toBeNull()
})
