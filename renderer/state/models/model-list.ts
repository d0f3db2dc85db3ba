import type { ListedModel } from '../../../shared/channels/chat'
import { isGone } from '../../../shared/models/model-end'
import { withCaps } from '../../../shared/models/model-facts'
import { isMediaModel, soundsLikeChat } from '../../../shared/models/model-kinds'
import { findPreset, newModelEntry } from '../../../shared/models/provider-presets'
import type { ModelEntry, ProviderEntry } from '../../../shared/models/providers'

/** Few enough that a new user may want them all. */
export const fewModels = 10

/**
 * The models of a service after it was asked again: what it says of them is new, all else stays. Of a new service all
 * are on that are good for something, or of many the chosen one.
 */
export function mergeModelList(models: ModelEntry[], listed: ListedModel[], chosen?: string): ModelEntry[] {
  const known = new Set(models.map(({ id }) => id))
  const isOn = (model: ListedModel) =>
    models.length === 0 && (listed.length > fewModels ? model.id === chosen : isUseful(model))
  return [
    ...renewModels(models, listed),
    ...listed
      .filter(({ id }) => !known.has(id))
      .sort((a, b) => a.id.localeCompare(b.id))
      .map(model => withCaps(newModelEntry(model.id, isOn(model)), model.caps)),
  ]
}

/** Models that a service has described anew. */
export function renewModels(models: ModelEntry[], listed: ListedModel[]): ModelEntry[] {
  const told = new Map(listed.map(({ id, caps }) => [id, caps]))
  return models.map(model => (told.has(model.id) ? withCaps(model, told.get(model.id)) : model))
}

function isUseful(model: ListedModel): boolean {
  return (chats(model) || makesMedia(model)) && !isGone(model)
}

const chats = ({ id, caps }: ListedModel) => caps?.chat ?? (!caps?.image && !caps?.video && soundsLikeChat(id))
const makesMedia = ({ id, caps }: ListedModel) => Boolean(caps?.image || caps?.video) || isMediaModel(id)

/**
 * The models to talk with, in the order in which a new user should be offered them: those that the service is known
 * for, then what calls tools, as the service has listed it. A list may lack some that work.
 */
export function modelsToOffer(service: Pick<ProviderEntry, 'preset'>, listed: ListedModel[]): string[] {
  const isListed = (id: string) => listed.some(model => model.id === id)
  const known = (findPreset(service.preset)?.models ?? []).toSorted((a, b) => Number(isListed(b)) - Number(isListed(a)))
  const others = listed
    .filter(model => chats(model) && !isGone(model))
    .toSorted((a, b) => drawbacks(a) - drawbacks(b))
    .map(({ id }) => id)
  return [...new Set([...known, ...others])]
}

const drawbacks = ({ caps }: ListedModel) => (caps?.tools === false ? 2 : 0) + (caps?.leaving ? 1 : 0)
