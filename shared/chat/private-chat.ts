import { staysHere } from '../models/endpoints'
import type { ProviderEntry } from '../models/providers'
import { activeVariant, type Conversation } from './conversation'

/** Who gave a conversation's last answer, or is to give the first: a service by its name then, or its id now. */
export interface Answerer {
  name: string | undefined
  providerId: string | undefined
  model: string | undefined
}

/** What tells where a service runs its models. */
export type ServicePlace = Pick<ProviderEntry, 'id' | 'name' | 'baseURL' | 'preset' | 'models'>

export function answererOf({ modelRef, messages }: Pick<Conversation, 'modelRef' | 'messages'>): Answerer {
  const answers = messages.flatMap(message => (message.role === 'assistant' ? (activeVariant(message) ?? []) : []))
  // Where no usable model or key was there, nothing was sent.
  const { providerName: name, model = modelRef?.model } = answers.findLast(one => one.errorKind !== 'config') ?? {}
  return { name, providerId: modelRef?.providerId, model }
}

/** It was a model of this computer, or of a service that is no longer known. */
export function isHereOrGone(providers: readonly ServicePlace[], { name, providerId, model }: Answerer): boolean {
  const named = providers.filter(provider => provider.name === name)
  const services = named.length > 0 ? named : providers.filter(({ id }) => id === providerId)
  const isHere = services.some(service => {
    const entry = service.models.find(({ id }) => id === model)
    return staysHere(service, entry)
  })
  return isHere || (services.length === 0 && Boolean(name ?? providerId))
}

/** No online service may get to know what was said there. */
export function isPrivate(
  { providers }: { providers: readonly ServicePlace[] },
  conversation: Pick<Conversation, 'modelRef' | 'messages'>,
): boolean {
  return isHereOrGone(providers, answererOf(conversation))
}
