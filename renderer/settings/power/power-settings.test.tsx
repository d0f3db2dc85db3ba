/*
 * Checks the power settings and the chat's power panel against the real store, with a faked
 * bridge. Each test starts from the default settings plus its own changes, acts through the
 * controls and compares the stored result. The exact comparisons matter: they also fail when a
 * default or an extra key gets stored.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { newModelEntry } from '../../../shared/models/provider-presets'
import { type Settings, settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { PowerPanel } from '../../content/power/PowerPanel'
import { getStoreState, setStoreState } from '../../state'
import { PowerSettingsSection } from './PowerSettingsSection'

const service = (id: string, preset: string, baseURL: string, models: string[]) => ({
  ...{ id, name: id, preset, baseURL, apiKey: '', enabled: true },
  models: models.map(model => newModelEntry(model)),
})
const cloud = service('cloud', 'custom', 'https://cloud/v1', ['gpt-x'])
/**
 * The model expected to win, qwen2.5:7b, is last, so simply taking the first candidate would fail
 * the test.
 */
const ollama = service('ollama', 'ollama', 'http://localhost:11434/v1', ['nomic-embed-text', 'qwen:17b', 'qwen2.5:7b'])

const settings = () => getStoreState().settings as Settings
const start = (changes: Partial<Settings>) => setStoreState(() => ({ settings: { ...settingsDefaults, ...changes } }))
/**
 * Narrows queries to one row, since controls with the same role occur in many rows.
 */
const rowOf = (label: string) => within(screen.getByText(label).closest('.s-row') as HTMLElement)

// `void` discards the result, because vitest treats a function returned from beforeEach as a
// teardown.
beforeEach(() => void fakeBridge())
afterEach(cleanup)

test('a value set by hand is on offer too, and a default is not stored', () => {
  // 12 is not among the offered steps, so knobChoices has to sort it in between 8 and 20.
  start({ power: { ...settingsDefaults.power, custom: { save: { steps: 12, agents: 7 }, full: {} } } })
  render(<PowerSettingsSection />)
  const steps = rowOf('普通对话最多步数')
  const choices = () => {
    fireEvent.click(steps.getByRole('button', { expanded: false }))
    return screen.getAllByRole('menuitemradio')
  }
  expect(choices().map(choice => choice.textContent)).toEqual(['8', '12', '20', '50'])
  fireEvent.click(screen.getByRole('menuitemradio', { name: '8' }))
  // 8 is the default, so picking it removes the entry, and the agents value beside it must
  // survive.
  expect(settings().power.custom).toEqual({ save: { agents: 7 }, full: {} })
  fireEvent.click(rowOf('子智能体').getByRole('button', { name: '恢复默认（不用）' }))
  expect(settings().power.custom.save).toEqual({})
})

test('the first switch to mixed mode takes the best local model, and a deleted one is replaced', () => {
  start({ providers: [cloud, ollama] })
  render(<PowerSettingsSection />)
  fireEvent.click(screen.getByRole('switch', { name: '开启混合模式' }))
  const helper = { on: true, providerId: 'ollama', model: 'qwen2.5:7b' }
  expect(settings().local).toEqual({ ...settingsDefaults.local, helper })
  // The stored model no longer exists. Changing an unrelated switch must save the replacement
  // along with `full`.
  start({ providers: [ollama], local: { ...settings().local, helper: { ...helper, model: 'gone' } } })
  fireEvent.click(screen.getByRole('switch', { name: '全力档也用' }))
  expect(settings().local.helper).toEqual({ ...helper, full: true })
})

test('the panel changes the mode of the open chat alone', () => {
  const helper = { on: true, providerId: 'ollama', model: 'qwen2.5:7b' }
  start({ providers: [cloud, ollama], local: { ...settingsDefaults.local, helper } })
  // Without a current chat, the panel works on the draft, so its choice lands in `draftPower`.
  setStoreState(() => ({ currentId: null, draftPower: null, draftModel: { providerId: 'cloud', model: 'gpt-x' } }))
  render(<PowerPanel />)
  expect(screen.getByText('默认档位')).toBeTruthy()
  expect(screen.getByText('qwen2.5:7b').closest('[inert]')).toBeNull()
  fireEvent.click(screen.getByRole('radio', { name: '全力' }))
  expect(getStoreState().draftPower).toBe('full')
  // The helper has no `full` flag, so its part of the panel goes inert in full mode.
  expect(screen.getByText('qwen2.5:7b').closest('[inert]')).toBeTruthy()
  expect(screen.getByText('300万')).toBeTruthy()
  fireEvent.click(screen.getByText('恢复默认（省 token）'))
  // Back to null, not 'save': the chat follows the default again instead of pinning it.
  expect(getStoreState().draftPower).toBeNull()
  expect(settings().power).toEqual(settingsDefaults.power)
})
