import { messageOf } from '../../../shared/basics/values'
import type { ListedModel } from '../../../shared/channels/chat'
import { apiFormatOf } from '../../../shared/models/api-format'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../ipc'

/** All models of a service, or those to talk with. */
export async function listModels(provider: ProviderEntry, chat = false): Promise<ListedModel[]> {
  const { baseURL, apiKey, preset } = provider
  if (!/^\s*https?:\/\//i.test(baseURL)) throw new Error(translate('地址要以 http:// 或 https:// 开头'))
  return await ipcClient.listModels({ baseURL, apiKey, format: apiFormatOf(provider), preset, ...(chat && { chat }) })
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
export async function findModels(provider: ProviderEntry, chat = false): Promise<FoundModels> {
  const guesses = guessesFor(provider).map(found =>
    listModels({ ...provider, ...found }, chat).then(
      (listed): FoundModels => ({ listed, found }),
      (error: unknown) => ({ error }),
    ),
  )
  try {
    return { listed: await listModels(provider, chat) }
  } catch (error) {
    const answers = await Promise.all(guesses)
    const answer = answers.find(entry => 'listed' in entry)
    if (answer && !isPassing(error)) return answer
    // Where a key is refused there is a service: that helps more than to hear that another address is wrong.
    const refusals = answers.flatMap(entry => ('error' in entry ? [entry.error] : []))
    throw [error, ...refusals].find(refusesKey) ?? error
  }
}

/** The sentence about a refused request names its status. */
function refusesKey(error: unknown): boolean {
  return /[（(]40[13][）)]/.test(messageOf(error))
}

/** The service has trouble, or the way to it: that says nothing of how it was asked. */
function isPassing(error: unknown): boolean {
  const message = messageOf(error)
  const broken = [translate('连接超时，请检查网络或代理设置'), translate('连接被中断，请检查网络或代理设置')]
  return /[（(](408|425|429|5\d\d)[）)]/.test(message) || broken.some(text => message.includes(text))
}

function guessesFor(provider: ProviderEntry): Pick<ProviderEntry, 'baseURL' | 'format'>[] {
  const { baseURL, format, models } = provider
  if (models.length > 0 || apiFormatOf(provider) === 'anthropic') return []
  const versioned = { baseURL: `${baseURL.replace(/\/+$/, '')}/v1` }
  return [...(/\/v\d/.test(baseURL) ? [] : [versioned]), ...(format ? [] : [{ baseURL, format: 'anthropic' } as const])]
}
