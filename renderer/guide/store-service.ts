import { newModelEntry } from '../../shared/models/provider-presets'
import type { ModelEntry, ModelRef, ProbeResult, ProviderEntry } from '../../shared/models/providers'
import { markEffortRejected, updateSettings } from '../state'

/**
 * Puts the service that the guide sets up among the user's, in place of the last one that it had set up. Models known of
 * the same service stay as they are. What a check finds comes later: by then the user may have changed or removed it.
 */
export function storeService(service: ProviderEntry, probe?: ProbeResult): void {
  updateSettings(settings => {
    const { providers } = settings
    const old = providers.find(({ id }) => id === service.id)
    const same = old?.baseURL === service.baseURL && old.preset === service.preset ? old : undefined
    if (probe && !same) return settings
    const entry = probe && same ? withFindings(same, probe) : withKnownModels(service, same)
    const next = { ...settings, providers: [...providers.filter(({ id }) => id !== service.id), entry] }
    return probe?.thinking === 'no' ? markEffortRejected(next, service.id, probe.model) : next
  })
}

function withKnownModels(service: ProviderEntry, same: ProviderEntry | undefined): ProviderEntry {
  const models = service.models.map(model => {
    const known = same?.models.find(({ id }) => id === model.id)
    return known ? { ...known, enabled: known.enabled || model.enabled } : model
  })
  return { ...service, models, ...(same?.probe && { probe: same.probe }) }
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
