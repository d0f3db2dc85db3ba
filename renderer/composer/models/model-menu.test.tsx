/*
 * Runs the model menu against a fake bridge and a store filled by hand. Each test sets the bridge
 * and the store first, renders the button, then opens the menu through its bus. The results are
 * read from the page and from the default model in the store.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ProviderEntry } from '../../../shared/models/providers'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, modelMenuBus, setStoreState } from '../../state'
import { ModelMenu } from './ModelMenu'

afterEach(cleanup)

/**
 * The name doubles as the id, which is why the expected providerId below is a service's name.
 */
const service = (name: string, preset: string, baseURL: string, models: string[]): ProviderEntry => ({
  id: name,
  name,
  preset,
  baseURL,
  apiKey: '',
  enabled: true,
  models: models.map(id => ({ id, enabled: true, vision: false })),
})

test('the menu finds models by name and service, marks the loaded ones, and keeps the choice for new chats', async () => {
  const local = { baseURL: 'http://localhost:11434/v1', preset: 'ollama' }
  // The loaded model carries a tag, while the settings list plain llama3; the two must still count
  // as the same model.
  fakeBridge({ localLoaded: () => [{ name: 'llama3:latest' }] })
  const cloud = service('Cloud', 'custom', 'http://cloud/v1', ['a1', 'a2', 'a3', 'a4', 'a5', 'a6'])
  const providers = [cloud, service('Here', local.preset, local.baseURL, ['llama3', 'qwen3:8b'])]
  setStoreState(() => ({ settings: { ...settingsDefaults, providers }, currentId: null }))
  render(<ModelMenu />)
  await act(async () => modelMenuBus.emit())
  expect(screen.queryByRole('textbox')).toBeNull() // eight models need no search
  // The status arrives asynchronously, so the dot has to be waited for. One of the two local
  // models is loaded, hence one dot.
  await vi.waitFor(() => expect(document.querySelectorAll('.local-dot')).toHaveLength(1))
  fireEvent.click(screen.getByRole('menuitemradio', { name: 'a2' }))
  expect(getStoreState().settings?.defaultModel).toEqual({ providerId: 'Cloud', model: 'a2' })

  // A ninth model brings up the search box.
  const more = service('More', 'custom', 'http://more/v1', ['z1'])
  act(() =>
    setStoreState(({ settings }) => ({ settings: settings && { ...settings, providers: [...providers, more] } })),
  )
  await act(async () => modelMenuBus.emit())
  const search = screen.getByRole('textbox')
  // The blank and the capitals are deliberate: trimmed and lowercased, the search is "here", which
  // matches the service's name and neither model id, so both its models stay.
  fireEvent.change(search, { target: { value: ' HERE' } })
  expect(screen.getAllByRole('menuitemradio').map(row => row.textContent)).toEqual(['llama3', 'qwen3:8b'])
  // Enter in the search box takes the first row found.
  fireEvent.keyDown(search, { key: 'Enter' })
  expect(getStoreState().settings?.defaultModel).toEqual({ providerId: 'Here', model: 'llama3' })
})

test('the service of the account shows what is left to spend', async () => {
  fakeBridge({})
  const providers = [
    service('Tavrin', 'tavrin', 'http://relay/v1', ['m1']),
    service('Own', 'custom', 'http://own', ['m2']),
  ]
  // The balance counts millionths: 12,500,000 is shown as ¥12.50.
  const account = { available: true, signedIn: true, billing: { open: true, balance: 12_500_000, pay: [] } }
  setStoreState(() => ({ settings: { ...settingsDefaults, providers }, account }))
  render(<ModelMenu />)
  await act(async () => modelMenuBus.emit())
  // textContent joins name and amount without a space. The second service shows its name alone.
  expect(screen.getAllByRole('heading').map(heading => heading.textContent)).toEqual(['Tavrin¥12.50', 'Own'])
})
