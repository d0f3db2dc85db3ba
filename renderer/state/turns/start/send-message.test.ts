/*
 * Sends one message through a booted renderer with a fake bridge for the main process, and follows
 * it from a new conversation to the stored answer. The test itself plays the answering side, by
 * sending the chat events.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { settingsDefaults } from '../../../../shared/settings/settings'
import { fakeBridge } from '../../../../tests/fake-bridge'
import { getStoreState, sendMessage } from '../..'
import { provider } from '../../page.fixture'
import { bootRenderer } from '../../window/boot'

const main = fakeBridge({
  getSettings: () => ({ ...settingsDefaults, autoTitle: false, providers: [provider] }),
})

beforeEach(() => main.asked.mockClear())

test('a message starts a conversation, which fills with its answer and is stored', async () => {
  await bootRenderer()
  expect(await sendMessage('Hi there\nHow are you?')).toBe(true)
  const { currentId, cache } = getStoreState()
  const conversation = cache[currentId ?? '']
  // The title is the first line of the two that were sent.
  expect(conversation?.title).toBe('Hi there')
  expect(getStoreState().convs.map(({ id }) => id)).toEqual([currentId])

  // sendMessage returns without waiting for its turn, so the request may go out later. The events
  // below need its request id.
  await vi.waitFor(() => expect(main.callsOf('chatStart')).toHaveLength(1))
  const requestId = getStoreState().streaming[currentId ?? ''] ?? ''
  main.tell('onChatEvent', { requestId, seq: 1, type: 'text', delta: 'Fine' })
  main.tell('onChatEvent', { requestId, seq: 2, type: 'done' })

  expect(getStoreState().streaming).toEqual({})
  expect(main.callsOf('saveConv').at(-1)).toMatchObject([
    { messages: [{ text: 'Hi there\nHow are you?' }, { variants: [{ status: 'done', parts: [{ text: 'Fine' }] }] }] },
  ])
})
