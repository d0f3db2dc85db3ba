/*
 * Tests the usage pane against a fake bridge in three steps: a request that is still streaming,
 * the finished record that arrives as an event, and a click that leads to the chat. The fixtures
 * are tied together by the conversation id "chat". Rows are compared by their joined text, which
 * is why numbers of neighbouring cells run together.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { type Conversation, newAnswerMessage } from '../../shared/chat/conversation'
import type { UsageRecord, UsageStats, UsageTask } from '../../shared/chat/usage'
import { settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../state'
import { UsagePane } from './UsagePane'

afterEach(cleanup)

const now = Date.now()
/**
 * The expected texts follow from these numbers: 900 + 100 tokens read as 1k, 450 cached of 900
 * input as 50%, and the first tool loses its server prefix.
 */
const task: UsageTask = {
  ...{ id: 'task', convId: 'chat', title: 'Plan the garden', model: 'a|b', provider: 'Cloud', mode: 'full' },
  ...{ start: now, end: now, steps: 2, input: 900, output: 100, cached: 450, reasoning: 0, helperPages: 0 },
  tools: { mcp__files__read: 3, web_search: 1 },
}
/**
 * There is a task but no request yet, so the pane first says that nothing was called.
 */
const empty: UsageStats = { since: now, days: {}, hours: {}, models: {}, recent: [], features: {}, tasks: [task] }
/**
 * Both flags must turn up in the row of the request, as stopped and as estimated; 9600 + 400
 * tokens give the 10k.
 */
const record: UsageRecord = {
  ...{ id: 'one', t: now, provider: 'Cloud', providerId: 'cloud', model: 'a|b', kind: 'image', convId: 'chat' },
  ...{ input: 9600, output: 400, images: 2, aborted: true, estimated: true },
}

test('each request shows at once, with what it belongs to', async () => {
  const main = fakeBridge({ getUsage: () => empty })
  // Starts five seconds in the past; the pattern below also accepts more seconds, so a slow run
  // doesn't fail.
  const answer = newAnswerMessage('gpt-x', 'Cloud', now - 5000)
  answer.variants[0].parts = [{ type: 'text', text: '春天来了' }]
  const chat = { id: 'chat', title: 'Garden', messages: [answer] } as unknown as Conversation
  // The streaming entry and the cached conversation share a key, by which the running request is
  // found.
  setStoreState(() => ({
    ...{ settings: settingsDefaults, settingsTab: 'usage', cache: { chat }, streaming: { chat: 'request' } },
    convs: [{ ...chat, createdAt: now, updatedAt: now }],
  }))
  render(<UsagePane />)
  await waitFor(() => expect(screen.getByText('这段时间还没有调用。')).toBeTruthy())
  expect(screen.getByText(/^进行中 \d/).closest('.call-row')?.textContent).toMatch(
    /^gpt-xGarden进行中 ([5-9]|\d\d)s—≈5$/,
  )

  act(() => main.tell('onUsage', record))
  // Finds a text and returns that of the whole row around it, be it a table row, a call or a task.
  const row = (text: string) => screen.getByText(text).closest('tr, .call-row, .usage-task')?.textContent
  expect(row('图片 · 2 张图 · 已停止 · 估算')).toContain('a|bCloud · Garden')
  expect(row('Cloud · 2 张图')).toBe('a|bCloud · 2 张图19.6k400≈10k')
  expect(row('生成图片')).toBe('生成图片占 100%19.6k40010k')
  expect(row('Plan the garden')).toContain('2 步 · 全力 · read×3 web_search×1 · ')
  expect(row('Plan the garden')).toContain('1k缓存 50%')

  // Opening a task must both close the settings and select its conversation.
  fireEvent.click(screen.getByText('Plan the garden'))
  await waitFor(() => expect(getStoreState()).toMatchObject({ settingsTab: null, currentId: 'chat' }))
})
