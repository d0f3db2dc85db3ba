import { keyIn, narrowText } from '../../shared/basics/values'
import { findPreset, newProviderFromPreset } from '../../shared/models/provider-presets'
import type { ProviderEntry } from '../../shared/models/providers'
import type { Answers } from './use-guide'

/** The service as the user has described it. */
export function enteredService({ service, key, address, ollama }: Answers, id: string): ProviderEntry {
  const preset = findPreset(service ?? '')
  if (!preset) throw new Error(`No service ${service}`)
  const entry = { ...newProviderFromPreset(preset), id }
  if (preset.preset === 'ollama') return { ...entry, baseURL: `${narrowText(ollama).replace(/(\/v1)?\/*$/, '')}/v1` }
  if (preset.preset !== 'custom') return { ...entry, apiKey: keyIn(key) }
  const baseURL = narrowText(address)
  return { ...entry, name: hostWithoutApi(baseURL) || entry.name, baseURL, apiKey: keyIn(key) }
}

/** What to call a service of which only the address is known; empty when it has no host. */
function hostWithoutApi(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname.replace(/^api\./, '') : ''
}
