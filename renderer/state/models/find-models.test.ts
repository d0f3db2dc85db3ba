import { expect, test } from 'vitest'
import { newModelEntry, newProviderFromPreset, providerPresets } from '../../../shared/models/provider-presets'
import type { ProviderEntry } from '../../../shared/models/providers'
import { fakeBridge } from '../../../tests/fake-bridge'
import { findModels } from './find-models'

const listed = [{ id: 'chat' }]

/** A service that lists its models at one address and in one style alone. */
function serviceAt(address: string, style: ProviderEntry['format']) {
  fakeBridge({
    listModels({ baseURL, format }: Pick<ProviderEntry, 'baseURL' | 'format'>) {
      if (baseURL === address && format === style) return listed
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
  expect(await findModels(provider)).toEqual({ listed, ...(found && { found }) })

  const known = { ...provider, models: [newModelEntry('old')] }
  if (found) await expect(findModels(known)).rejects.toThrow(`nothing in openai at ${typed}`)
})

test('a refused key is told as that, also when the address lacked its end', async () => {
  const custom = providerPresets.find(({ preset }) => preset === 'custom')
  if (!custom) throw new Error('no preset')
  fakeBridge({
    listModels({ baseURL }: Pick<ProviderEntry, 'baseURL'>) {
      throw new Error(baseURL.endsWith('/v1') ? 'The key is wrong (401)' : 'No such endpoint (404)')
    },
  })
  const provider = { ...newProviderFromPreset(custom), baseURL: 'https://a.test' }
  await expect(findModels(provider)).rejects.toThrow('The key is wrong')
})
