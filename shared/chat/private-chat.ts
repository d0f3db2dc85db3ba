import { staysHere } from '../models/endpoints'
import { isChatModel } from '../models/model-kinds'
import type { ProviderEntry } from '../models/providers'
import { activeVariant, type Conversation } from './conversation'

/** Who was asked for an answer, or is to give the first: a service by its name then, or its id now. */
export interface Answerer {
  name: string | undefined
  providerId: string | undefined
  model: string | undefined
  /** It failed without a word: its service may have had no key, or not been reached. */
  failed: boolean
}

/** What tells where a service runs its models. */
export type ServicePlace = Pick<ProviderEntry, 'id' | 'name' | 'baseURL' | 'preset' | 'models'>

/** In turn, and once where one gave several answers in a row. */
export function answerersOf({ modelRef, messages }: Pick<Conversation, 'modelRef' | 'messages'>): Answerer[] {
  const answerers = messages.flatMap(message => {
    const answer = message.role === 'assistant' ? activeVariant(message) : undefined
    if (!answer) return []
    const { providerName: name, model, errorKind, parts } = answer
    // Since then, the user may have picked another one, and renamed or removed its service.
    const providerId = modelRef?.model === model ? modelRef.providerId : undefined
    return { name, providerId, model, failed: errorKind !== undefined && parts.length === 0 }
  })
  const first = { name: undefined, providerId: modelRef?.providerId, model: modelRef?.model, failed: false }
  if (answerers.length === 0) return [first]
  return answerers.filter(({ name, model, failed }, at) => {
    const next = answerers[at + 1]
    return next?.name !== name || next.model !== model || next.failed !== failed
  })
}

/**
 * A model of this computer, or of a service that is no longer known, was the last to hear all, or was told something
 * since: who makes a picture or video hears of nothing else.
 */
export function heardOnlyHere(providers: readonly ServicePlace[], answerers: readonly Answerer[]): boolean {
  const places = answerers.map(answerer => placeOf(providers, answerer))
  const last = places.findLastIndex(({ hearsAll }) => hearsAll)
  return places.slice(Math.max(0, last)).some(({ isHereOrGone }) => isHereOrGone)
}

/** The model of this computer that was the last to hear of it. Undefined where its service has gone. */
export function lastListenerHere(
  { providers }: { providers: readonly ServicePlace[] },
  conversation: Pick<Conversation, 'modelRef' | 'messages'>,
) {
  const places = answerersOf(conversation).map(answerer => placeOf(providers, answerer))
  return places.findLast(({ here, hearsAll }) => here || hearsAll)?.here
}

function placeOf(providers: readonly ServicePlace[], { name, providerId, model: id = '', failed }: Answerer) {
  const named = providers.filter(provider => provider.name === name)
  const services = named.length > 0 ? named : providers.filter(provider => provider.id === providerId)
  const models = services.map(service => ({
    service,
    model: service.models.find(model => model.id === id) ?? { id, enabled: false, vision: false },
  }))
  const isGone = models.length === 0 && Boolean(name ?? providerId)
  const here = models.find(({ service, model }) => staysHere(service, model))
  return {
    here,
    isHereOrGone: isGone || here !== undefined,
    hearsAll: !failed && models.every(({ model }) => isChatModel(model) && !model.caps?.image),
  }
}

/** No online service may get to know what was said there. */
export function isPrivate(
  { providers }: { providers: readonly ServicePlace[] },
  conversation: Pick<Conversation, 'modelRef' | 'messages'>,
): boolean {
  return heardOnlyHere(providers, answerersOf(conversation))
}
