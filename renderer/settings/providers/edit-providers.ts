import { newProviderFromPreset, type ProviderPreset } from '../../../shared/models/provider-presets'
import type { ModelEntry, ProviderEntry } from '../../../shared/providers'
import { getStoreState, updateSettings } from '../../state'

/** Changes to a record; what is undefined is taken out of it. */
export type Patch<Entry> = Partial<Entry>

/** Each change is made to the services as they are then: a fetch may have gone on meanwhile. */
export function patchProvider(
  id: string,
  patch: Patch<ProviderEntry> | ((provider: ProviderEntry) => Patch<ProviderEntry>),
): void {
  changeProviders(providers =>
    providers.map(provider => {
      if (provider.id !== id) return provider
      return merged(provider, typeof patch === 'function' ? patch(provider) : patch)
    }),
  )
}

export function patchModel(providerId: string, modelId: string, patch: Patch<ModelEntry>): void {
  patchProvider(providerId, ({ models }) => ({
    models: models.map(model => (model.id === modelId ? merged(model, patch) : model)),
  }))
}

/** Answers the new service's id. There is one local engine, so its preset leads to the service that exists. */
export function addProvider(preset: ProviderPreset): string {
  const existing = getStoreState().settings?.providers.find(provider => provider.preset === 'kilnor')
  if (preset.preset === 'kilnor' && existing) return existing.id
  const added = newProviderFromPreset(preset)
  changeProviders(providers => [...providers, added])
  return added.id
}

export function removeProvider(id: string): void {
  changeProviders(providers => providers.filter(provider => provider.id !== id))
}

function changeProviders(change: (providers: ProviderEntry[]) => ProviderEntry[]): void {
  updateSettings(settings => ({ ...settings, providers: change(settings.providers) }))
}

function merged<Entry extends object>(entry: Entry, patch: Patch<Entry>): Entry {
  const changed = Object.entries({ ...entry, ...patch }).filter(([, value]) => value !== undefined)
  return Object.fromEntries(changed) as Entry
}
