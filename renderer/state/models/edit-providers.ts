import type { ModelEntry, ProviderEntry } from '../../../shared/models/providers'
import { updateSettings } from '../settings'

/**
 * What is undefined in the patch is taken out of the entry.
 * Each change is made to the services as they are then: a fetch may have gone on meanwhile.
 */
export function patchProvider(
  id: string,
  patch: Partial<ProviderEntry> | ((provider: ProviderEntry) => Partial<ProviderEntry>),
): void {
  changeProviders(providers =>
    providers.map(provider => {
      if (provider.id !== id) return provider
      return merged(provider, typeof patch === 'function' ? patch(provider) : patch)
    }),
  )
}

export function patchModel(providerId: string, modelId: string, patch: Partial<ModelEntry>): void {
  patchProvider(providerId, ({ models }) => ({
    models: models.map(model => (model.id === modelId ? merged(model, patch) : model)),
  }))
}

export function changeProviders(change: (providers: ProviderEntry[]) => ProviderEntry[]): void {
  updateSettings(settings => ({ ...settings, providers: change(settings.providers) }))
}

function merged<Entry extends object>(entry: Entry, patch: Partial<Entry>): Entry {
  const changed = Object.entries({ ...entry, ...patch }).filter(([, value]) => value !== undefined)
  return Object.fromEntries(changed) as Entry
}
