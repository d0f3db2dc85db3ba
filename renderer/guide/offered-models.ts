import { accountPresetId } from '../../shared/account/account'
import { formatPrice } from '../../shared/models/prices'
import { getStoreState } from '../state'
import type { Guide } from './use-guide'

export interface OfferedModel {
  id: string
  name: string
  /** Per million tokens, in and out. */
  price?: string
}

export const isAccountRoute = ({ answers }: Guide) => answers.service === accountPresetId

/** The models that new chats could begin with. */
export function offeredModels(guide: Guide): OfferedModel[] {
  if (!isAccountRoute(guide)) return guide.check.models.map(id => ({ id, name: id }))
  return (guide.account.models ?? []).map(({ id, name = id, price }) => ({
    id,
    name,
    price: price && `${formatPrice(price.in)} / ${formatPrice(price.out)}`,
  }))
}

/** The user's choice, as long as it is offered; else the first model. */
export function chosenModel(guide: Guide): OfferedModel | undefined {
  const models = offeredModels(guide)
  return models.find(({ id }) => id === guide.answers.model) ?? models[0]
}

/** The id of the service that the models belong to. */
export function chosenServiceId(guide: Guide): string {
  if (!isAccountRoute(guide)) return guide.check.serviceId
  const providers = getStoreState().settings?.providers ?? []
  return providers.find(({ preset }) => preset === accountPresetId)?.id ?? accountPresetId
}
