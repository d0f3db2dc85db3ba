import { expect, test } from 'vitest'
import type { ListedModel } from '../../../shared/channels/chat'
import { newModelEntry, newProviderFromPreset, providerPresets } from '../../../shared/models/provider-presets'
import type { ProviderEntry } from '../../../shared/providers'
import { fakeBridge } from '../../../tests/fake-bridge'
import { findModels, mergeModelList } from './model-list'

const listed = (count: number): ListedModel[] => Array.from({ length: count }, (_, i) => ({ id: `gpt-4o-${i}` }))

test('what the user set for a model survives every new list, and what the service says is new', () => {
  const own = {
    ...newModelEntry('gpt-4o-0', false),
    vision: false,
    context: 9000,
    durations: '5',
    caps: { context: 1000 },
  }
  const gone = { ...newModelEntry('old'), caps: { context: 2000 } }
  const models = mergeModelList([own, gone], [{ id: 'gpt-4o-0' }, { id: 'sora', caps: { video: true } }])
  const { caps: _, ...kept } = own
  expect(models).toEqual([kept, gone, { id: 'sora', enabled: false, vision: false, caps: { video: true } }])
})

test.each([
  [10, 0, true],
  [11, 0, false],
  [3, 1, false],
])('of %d listed models with %d there before, the new ones are on: %s', (count, before, on) => {
  const models = mergeModelList([newModelEntry('old')].slice(0, before), listed(count))
  expect(new Set(models.slice(before).map(({ enabled }) => enabled))).toEqual(new Set([on]))
})

/** A service that lists its models at one address and in one style alone. */
function serviceAt(address: string, style: ProviderEntry['format']) {
  fakeBridge({
    listModels({ baseURL, format }: Pick<ProviderEntry, 'baseURL' | 'format'>) {
      if (baseURL === address && format === style) return listed(1)
      throw new Error(`nothing in ${format} at ${baseURL}`)
    },
  })
}

test.each([
  ['https://a.test/v1', 'https://a.test/v1', 'openai', undefined],
  ['https://a.test/', 'https://a.test/v1', 'openai', { baseURL: 'https://a.test/v1' }],
  ['https://a.test', 'https://a.test', 'anthropic', { baseURL: 'https://a.test', format: 'anthropic' }],
] as const)('a new service at %s is found at %s in the style of %s', async (typed, address, style, found) => {
  const custom = providerPresets.find(({ preset }) => preset === 'custom')
  if (!custom) throw new Error('no preset')
  const provider = { ...newProviderFromPreset(custom), baseURL: typed }
  serviceAt(address, style)
  expect(await findModels(provider)).toEqual({ listed: listed(1), ...(found && { found }) })

  const known = { ...provider, models: [newModelEntry('old')] }
  if (found) await expect(findModels(known)).rejects.toThrow(`nothing in openai at ${typed}`)
})
