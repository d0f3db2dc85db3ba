import { modelLabel } from '../../../shared/models/model-labels'
import type { ModelChoice, ProviderEntry } from '../../../shared/models/providers'

/** The models of one service. */
export interface ModelGroup {
  provider: ProviderEntry
  choices: ModelChoice[]
}

/** Models by service, in the order of the settings; with a search only those whose name or service holds it. */
export function modelGroups(choices: ModelChoice[], search: string): ModelGroup[] {
  const wanted = search.trim().toLowerCase()
  const found = choices.filter(({ provider, model }) =>
    [model.id, modelLabel(model.id, provider.id), provider.name].some(name => name.toLowerCase().includes(wanted)),
  )
  const groups = new Map<string, ModelGroup>()
  for (const choice of found) {
    const group = groups.get(choice.provider.id) ?? { provider: choice.provider, choices: [] }
    group.choices.push(choice)
    groups.set(choice.provider.id, group)
  }
  return [...groups.values()]
}
