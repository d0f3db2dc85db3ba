/*
 * Drives the settings window as a user would, by clicks and keys, and compares the result with the
 * shared store. One test follows the open page and its sliding direction, the other what the
 * general page writes.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'
import { preloadAll } from '../kit/on-first-use'
import { getStoreState, openSettings, setStoreState } from '../state'
import { SettingsModal } from './SettingsModal'

// The tests look for page content without waiting, so components behind onFirstUse have to be
// loaded beforehand.
await preloadAll()

// The store outlives a test; without this, choices and the open page would carry over into the
// next one.
beforeEach(() => {
  fakeBridge()
  setStoreState(() => ({ settings: settingsDefaults, settingsTab: null }))
})
afterEach(cleanup)

const way = () => screen.getByRole('tabpanel').style.getPropertyValue('--way')

test('pages are reached by address, by click and by arrow keys, and slide in from where they lie', () => {
  render(<SettingsModal />)
  act(() => openSettings('data'))
  expect(screen.getByRole('tab', { selected: true }).textContent).toBe('数据')
  fireEvent.click(screen.getByRole('tab', { name: '通用' }))
  expect([getStoreState().settingsTab, way()]).toEqual(['general', '-1'])
  // fireEvent.click doesn't move the focus as a real click does, and the key has to be sent from
  // the selected tab.
  screen.getByRole('tab', { selected: true }).focus()
  fireEvent.keyDown(document.activeElement as Element, { key: 'ArrowUp' })
  // ArrowUp on the general tab wraps round to "about". That lies further down the list, so the
  // direction is 1 although the key pointed up.
  expect([getStoreState().settingsTab, way()]).toEqual(['about', '1'])

  fireEvent.keyDown(document.activeElement as Element, { key: 'Escape' })
  expect(getStoreState().settingsTab).toBeNull()
  expect(screen.getByRole('tab', { selected: true }).textContent).toBe('关于') // while the window fades
})

test('the general page stores each choice, and nothing beside it', () => {
  render(<SettingsModal />)
  act(() => openSettings())
  const click = (role: string, name: string) => fireEvent.click(screen.getByRole(role, { name }))
  click('radio', '减弱')
  click('button', '薄荷')
  click('switch', '有定时任务时不让电脑睡眠')
  fireEvent.change(screen.getByRole('textbox', { name: '你的称呼' }), { target: { value: ' 小丁' } })
  // Compares the whole settings object, so a stray write to another setting fails too. The space
  // before the name must survive as typed.
  expect(getStoreState().settings).toEqual({
    ...settingsDefaults,
    motion: 'reduced',
    bubbleColor: '#d5efe0',
    background: { awake: true },
    userName: ' 小丁',
  })
})
