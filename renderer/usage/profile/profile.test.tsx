/*
 * Tests the date logic of the profile and the modal built on it. Streaks and heatmap get a fixed
 * moment, so their results don't depend on the day of the run. The modal is rendered against a
 * fake bridge and checked through both the screen and the store.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setProfileOpen, setStoreState } from '../../state'
import { heatmapWeeks } from './heatmap'
import { ProfileModal } from './ProfileModal'
import { usageStreaks } from './streaks'

afterEach(cleanup)

const now = new Date(2024, 2, 11, 9).getTime() // a Monday, the day after clocks were changed in America

// Each row holds the days, the longest run and the current one. With today on the 11th, a run that
// ends on the 10th is still current, while one that ends on the 9th is over. The fourth row is out
// of order to show that only the dates matter.
test.each([
  [['2024-03-09', '2024-03-10', '2024-03-11'], 3, 3],
  [['2024-03-09', '2024-03-10'], 2, 2],
  [['2024-03-09'], 1, 0],
  [['2024-03-04', '2024-03-01', '2024-03-02'], 2, 0],
  [[], 0, 0],
])('of %j the longest run has %d days, the current one %d', (days, longest, current) => {
  expect(usageStreaks(new Set(days), now)).toEqual({ longest, current })
})

test('a year ends with the week of today; a single busy day does not fade the others', () => {
  // Of ten used days nine have 1000, so all three limits are 1000. The calm days don't exceed them
  // and stay at level 1; the busy one exceeds all three and gets 4.
  const calm = Array.from({ length: 9 }, (_, i) => [`2024-02-0${i + 1}`, 1000])
  const weeks = heatmapWeeks({ ...Object.fromEntries(calm), '2024-03-11': 500_000 }, now)
  // Today is a Monday and opens the last of 53 weeks, so the first begins 52 weeks earlier, and
  // the other six days of the last week lie ahead.
  expect([weeks.length, weeks[0]?.[0]?.key]).toEqual([53, '2023-03-13'])
  expect(weeks.at(-1)?.map(({ future }) => future)).toEqual([false, ...Array(6).fill(true)])
  const level = (key: string) => weeks.flat().find(day => day.key === key)?.level
  expect(['2024-01-01', '2024-02-01', '2024-03-11'].map(level)).toEqual([0, 1, 4])

  // The limits are 20, 30 and 40, and a value must exceed a limit to rise: 10 and 20 stay at 1, 30
  // gets 2 and 40 gets 3. Days at level 0 drop out through the empty array.
  const even = heatmapWeeks({ '2024-03-01': 10, '2024-03-02': 20, '2024-03-03': 30, '2024-03-04': 40 }, now)
  expect(even.flat().flatMap(day => day.level || [])).toEqual([1, 1, 2, 3])
})

test('who chatted before tokens were counted sees messages; Escape leaves the name alone, not the card', async () => {
  // This book is loaded but has no days, while the stats below have one; together they make the
  // calendar open on messages.
  const book = { since: now, days: {}, hours: {}, models: {}, recent: [], features: {}, tasks: [] }
  const stats = {
    conversations: 3,
    userMessages: 8,
    replies: 9,
    firstAt: Date.now() - 2 * 86_400_000,
    days: { '2024-03-09': 8 },
  }
  fakeBridge({ getUsage: () => book, statsSummary: () => stats })
  setStoreState(() => ({ settings: { ...settingsDefaults, userName: 'Ada' } }))
  render(<ProfileModal />)
  await act(async () => setProfileOpen(true))
  await waitFor(() => expect(screen.getByText('每天发送的消息')).toBeTruthy())

  // Looks for the button by the name "Ada", so the second call also proves that Escape has brought
  // the old name back.
  const edit = (text: string, key: string) => {
    fireEvent.click(screen.getByRole('button', { name: 'Ada' }))
    const field = screen.getByRole('textbox', { name: '你的名字' })
    fireEvent.change(field, { target: { value: text } })
    fireEvent.keyDown(field, { key })
  }
  edit('Someone', 'Escape')
  expect(getStoreState()).toMatchObject({ profileOpen: true, settings: { userName: 'Ada' } })
  edit('  ', 'Enter')
  expect(getStoreState().settings?.userName).toBe('')
  expect(screen.getByText('给自己起个名字')).toBeTruthy()
})
