import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { SentMessage } from '../../../shared/chat/conversation'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../state'
import { UserMessage } from './UserMessage'

test('an edit that no model can answer stays, and the user is led to where one can be added', () => {
  fakeBridge()
  const msg: SentMessage = { id: 'a', role: 'user', text: 'Plan a trip', createdAt: 0 }
  const chat = {
    id: 'trip',
    title: 'Trip',
    createdAt: 0,
    updatedAt: 0,
    messages: [msg],
    modelRef: { providerId: 'gone', model: 'gone' },
    folders: [],
  }
  setStoreState(() => ({ currentId: 'trip', cache: { trip: chat }, settings: { ...settingsDefaults, providers: [] } }))
  render(<UserMessage msg={msg} canEdit />)
  fireEvent.click(screen.getByRole('button', { name: '编辑' }))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Plan a long trip' } })
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Plan a long trip')
  expect(getStoreState().settingsTab).toBe('providers')
})
