import { messageOf } from '../../../shared/basics/values'
import type { ListedModel } from '../../../shared/channels/chat'
import { apiFormatOf } from '../../../shared/models/api-format'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../ipc'

export async function listModels(provider: ProviderEntry): Promise<ListedModel[]> {
  if (!/^\s*https?:\/\//i.test(provider.baseURL)) throw new Error(translate('地址要以 http:// 或 https:// 开头'))
  return await ipcClient.listModels(provider.baseURL, provider.apiKey, apiFormatOf(provider))
}

export interface FoundModels {
  listed: ListedModel[]
  /** Where and how the service answered, if not as it was set. */
  found?: Pick<ProviderEntry, 'baseURL' | 'format'>
}

/**
 * Asks a service for its models. A new one is also asked at the address that was probably meant, and in the other call
 * style: the user need not know either.
 */
export async function findModels(provider: ProviderEntry): Promise<FoundModels> {
  const guesses = guessesFor(provider).map(found =>
    listModels({ ...provider, ...found }).then(
      (listed): FoundModels => ({ listed, found }),
      (error: unknown) => ({ error }),
    ),
  )
  try {
    return { listed: await listModels(provider) }
  } catch (error) {
    const answers = await Promise.all(guesses)
    const answer = answers.find(entry => 'listed' in entry)
    if (answer) return answer
    // Where a key is refused there is a service: that helps more than to hear that another address is wrong.
    const refusals = answers.flatMap(entry => ('error' in entry ? [entry.error] : []))
    throw [error, ...refusals].find(refusesKey) ?? error
  }
}

/** The sentence about a refused request names its status. */
function refusesKey(error: unknown): boolean {
  return /[（(]40[13][）)]/.test(messageOf(error))
}

function guessesFor(provider: ProviderEntry): Pick<ProviderEntry, 'baseURL' | 'format'>[] {
  const { baseURL, format, models } = provider
  if (models.length > 0 || apiFormatOf(provider) === 'anthropic') return []
  const versioned = { baseURL: `${baseURL.replace(/\/+$/, '')}/v1` }
  return [...(/\/v\d/.test(baseURL) ? [] : [versioned]), ...(format ? [] : [{ baseURL, format: 'anthropic' } as const])]
}
