/*
 * Checks that opening the editor leads to a fresh read of the tasks. The store starts with one
 * prompt and the bridge answers with another, so the expected text can come only from the bridge.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { ScheduledTask } from '../../shared/schedule'
import { settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'
import { openSchedules, setStoreState } from '../state'
import { SchedulesModal } from './SchedulesModal'

afterEach(cleanup)

test('the editor shows a task as it is now, not as the list last knew it', async () => {
  const task = { id: 'a', name: 'News', schedule: { kind: 'daily', time: '09:00' }, history: [] }
  const asked = (prompt: string) => [{ ...task, prompt }] as unknown as ScheduledTask[]
  fakeBridge({ scheduleList: () => asked('Sum up the week') })
  setStoreState(() => ({ settings: settingsDefaults, schedTasks: asked('Sum up the day') }))
  render(<SchedulesModal />)
  // The async act lets the reading that follows the opening settle before the field is looked for.
  await act(async () => openSchedules({ edit: 'a' }))
  expect(await screen.findByDisplayValue('Sum up the week')).toBeDefined()
})
