import { findPreset, newModelEntry } from '../../shared/models/provider-presets'
import type { ModelEntry, ModelRef, ProbeResult, ProviderEntry } from '../../shared/models/providers'
import { markEffortRejected, updateSettings } from '../state'

/**
 * Puts the service that the guide sets up among the user's, in place of the last one that it had set up. Models known of
 * the same service stay as they are. A second time, the user may have gone on and changed or removed it.
 */
export function storeService(service: ProviderEntry, modelIds: string[], probe?: ProbeResult, again = false): void {
  updateSettings(settings => {
    const { providers } = settings
    const old = providers.find(({ id }) => id === service.id)
    const same = old?.baseURL === service.baseURL && old.preset === service.preset ? old : undefined
    if (again && !same) return settings
    const models = modelsOf([...(same?.models ?? []).map(({ id }) => id), ...modelIds], same?.models).map(model =>
      model.id === probe?.model ? { ...model, ...seesPictures(probe) } : model,
    )
    const found = probe ?? same?.probe
    const entry: ProviderEntry = { ...service, ...(again && same), models, ...(found && { probe: found }) }
    const next = { ...settings, providers: [...providers.filter(({ id }) => id !== service.id), entry] }
    return probe?.thinking === 'no' ? markEffortRejected(next, service.id, probe.model) : next
  })
}

/** What the check has seen counts more than the service's list or the model's name. */
function seesPictures({ vision }: ProbeResult): Partial<ModelEntry> {
  return vision === 'ok' || vision === 'no' ? { vision: vision === 'ok', visionSet: true } : {}
}

/** New chats begin with this model of the service that the guide has set up. */
export function chooseDefaultModel(defaultModel: ModelRef): void {
  updateSettings(settings => ({
    ...settings,
    providers: settings.providers.map(service => {
      if (service.id !== defaultModel.providerId) return service
      const ids = [defaultModel.model, ...service.models.map(({ id }) => id), ...(findPreset(service)?.models ?? [])]
      return { ...service, models: modelsOf(ids, service.models) }
    }),
    defaultModel,
  }))
}

function modelsOf(ids: string[], known: ModelEntry[] = []): ModelEntry[] {
  return [...new Set(ids)].map(id => known.find(model => model.id === id) ?? newModelEntry(id))
}
