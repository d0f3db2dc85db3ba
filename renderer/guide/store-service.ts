import { newModelEntry } from '../../shared/models/provider-presets'
import type { ModelEntry, ModelRef, ProbeResult, ProviderEntry } from '../../shared/models/providers'
import { getStoreState, markEffortRejected, updateSettings } from '../state'

/**
 * Puts the service that the guide sets up among the user's, in place of the last one that this run of the guide has added.
 * One with the same key is there already where the program was closed before the guide's end: that is gone on with.
 * Answers the id of the entry.
 */
export function storeService(service: ProviderEntry): string {
  const providers = getStoreState().settings?.providers ?? []
  const same = providers.filter(({ preset, baseURL }) => preset === service.preset && baseURL === service.baseURL)
  const known = same.find(({ apiKey }) => apiKey === service.apiKey) ?? same.find(({ id }) => id === service.id)
  const entry = known ? withModelsOf(known, service) : service
  updateSettings(settings => ({
    ...settings,
    providers: [...settings.providers.filter(({ id }) => id !== service.id && id !== entry.id), entry],
  }))
  return entry.id
}

/** Models that it has stay as they are. */
function withModelsOf(known: ProviderEntry, { apiKey, format, models }: ProviderEntry): ProviderEntry {
  const isOn = new Map(models.map(({ id, enabled }) => [id, enabled]))
  const added = models.filter(({ id }) => known.models.every(model => model.id !== id))
  const kept = known.models.map(model => ({ ...model, enabled: model.enabled || isOn.get(model.id) === true }))
  return { ...known, apiKey, ...(format && { format }), enabled: true, models: [...kept, ...added] }
}

/** A check finds this after the service was stored. By then the user may have changed or removed it. */
export function storeFindings({ id, preset, baseURL }: ProviderEntry, probe: ProbeResult): void {
  updateSettings(settings => {
    const { providers } = settings
    const isSame = (one: ProviderEntry) => one.id === id && one.preset === preset && one.baseURL === baseURL
    if (!providers.some(isSame)) return settings
    const next = { ...settings, providers: providers.map(one => (isSame(one) ? withFindings(one, probe) : one)) }
    return probe.thinking === 'no' ? markEffortRejected(next, id, probe.model) : next
  })
}

/** What the check has seen counts more than the model's name. */
function withFindings(service: ProviderEntry, probe: ProbeResult): ProviderEntry {
  const seen = probe.vision === 'ok' || probe.vision === 'no'
  const found = (model: ModelEntry): ModelEntry =>
    seen && model.id === probe.model ? { ...model, vision: probe.vision === 'ok', visionSet: true } : model
  return { ...service, models: service.models.map(found), probe }
}

/** New chats begin with this model of the service that the guide has set up. */
export function chooseDefaultModel(defaultModel: ModelRef): void {
  updateSettings(settings => ({
    ...settings,
    providers: settings.providers.map(service =>
      service.id === defaultModel.providerId
        ? { ...service, models: withModelOn(service.models, defaultModel) }
        : service,
    ),
    defaultModel,
  }))
}

function withModelOn(models: ModelEntry[], { model: id }: ModelRef): ModelEntry[] {
  if (!models.some(model => model.id === id)) return [newModelEntry(id), ...models]
  return models.map(model => (model.id === id ? { ...model, enabled: true } : model))
}
