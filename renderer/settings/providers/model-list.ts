import type { ListedModel } from '../../../shared/channels/chat'
import { withCaps } from '../../../shared/models/model-facts'
import { newModelEntry } from '../../../shared/models/provider-presets'
import type { ModelEntry } from '../../../shared/models/providers'

/** Few enough that a new user may want them all. */
const fewModels = 10

/** The models of a service after it was asked again: what it says of them is new, all else stays. */
export function mergeModelList(models: ModelEntry[], listed: ListedModel[]): ModelEntry[] {
  const told = new Map(listed.map(({ id, caps }) => [id, caps]))
  const known = new Set(models.map(({ id }) => id))
  const enabled = models.length === 0 && listed.length <= fewModels
  return [
    ...models.map(model => (told.has(model.id) ? withCaps(model, told.get(model.id)) : model)),
    ...listed.filter(({ id }) => !known.has(id)).map(({ id, caps }) => withCaps(newModelEntry(id, enabled), caps)),
  ]
}
