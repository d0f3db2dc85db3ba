import type { ProviderEntry } from './providers'

/** Names that the account service gives its models, by service and id, and by id alone where only one service has it. */
const labels = new Map<string, string>()

const keyOf = (provider: string, modelId: string) => `${provider}\n${modelId}`

/** To be called with every new list of services. */
export function rebuildModelLabels(providers: ProviderEntry[]): void {
  labels.clear()
  const ids = providers.flatMap(provider => provider.models.map(model => model.id))
  for (const provider of providers) {
    for (const { id, label } of provider.models) {
      if (!label || label === id) continue
      labels.set(keyOf(provider.id, id), label)
      labels.set(keyOf(provider.name, id), label)
      if (ids.indexOf(id) === ids.lastIndexOf(id)) labels.set(id, label)
    }
  }
}

/** What to call a model on the screen. The service may be given by id or by name. */
export function modelLabel(modelId: string, provider?: string): string {
  const label = (provider !== undefined && labels.get(keyOf(provider, modelId))) || labels.get(modelId)
  return label ?? (modelId.split('/').at(-1) || modelId).replace(/:latest$/, '')
}
