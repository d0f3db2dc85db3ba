import { apiFormatOf } from '../../../shared/models/api-format'
import { staysHere } from '../../../shared/models/endpoints'
import { type ModelFacts, modelFacts } from '../../../shared/models/model-facts'
import type { ApiFormat, ProviderEntry } from '../../../shared/models/providers'
import { refused } from './register'

/** A service by its id. Requests made before a service was entered anew are known by their address. */
export function findProvider(
  providers: readonly ProviderEntry[],
  providerId: string | undefined,
  baseURL: string,
): ProviderEntry | undefined {
  return providers.find(({ id }) => id === providerId) ?? providers.find(provider => provider.baseURL === baseURL)
}

interface Asked {
  providerId?: string | undefined
  baseURL: string
  model: string
  preset?: string | undefined
}

/** What is known of the model that a request goes to. */
export function factsOf(providers: readonly ProviderEntry[], asked: Asked): ModelFacts {
  const { service, entry } = askedOf(providers, asked)
  return modelFacts(entry ?? asked.model, service)
}

/** Whether a request stays on this computer. */
export function asksHere(providers: readonly ProviderEntry[], asked: Asked): boolean {
  const { service, entry } = askedOf(providers, asked)
  return staysHere(service, entry)
}

function askedOf(providers: readonly ProviderEntry[], { providerId, baseURL, model, preset }: Asked) {
  const provider = findProvider(providers, providerId, baseURL)
  const service = provider ?? { baseURL, ...(preset && { preset }) }
  return { service, entry: provider?.models.find(({ id }) => id === model) }
}

/** The language to speak with a model. */
export function apiStyleOf(
  providers: readonly ProviderEntry[],
  { providerId, baseURL, model }: { providerId?: string | undefined; baseURL: string; model: string },
): ApiFormat {
  const provider = findProvider(providers, providerId, baseURL)
  const own = provider?.models.find(({ id }) => id === model)?.format
  const isRefused = own === 'anthropic' && refused.messagesFormat.at({ baseURL, model })
  if (own && !isRefused) return own
  return apiFormatOf(provider ?? { preset: '', baseURL })
}
