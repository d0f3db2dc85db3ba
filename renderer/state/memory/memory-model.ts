/*
 * Picks the models that work on memory. memoryModelFor names the one to ask first, and
 * learningFallbacks takes that choice and lists up to three others for when it fails. Both work
 * only from the settings and the conversation they are given and change neither.
 */
import type { Conversation } from '../../../shared/chat/conversation'
import { isPrivate } from '../../../shared/chat/private-chat'
import { staysHere } from '../../../shared/models/endpoints'
import { livingModels, modelNamed, resolveModelChoice } from '../../../shared/models/model-choice'
import { isChatModel } from '../../../shared/models/model-kinds'
import { needsApiKey } from '../../../shared/models/provider-presets'
import type { ModelChoice } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'
import { pickLightModel } from '../models/light-model'
import { modelBeside } from '../models/work-beside'

const mostFallbacks = 3
/**
 * Tested against the model's id in any case of letters. "vl" counts only at the end of a word, as
 * in "qwen-vl"; the other words count anywhere in the id.
 */
const notForText = /vl\b|vision|embed|rerank|tts|audio|image|whisper|transcri|asr/i

/** Who learns and tidies: the model that the user chose for it, else a quick one of the conversation's service. */
export function memoryModelFor(settings: Settings, conversation: Conversation | undefined): ModelChoice | null {
  const chosen = modelNamed(livingModels(settings), settings.memory.model)
  if (chosen && !needsApiKey(chosen.provider) && isChatModel(chosen.model)) return chosen
  const own = modelBeside(settings, conversation)
  // A missing key ends the search with null here. No other service is tried in its place.
  return own && !needsApiKey(own.provider) ? pickLightModel(own) : null
}

/** Who is asked when that one fails: first the models that the user talks to anyway. */
export function learningFallbacks(settings: Settings, chosen: ModelChoice, conversation: Conversation): ModelChoice[] {
  const { defaultModel } = settings
  const usual = [conversation.modelRef ?? defaultModel, defaultModel].flatMap(
    ref => resolveModelChoice(settings, ref) ?? [],
  )
  // A private conversation may be read only by models that stay on this computer, so the user's
  // default model is dropped too if it is online.
  const mayAsk = isPrivate(settings, conversation)
    ? ({ provider, model }: ModelChoice) => staysHere(provider, model)
    : () => true
  // The chosen model leads the list so that it is recognised as a duplicate. The slice at the end
  // takes it off again.
  const taken = [chosen]
  for (const choice of [...usual, ...livingModels(settings)].filter(mayAsk)) {
    const light = pickLightModel(choice)
    if (light && canLearn(light) && !taken.some(other => isSame(other, light))) taken.push(light)
  }
  return taken.slice(1, 1 + mostFallbacks)
}

function canLearn({ provider, model }: ModelChoice): boolean {
  return !needsApiKey(provider) && isChatModel(model) && !notForText.test(model.id)
}

/**
 * Both ids must match: the same model at two services counts as two, and either can stand in for
 * the other.
 */
const isSame = (one: ModelChoice, other: ModelChoice) =>
  one.provider.id === other.provider.id && one.model.id === other.model.id
