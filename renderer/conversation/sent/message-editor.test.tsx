/*
 * Follows an edit that can't be sent through a change of chats. The message is drawn through
 * UserMessage with a real store and a fake bridge, and the same message is then shown under
 * another chat id and again under the first, to prove that the draft belongs to the chat.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { SentMessage } from '../../../shared/chat/conversation'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../state'
import { UserMessage } from './UserMessage'

const msg: SentMessage = { id: 'a', role: 'user', text: 'Plan a trip', createdAt: 0 }
/**
 * Names a provider that the empty provider list in the settings can't supply, which makes the
 * resend fail.
 */
const modelRef = { providerId: 'gone', model: 'gone' }
const chat = { id: 'trip', title: 'Trip', createdAt: 0, updatedAt: 0, messages: [msg], modelRef, folders: [] }

/**
 * Undefined when no editor is open, which tells that apart from an empty one.
 */
const field = () => screen.queryByRole<HTMLTextAreaElement>('textbox')?.value

/**
 * The old tree is removed first because the message takes its draft key only when it mounts; a
 * mere redraw would keep the key of the previous chat.
 */
function show(currentId: string): void {
  cleanup()
  setStoreState(() => ({ currentId }))
  render(<UserMessage msg={msg} canEdit />)
}

test('an edit that no model can answer waits in its chat, not in a branch of it, and the user is led to where one can be added', () => {
  fakeBridge()
  setStoreState(() => ({ cache: { trip: chat }, settings: { ...settingsDefaults, providers: [] } }))
  show('trip')
  fireEvent.click(screen.getByRole('button', { name: '编辑' }))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Plan a long trip' } })
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  // The refused send leaves the editor open with its text.
  expect([field(), getStoreState().settingsTab]).toEqual(['Plan a long trip', 'providers'])
  show('branch')
  expect(field()).toBe(undefined)
  show('trip')
  expect(field()).toBe('Plan a long trip')
})
