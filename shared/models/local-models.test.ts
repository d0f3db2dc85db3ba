import { expect, test } from 'vitest'
import type { PowerMode } from '../settings/power'
import { type LocalHelper, settingsDefaults } from '../settings/settings'
import { activeHelperModel, localHelperCandidates, pickHelperModel } from './local-models'
import type { ProviderEntry } from './providers'

function settingsWith(models: string[], helper?: Partial<LocalHelper>) {
  const provider: ProviderEntry = {
    id: 'o',
    name: 'Ollama',
    preset: 'ollama',
    baseURL: 'http://far.test/v1',
    apiKey: '',
    enabled: true,
    models: models.map(id => ({ id, enabled: id !== 'off', vision: false })),
  }
  const others = { ...provider, id: 'x', preset: 'custom', baseURL: 'http://127.0.0.1:8000/v1' }
  const set = { on: true, providerId: 'o', model: 'qwen:7b', ...helper }
  return { providers: [others, provider], local: { ...settingsDefaults.local, ...(helper && { helper: set }) } }
}

test.each([
  [['nomic-embed-text', 'qwen:3b', 'off', 'qwen:7b'], ['qwen:3b', 'qwen:7b'], 'qwen:7b'],
  [['a:17b', 'b:2.7b', 'llama3.1:8B'], ['a:17b', 'b:2.7b', 'llama3.1:8B'], 'llama3.1:8B'],
  [['a:17b', 'b:2.7b'], ['a:17b', 'b:2.7b'], 'a:17b'],
  [['bge-m3'], [], undefined],
])('helpers among %j', (models, candidates, first) => {
  const found = localHelperCandidates(settingsWith(models))
  expect(found.map(({ model }) => model.id)).toEqual(candidates)
  expect(pickHelperModel(found)?.model.id).toBe(first)
})

const online = { preset: 'openai', baseURL: 'https://models.test/v1' }

test.each<[string, boolean, Partial<LocalHelper> | undefined, PowerMode, typeof online]>([
  ['works for an online model', true, {}, 'save', online],
  ['rests at full power', false, {}, 'full', online],
  ['works at full power too when told to', true, { full: true }, 'full', online],
  ['is switched off', false, { on: false }, 'save', online],
  ['was never set', false, undefined, 'save', online],
  ['is gone', false, { model: 'gone' }, 'save', online],
  ['has nothing to do for a model that runs here', false, {}, 'save', { ...online, baseURL: 'http://localhost:1/v1' }],
  ['has nothing to do for our own engine', false, {}, 'save', { ...online, preset: 'kilnor' }],
])('the helper %s', (_, works, helper, mode, provider) => {
  expect(activeHelperModel(settingsWith(['qwen:7b'], helper), provider, mode) !== undefined).toBe(works)
})
