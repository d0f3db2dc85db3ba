/*
 * Sends news about a service's models through the store and reads the settings back, covering the
 * daily reading of the list and the change from a model that has gone to its successor. The
 * helpers fetch the service from the store each time, because updates replace entries and an
 * earlier reference would show the old state.
 */
import { beforeEach, expect, test } from 'vitest'
import type { ModelEntry, ProviderEntry } from '../../../shared/models/providers'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../renderer-store'
import { pickLightModel } from './light-model'
import { findSuccessor, goOnWith, readListOfToday, takeModelNews } from './model-news'

const model = (id: string): ModelEntry => ({ id, enabled: true, vision: false })
const service: ProviderEntry = {
  ...{ id: 'a', name: 'A', preset: 'deepseek', baseURL: 'https://a.test/v1', apiKey: 'key', enabled: true },
  models: [model('old'), model('second')],
}
const now = () => {
  const provider = getStoreState().settings?.providers[0]
  if (!provider) throw new Error('no service')
  return provider
}
/**
 * `old` comes first in the service, so this is the model that the news is about, in its present
 * state.
 */
const own = () => ({ provider: now(), model: now().models[0] as ModelEntry })

// The store is shared by the tests, so each starts from the same service with its two models
// unmarked.
beforeEach(() => setStoreState(() => ({ settings: { ...settingsDefaults, providers: [service] }, currentId: null })))

test('what a service says of its models is read once a day, and adds none', async () => {
  // `new` is listed but must not be added, and `second` is missing from the list but must stay as
  // it is.
  const main = fakeBridge({ listModels: () => [{ id: 'old', caps: { answer: 9000, vision: true } }, { id: 'new' }] })
  await readListOfToday(now())
  await readListOfToday(now())
  expect(main.callsOf('listModels')).toHaveLength(1)
  expect(now().models).toEqual([
    { ...model('old'), vision: true, caps: { answer: 9000, vision: true } },
    model('second'),
  ])
})

test('a model that has gone is asked for no title, and followed by one that its service has now', async () => {
  // `second` is listed as no chat model, which leaves `new` as the only successor.
  fakeBridge({ listModels: () => [{ id: 'old' }, { id: 'second', caps: { chat: false } }, { id: 'new' }] })
  expect(pickLightModel(own())?.model.id).toBe('old')
  takeModelNews({ providerId: 'a', model: 'old', gone: true })
  // The light model is picked from the stored entries, where nothing yet says that `second` can't
  // chat, so it is chosen here although it can't be the successor.
  expect(pickLightModel(own())?.model.id).toBe('second')
  const successor = await findSuccessor(own())
  if (successor) goOnWith(now(), successor)
  expect(now().models.at(-1)).toEqual(model('new'))
  expect(getStoreState().settings?.defaultModel).toEqual({ providerId: 'a', model: 'new' })

  // News that the model is there after all takes the mark off, and the entry equals the one at the
  // start.
  takeModelNews({ providerId: 'a', model: 'old', gone: false })
  expect(own().model).toEqual(model('old'))
})
