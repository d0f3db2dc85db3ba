/*
 * Checks the theme code through what it leaves on the root element and in the store, with the
 * system's media queries replaced by stubs.
 */
import { expect, test, vi } from 'vitest'
import { settingsDefaults } from '../../../shared/settings/settings'
import { getStoreState, setStoreState } from '../renderer-store'
import { followTheme, takeSystemMotion } from './theme'

test('the page follows the settings and, where they say so, the system', () => {
  let systemChanged = () => {}
  // One object answers every query, so changing its matches and calling the caught listener acts
  // like the system turning dark.
  const system = { matches: false, addEventListener: (_: string, listener: () => void) => (systemChanged = listener) }
  vi.stubGlobal('matchMedia', () => system)
  const root = document.documentElement
  const accent = () => root.style.getPropertyValue('--accent')

  setStoreState(() => ({ settings: { ...settingsDefaults, theme: 'system', accent: 'jade', bubbleColor: '#2f6fe4' } }))
  followTheme()
  expect([root.dataset.theme, accent(), root.style.getPropertyValue('--bubble-fg')]).toEqual([
    'light',
    '#2E7D6B',
    '#ffffff',
  ])

  system.matches = true
  // The settings are still the same object here, which followTheme would skip; the system's
  // listener has to make it forget what it has shown.
  systemChanged()
  expect([root.dataset.theme, accent(), getStoreState().dark]).toEqual(['dark', '#52AB92', true])

  // An unknown accent falls back to the first colour of the list. The light theme wins although
  // the system is still dark, and without a bubble colour its variable is removed.
  setStoreState(() => ({
    settings: { ...settingsDefaults, theme: 'light', accent: 'gone' as never, motion: 'reduced' },
  }))
  expect([root.dataset.theme, root.dataset.motion, accent()]).toEqual(['light', 'reduced', '#C4633F'])
  expect(root.style.getPropertyValue('--bubble-fg')).toBe('')
})

// Only a user who hasn't seen the intro gets the system's wish written into the settings.
test.each([
  [{}, 'reduced'],
  [{ introSeen: true }, 'full'], // it is the user's own choice by now
])('a system with less motion and the settings %j: %s', (stored, motion) => {
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query === '(prefers-reduced-motion: reduce)' }))
  setStoreState(() => ({ settings: { ...settingsDefaults, ...stored } }))
  takeSystemMotion()
  expect(getStoreState().settings?.motion).toBe(motion)
})
