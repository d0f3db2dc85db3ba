import { newProviderFromPreset, type ProviderPreset } from '../../../shared/models/provider-presets'
import { changeProviders, getStoreState } from '../../state'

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
