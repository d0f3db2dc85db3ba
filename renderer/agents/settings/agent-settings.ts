import { isLocalEndpoint } from '../../../shared/models/endpoints'
import { enabledModels } from '../../../shared/models/model-choice'
import { isChatModel } from '../../../shared/models/model-kinds'
import { needsApiKey } from '../../../shared/models/provider-presets'
import type { ModelChoice } from '../../../shared/models/providers'
import type { AgentSettings } from '../../../shared/settings/settings'
import { useLoaded } from '../../content/use-loaded'
import { useReturn } from '../../kit/use-return'
import { currentFolders, updateSettings, useStore } from '../../state'

export function useAgentSettings(): AgentSettings {
  return useStore(({ settings }) => settings?.agents) ?? {}
}

/** A key that is given as undefined goes back to its default. */
export function changeAgentSettings(change: AgentSettings): void {
  updateSettings(settings => {
    const entries = Object.entries({ ...settings.agents, ...change }).filter(([, value]) => value !== undefined)
    return { ...settings, agents: Object.fromEntries(entries) }
  })
}

/** The chat models that agents can run on. One on this computer could not serve several of them at once. */
export function useAgentModels(): ModelChoice[] {
  const providers = useStore(({ settings }) => settings?.providers) ?? []
  return enabledModels({ providers }).filter(
    ({ provider, model }) =>
      isChatModel(model) && !isLocalEndpoint(provider.baseURL, provider.preset) && !needsApiKey(provider),
  )
}

/**
 * A list that the main process makes for the conversation's folders: null until it is there, empty when it failed. It
 * is asked for again when the folders change, by `reload`, and when the user comes back, maybe from editing its files.
 */
export function useFolderList<Item>(list: (folders: string[]) => Promise<Item[]>): [Item[] | null, reload: () => void] {
  const folders = useStore(state => JSON.stringify(currentFolders(state)))
  const { value, reload } = useLoaded(() => list(JSON.parse(folders)).catch(() => []), folders)
  useReturn(reload)
  return [value ?? null, reload]
}
