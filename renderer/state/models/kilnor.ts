import { type KilnorState, kilnorPresetId } from '../../../shared/models/kilnor'
import type { ModelEntry, ProviderEntry } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'
import { ipcClient } from '../ipc'
import { getStoreState, setStoreState } from '../renderer-store'
import { updateSettings } from '../settings'

export function followKilnor(): void {
  ipcClient.onKilnorChanged(setKilnorState)
  void refreshKilnor()
}

/** Asks for what nobody tells of: files that were deleted by hand, a server that the user has started. */
export function refreshKilnor(): Promise<void> {
  return ipcClient.kilnorState().then(setKilnorState, () => {}) // the next change brings it
}

function setKilnorState(kilnor: KilnorState): void {
  setStoreState(() => ({ kilnor }))
  const { settings } = getStoreState()
  const synced = settings && withKilnorProvider(settings, kilnor)
  if (synced && synced !== settings) updateSettings(() => synced)
}

/** The settings with the installed engine as a service with its one model. The same record when they have it so. */
function withKilnorProvider(settings: Settings, state: KilnorState): Settings {
  const { installed, modelName, port, context, images } = state
  if (!installed || !modelName || !port) return settings
  const { providers, defaultModel } = settings
  const old = providers.find(({ preset }) => preset === kilnorPresetId)
  const [oldModel] = old?.models ?? []
  const model: ModelEntry = {
    ...oldModel,
    id: modelName,
    enabled: oldModel?.enabled ?? true,
    vision: images ?? oldModel?.vision ?? true,
    ...(context && { caps: { ...oldModel?.caps, context } }),
  }
  const provider: ProviderEntry = {
    ...(old ?? { id: kilnorPresetId, name: 'Kilnor', preset: kilnorPresetId, apiKey: '', enabled: true }),
    baseURL: `http://127.0.0.1:${port}/v1`,
    models: [model],
  }
  if (JSON.stringify(provider) === JSON.stringify(old)) return settings
  return {
    ...settings,
    providers: old ? providers.map(entry => (entry === old ? provider : entry)) : [...providers, provider],
    defaultModel: defaultModel?.providerId === provider.id ? { ...defaultModel, model: modelName } : defaultModel,
  }
}
