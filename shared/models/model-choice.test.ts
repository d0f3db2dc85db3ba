import { expect, test } from 'vitest'
import { settingsDefaults } from '../settings/settings'
import { activeHelperModel, localHelperCandidates, pickHelperModel } from './local-models'
import { hasUsableModel, resolveModelChoice } from './model-choice'
import { modelLabel, rebuildModelLabels } from './model-labels'
import { needsApiKey, newModelEntry } from './provider-presets'
import type { ModelEntry, ProviderEntry } from './providers'

const entry = (preset: string, models: (string | ModelEntry)[], more: Partial<ProviderEntry> = {}): ProviderEntry => ({
  ...{ id: preset, name: preset, preset, baseURL: 'https://service/v1', apiKey: '', enabled: true },
  models: models.map(model => (typeof model === 'string' ? newModelEntry(model) : model)),
  ...more,
})

test('only services that are known to want a key need one', () => {
  const services = ['deepseek', 'custom', 'ollama', 'kilnor', 'tavrin', 'of a newer version'].map(id =>
    entry(id, ['a']),
  )
  expect(services.map(needsApiKey)).toEqual([true, false, false, false, false, true])
  expect(hasUsableModel({ providers: [entry('deepseek', ['a'], { apiKey: '  ' })] })).toBe(false)
})

test('in place of a model that has gone comes the same of another service, or the first there is; the engine keeps its own', () => {
  const providers = [
    entry('off', ['x'], { enabled: false }),
    entry('first', ['a'], { apiKey: 'key' }),
    entry('second', ['b', newModelEntry('c', false)], { apiKey: 'key' }),
    entry('kilnor', ['loaded-now']),
  ]
  const resolved = (providerId: string, model: string) =>
    resolveModelChoice({ providers }, { providerId, model })?.model.id
  expect(resolved('second', 'b')).toBe('b')
  expect([resolved('second', 'c'), resolved('off', 'x')]).toEqual(['a', 'a'])
  expect(resolved('second of another computer', 'b')).toBe('b')
  expect(resolved('kilnor', 'loaded-before')).toBe('loaded-now')
  expect(resolveModelChoice({ providers: providers.slice(0, 1) }, null)).toBeUndefined()
})

test('a service that lacks its key stands in for another only where all lack theirs', () => {
  const standIn = (able: Partial<ProviderEntry>) => {
    const providers = [entry('deepseek', ['a', 'b']), entry('qwen', ['c', 'b'], able)]
    const refs = [null, { providerId: 'gone', model: 'b' }, { providerId: 'gone', model: 'a' }]
    return refs.map(ref => resolveModelChoice({ providers }, ref)).map(one => `${one?.provider.id} ${one?.model.id}`)
  }
  expect(standIn({ apiKey: 'key' })).toEqual(['qwen c', 'qwen b', 'qwen c'])
  expect(standIn({})).toEqual(['deepseek a', 'deepseek b', 'deepseek a'])
})

test('a model goes by its label where it is clear whose it is', () => {
  const labelled = (label: string) => [{ ...newModelEntry('gpt-4o'), label }]
  rebuildModelLabels([entry('a', labelled('Alpha')), entry('b', labelled('Beta'), { name: 'B' })])
  expect([modelLabel('gpt-4o'), modelLabel('gpt-4o', 'a'), modelLabel('gpt-4o', 'B')]).toEqual([
    'gpt-4o',
    'Alpha',
    'Beta',
  ])
  rebuildModelLabels([entry('a', labelled('Alpha'))])
  expect([modelLabel('gpt-4o'), modelLabel('library/qwen2.5:latest')]).toEqual(['Alpha', 'qwen2.5'])
})

test('a local model helps online ones alone, and in full power only when asked to', () => {
  const ollama = entry('ollama', ['nomic-embed-text', 'phi2.7b', 'qwen:17b', 'llama3.1:8b'])
  const cloud = entry('custom', ['gpt-x'])
  const helper = { on: true, providerId: 'ollama', model: 'llama3.1:8b' }
  const settings = { providers: [cloud, ollama], local: { ...settingsDefaults.local, helper } }
  expect(pickHelperModel(localHelperCandidates(settings))?.model.id).toBe('llama3.1:8b')
  const helps = (provider: ProviderEntry, mode: 'save' | 'full', changes = {}) =>
    activeHelperModel({ ...settings, local: { ...settings.local, helper: { ...helper, ...changes } } }, provider, mode)
  expect(helps(cloud, 'save')?.model.id).toBe('llama3.1:8b')
  expect(helps(cloud, 'full', { full: true })).toBeDefined()
  expect([helps(cloud, 'full'), helps(ollama, 'save'), helps(entry('kilnor', ['a']), 'save')]).toEqual(
    Array(3).fill(undefined),
  )
  expect(helps(cloud, 'save', { model: 'gone' })).toBeUndefined()
})
