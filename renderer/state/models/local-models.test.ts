/*
 * Follows one Ollama model through the store: its status is asked, it is loaded, and what the
 * status tells of its abilities ends up in the settings, where the effort profile picks it up. The
 * module remembers its last tries between calls, so the steps depend on their order.
 */
import { expect, test, vi } from 'vitest'
import type { LocalModelStatus } from '../../../shared/models/local-models'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../renderer-store'
import { effortProfileOfChoice } from './effort'
import { cachedLocalStatus, warmLocalModel } from './local-models'

test('a local model is loaded ahead once, and tells what it can do', async () => {
  const status: LocalModelStatus = {
    reachable: true,
    loaded: false,
    loading: false,
    caps: { context: 45_056, vision: true, thinking: { levels: ['false', 'true'] } },
  }
  // Loading changes the shared `status`, so the next question reports the model as loaded. Each
  // answer is a copy, which keeps the stored ones from changing along with it.
  const main = fakeBridge({ localStatus: () => ({ ...status }), localWarm: () => (status.loaded = true) })
  const model = { id: 'some-model', enabled: true, vision: false }
  const provider = {
    id: 'here',
    name: 'Ollama',
    preset: 'ollama',
    baseURL: 'http://localhost:11434/v1',
    apiKey: '',
    enabled: true,
    models: [model],
  }
  const choice = { provider, model }
  setStoreState(() => ({ settings: { ...settingsDefaults, providers: [provider] } }))
  expect(effortProfileOfChoice(choice).kind).toBe('none')

  // The first call notes its time before it waits for anything, so the second finds a try within
  // the pause and returns.
  await Promise.all([warmLocalModel(choice), warmLocalModel(choice)])
  // A pause of 0 gets past the time check, and now the loaded status is what stops a second load.
  await warmLocalModel(choice, 0)
  expect(main.callsOf('localWarm')).toHaveLength(1)
  expect(cachedLocalStatus(choice)).toMatchObject({ loaded: true, loading: false })
  // Read from the store, because the patch makes a new entry and leaves the `model` above as it
  // was.
  const known = getStoreState().settings?.providers[0]?.models[0]
  expect(known).toMatchObject({ vision: true, caps: { context: 45_056 } })
  expect(effortProfileOfChoice({ provider, model: known ?? model }).kind).toBe('toggle')

  setStoreState(() => ({ settings: { ...settingsDefaults, local: { preload: false, keepAlive: '30m' } } }))
  // A minute is more than the pause of 20 seconds, so only the switched-off preload can be what
  // prevents the question.
  vi.setSystemTime(Date.now() + 60_000)
  const asked = main.callsOf('localStatus').length
  await warmLocalModel(choice)
  expect(main.callsOf('localStatus')).toHaveLength(asked)
  vi.useRealTimers()
})
