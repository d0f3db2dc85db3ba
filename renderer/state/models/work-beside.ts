/** What nobody asked for in a conversation: learning, titles, summaries, and turns that timers or news begin. */
import type { Conversation } from '../../../shared/chat/conversation'
import { isPrivate, lastListenerHere } from '../../../shared/chat/private-chat'
import { staysHere } from '../../../shared/models/endpoints'
import { livingModels, resolveModelChoice } from '../../../shared/models/model-choice'
import { isChatModel } from '../../../shared/models/model-kinds'
import type { ModelChoice } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'

type Chat = Pick<Conversation, 'modelRef' | 'messages'>

/**
 * The conversation's own model. What was said to a model of this computer goes to no online service: not when that
 * model has gone, and not because the user has picked another one but said nothing to it yet.
 */
export function modelBeside(settings: Settings, conversation: Chat | undefined): ModelChoice | undefined {
  const own = resolveModelChoice(settings, conversation?.modelRef ?? settings.defaultModel)
  if (!own || staysHere(own.provider, own.model) || !conversation || !isPrivate(settings, conversation)) return own
  return livingModels(settings).find(({ provider, model }) => staysHere(provider, model) && isChatModel(model))
}

/**
 * Who answers what comes by itself: the conversation's own model. One that the user has picked in a private conversation and
 * told nothing yet hears of it from them alone; until then, who knew it goes on. It takes over at once from one that has
 * gone.
 */
export function modelUnasked(settings: Settings, conversation: Chat): ModelChoice | undefined {
  const { modelRef } = conversation
  const own = resolveModelChoice(settings, modelRef ?? settings.defaultModel)
  if (!own || staysHere(own.provider, own.model) || !isPrivate(settings, conversation)) return own
  const { service, model: heard } = lastListenerHere(settings, conversation) ?? {}
  if (!service) return own.provider.id === modelRef?.providerId && own.model.id === modelRef.model ? own : undefined
  const former = resolveModelChoice(settings, { providerId: service.id, model: heard?.id ?? '' })
  return former && staysHere(former.provider, former.model) ? former : undefined
}
