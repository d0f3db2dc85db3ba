/** What nobody asked for in a conversation: learning, titles, summaries, and turns that timers or news begin. */
import type { Conversation } from '../../../shared/chat/conversation'
import { answerersOf, isPrivate } from '../../../shared/chat/private-chat'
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
  const here = livingModels(settings).filter(({ provider, model }) => staysHere(provider, model) && isChatModel(model))
  const last = answerersOf(conversation).at(-1)
  return here.find(({ provider, model }) => provider.name === last?.name && model.id === last.model) ?? here[0]
}
