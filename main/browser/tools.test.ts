/*
 * Pins down when the browser tool is offered for a turn and when a call is refused, using real
 * tabs over a fake platform.
 */
import { expect, test } from 'vitest'
import { FakePlatform } from '../../desktop/fake'
import type { ToolRun, Turn } from '../chat'
import type { Program } from '../shell'
import { Nearby } from '../web'
import { BrowserTabs } from './tabs/tabs'
import { browserTools } from './tools'

function start() {
  const tabs = new BrowserTabs(new FakePlatform().hidden, { changed() {}, reveal() {} })
  // `more` is spread last, so a test can override any default; the casts let the turn stay
  // partial.
  const offer = (question: string, more: object = {}) =>
    browserTools({} as Program, tabs, new Nearby({ shellsOf: () => [] }, { addressesOf: () => [] })).offer({
      question,
      needs: new Set(),
      convId: 'a',
      request: { convId: 'a' },
      mayChange: true,
      ...more,
    } as object as Turn)
  return { tabs, offer }
}

test('the browser is offered for errands on the web, and from then on in that conversation', async () => {
  const { tabs, offer } = start()
  for (const words of ['填一下这个表单', 'Click the first link', 'What is new on https://example.org?']) {
    expect(offer(words), words).not.toBeNull()
  }
  const others = ['写一首诗', 'What does socket.connect do?', 'a catalog in French']
  for (const words of others) expect(offer(words), words).toBeNull()
  // Must follow the null checks above: once conversation a has a tab, even a bare "continue" gets
  // the offer.
  await tabs.open('a')
  expect(offer('继续')).not.toBeNull()
  // The tab is still open here, so a turn that may not change things, or a request without convId,
  // outweighs it.
  expect([offer('website', { mayChange: false }), offer('website', { request: {} })]).toEqual([null, null])
})

test('while another agent has the tab, a call touches nothing', async () => {
  const { tabs, offer } = start()
  // The string returned by the claim names the current holder and reappears in the error text.
  const offered = await offer('website', { claimResource: () => 'the sub-agent "Scout"' })
  const result = await offered?.run({ args: { action: 'snapshot' } } as unknown as ToolRun)
  expect(result?.text).toMatch(/^Error: the sub-agent "Scout" is using the conversation's browser tab/)
  // No tab exists afterwards, so the refusal came before one was opened.
  expect(tabs.find('a')).toBeUndefined()
})
