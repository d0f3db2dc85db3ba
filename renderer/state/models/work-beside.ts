/** What nobody asked for in a conversation: learning, titles, summaries, and turns that timers or news begin. */
import type { Conversation } from '../../../shared/chat/conversation'
import { isPrivate, lastListenerHere } from '../../../shared/chat/private-chat'
import { staysHere } from '../../../shared/models/endpoints'
import { enabledModels, livingModels, modelNamed, resolveModelChoice } from '../../../shared/models/model-choice'
import { isChatModel } from '../../../shared/models/model-kinds'
import type { ModelChoice } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'

type Chat = Pick<Conversation, 'modelRef' | 'messages'>

/**
 * The conversation's own model. What was said to a model of this computer goes to no online service: not when that
 * model has gone, and not because the user has picked another one but said nothing to it yet. Who knew it goes on, or
 * another of this computer.
 */
export function modelBeside(settings: Settings, conversation: Chat | undefined): ModelChoice | undefined {
  const own = resolveModelChoice(settings, conversation?.modelRef ?? settings.defaultModel)
  if (!own || staysHere(own.provider, own.model) || !conversation || !isPrivate(settings, conversation)) return own
  const here = livingModels(settings).filter(({ provider, model }) => staysHere(provider, model) && isChatModel(model))
  const heard = lastListenerHere(settings, conversation)
  const ofService = here.filter(({ provider }) => provider.id === heard?.service.id)
  return ofService.find(({ model }) => model.id === heard?.model.id) ?? ofService[0] ?? here[0]
}

/** Who answers what comes by itself. From a service that has gone, the model that the user has picked takes over at once. */
export function modelUnasked(settings: Settings, conversation: Chat): ModelChoice | undefined {
  const picked = modelNamed(enabledModels(settings), conversation.modelRef)
  return (!lastListenerHere(settings, conversation) && picked) || modelBeside(settings, conversation)
}
