/*
 * Runs the page reader with a faked local model and a faked usage store, and checks what the model
 * is sent, what is booked for the task, and how two kinds of failure are worded for the user.
 */
import { expect, test, vi } from 'vitest'
import { settingsDefaults } from '../../../shared/settings/settings'
import type { Turn } from '../../chat'
import type { LocalModels } from '../../models'
import type { UsageStore } from '../../shell'
import { pageReaderFor } from './page-reader'

const provider = { id: 'o', name: '', preset: 'ollama', baseURL: 'http://here.test:1/v1', apiKey: '', enabled: true }
const helper = { on: true, providerId: 'o', model: 'qwen' }
/**
 * The request goes to another host than the helper's provider, so the origin and the booked
 * provider below show which of them is used. The question has two lines and words only the last,
 * which tells them apart in the prompt.
 */
const turn = {
  request: { baseURL: 'https://models.test/v1', convId: 'c' },
  settings: {
    ...settingsDefaults,
    providers: [{ ...provider, models: [{ id: 'qwen', enabled: true, vision: false }] }],
    local: { ...settingsDefaults.local, helper },
  },
  question: 'How tall is it?\nWhich lamps?',
  words: 'Which lamps?',
  account: { taskId: 't', feature: 'chat' },
} as unknown as Turn

test('readings are booked for the task; a failure tells its reason in few words', async () => {
  // With no usage reported, the token counts have to be estimated, and the booking must say so.
  const askOllama = vi.fn<LocalModels['askOllama']>(async () => ({ text: '- Lamps of the north', usage: null }))
  const local = { makeRoomForOllama: async () => {}, fitLocalContext: async () => 8192, askOllama }
  const usage = { record: vi.fn(), taskHelperPage: vi.fn() }
  const reader = pageReaderFor(turn, local as unknown as LocalModels, { usage: usage as unknown as UsageStore })
  const read = () =>
    reader?.read({ url: 'https://a.test', title: 'A', text: 'x'.repeat(360) }, '', new AbortController().signal)

  expect(await read()).toMatchObject({ text: '- Lamps of the north', read: 360 })
  // The origin is the provider's address without its /v1 path, and the context is the 8192 that
  // fitLocalContext gave.
  expect(askOllama.mock.lastCall?.[1]).toMatchObject({ origin: 'http://here.test:1', context: 8192, maxTokens: 1600 })
  expect(JSON.stringify(askOllama.mock.lastCall)).toContain('What the user asked: Which lamps?')
  // Matching the whole list of calls also proves that one reading is booked once.
  expect(usage.record.mock.calls).toMatchObject([
    [{ kind: 'digest', provider: 'here.test:1', model: 'qwen', input: 500, output: 6, estimated: true, taskId: 't' }],
  ])
  expect(usage.taskHelperPage).toHaveBeenCalledWith('t')
  // Each rejection holds for the next call only. The name TimeoutError, not the message, leads to
  // the text about 150 seconds.
  askOllama.mockRejectedValueOnce(new DOMException('late', 'TimeoutError'))
  await expect(read()).rejects.toThrow('读得太久（超过 150 秒）')
  askOllama.mockRejectedValueOnce(new Error('ERR_CONNECTION_REFUSED'))
  await expect(read()).rejects.toThrow('连接被拒绝')
})
