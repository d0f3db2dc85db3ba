/*
 * Tests which answer or error wins when a service is asked for its models at an address that may
 * be incomplete or in the wrong style. The fake bridge answers or throws by address and format,
 * and the guessed requests go through it just like the first one, so each case decides which of
 * them succeeds.
 */
import { expect, test } from 'vitest'
import { findPreset, newModelEntry, newProviderFromPreset } from '../../../shared/models/provider-presets'
import type { ProviderEntry } from '../../../shared/models/providers'
import { fakeBridge } from '../../../tests/fake-bridge'
import { findModels } from './find-models'

const listed = [{ id: 'chat' }]

function newService(baseURL: string): ProviderEntry {
  const custom = findPreset('custom')
  if (!custom) throw new Error('no preset')
  return { ...newProviderFromPreset(custom), baseURL }
}

/** A service that lists its models at one address and in one style alone. */
function serviceAt(address: string, style: ProviderEntry['format']) {
  fakeBridge({
    listModels({ baseURL, format }: Pick<ProviderEntry, 'baseURL' | 'format'>) {
      if (baseURL === address && format === style) return listed
      throw new Error(`nothing in ${format} at ${baseURL}`)
    },
  })
}

// The first row answers as typed, so nothing is reported as found. In the second the trailing
// slash is cut before `/v1` is added, which avoids a double slash. In the third the address is
// right and only the style differs.
test.each([
  ['https://a.test/v1', 'https://a.test/v1', 'openai', undefined],
  ['https://a.test/', 'https://a.test/v1', 'openai', { baseURL: 'https://a.test/v1' }],
  ['https://a.test', 'https://a.test', 'anthropic', { baseURL: 'https://a.test', format: 'anthropic' }],
] as const)('a new service at %s is found at %s in the style of %s', async (typed, address, style, found) => {
  const provider = newService(typed)
  serviceAt(address, style)
  expect(await findModels(provider)).toEqual({ listed, ...(found && { found }) })

  // With one model the service no longer counts as new: no guesses are made, and the error of the
  // address as typed comes through although a guess would have been answered.
  const known = { ...provider, models: [newModelEntry('old')] }
  if (found) await expect(findModels(known)).rejects.toThrow(`nothing in openai at ${typed}`)
})

test('a refused key is told as that, also when the address lacked its end', async () => {
  fakeBridge({
    listModels({ baseURL }: Pick<ProviderEntry, 'baseURL'>) {
      // The typed address gives 404 and the guess ending in `/v1` gives 401. The first error that
      // names 401 or 403 goes ahead of the original one, so the 404 is not what the user reads.
      throw new Error(baseURL.endsWith('/v1') ? 'The key is wrong (401)' : 'No such endpoint (404)')
    },
  })
  await expect(findModels(newService('https://a.test'))).rejects.toThrow('The key is wrong')
})

// The first message is recognised by its status 503 in full-width brackets; the second has no
// status and is recognised by its wording.
test.each(['服务暂时不可用，请稍后再试（503）', '连接超时，请检查网络或代理设置'])(
  'a service that fails for now (%s) keeps its format, though it also answers in the other one',
  async trouble => {
    fakeBridge({
      listModels({ format }: Pick<ProviderEntry, 'format'>) {
        // The guess in this style succeeds, so only the check for passing trouble keeps that
        // answer from being taken.
        if (format === 'anthropic') return listed
        throw new Error(trouble)
      },
    })
    await expect(findModels(newService('https://a.test/v1'))).rejects.toThrow(trouble)
  },
)
