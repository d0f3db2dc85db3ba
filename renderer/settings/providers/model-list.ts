import type { ListedModel } from '../../../shared/channels/chat'
import { apiFormatOf } from '../../../shared/models/api-format'
import { isMediaModel, isVideoModelEntry } from '../../../shared/models/model-kinds'
import { newModelEntry } from '../../../shared/models/provider-presets'
import type { ModelEntry, ProviderEntry } from '../../../shared/providers'
import { ipcClient } from '../../state'

/** Answers in words; neither makes pictures nor videos. */
export function isChatModel(model: ModelEntry): boolean {
  return !isMediaModel(model.id) && !isVideoModelEntry(model)
}

export function listModels(provider: ProviderEntry): Promise<ListedModel[]> {
  return ipcClient.listModels(provider.baseURL, provider.apiKey, apiFormatOf(provider))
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
      listed => ({ listed, found }),
      () => null,
    ),
  )
  try {
    return { listed: await listModels(provider) }
  } catch (error) {
    for (const guess of guesses) {
      const answer = await guess
      if (answer) return answer
    }
    throw error
  }
}

function guessesFor(provider: ProviderEntry): Pick<ProviderEntry, 'baseURL' | 'format'>[] {
  const isNew = provider.models.length === 0 && !provider.format
  if (!isNew || apiFormatOf(provider) === 'anthropic') return []
  const { baseURL } = provider
  const versioned = { baseURL: `${baseURL.replace(/\/+$/, '')}/v1` }
  return [...(/\/v\d/.test(baseURL) ? [] : [versioned]), { baseURL, format: 'anthropic' }]
}

/** Few enough that a new user may want them all. */
const fewModels = 10

/** The models of a service after it was asked again: what it says of them is new, what the user set stays. */
export function mergeModelList(models: ModelEntry[], listed: ListedModel[]): ModelEntry[] {
  const told = new Map(listed.map(({ id, caps }) => [id, caps]))
  const known = new Set(models.map(({ id }) => id))
  const enabled = models.length === 0 && listed.length <= fewModels
  return [
    ...models.map(model => (told.has(model.id) ? withCaps(model, told.get(model.id)) : model)),
    ...listed.filter(({ id }) => !known.has(id)).map(({ id, caps }) => withCaps(newModelEntry(id, enabled), caps)),
  ]
}

function withCaps({ caps: _, ...model }: ModelEntry, caps: ListedModel['caps']): ModelEntry {
  return caps ? { ...model, caps } : model
}
