import type { ModelCallFields } from '../../../shared/memory'
import { isGone } from '../../../shared/models/model-end'
import { isChatModel } from '../../../shared/models/model-kinds'
import type { ModelChoice } from '../../../shared/models/providers'

/** Think long, which small jobs aren't worth. */
const reasoningNames = /reason|think|qwq|r1\b|\bo[134]\b|o[134]-/i
/** Made for other things than answering in words. */
const specialNames = /vl|vision|embed|rerank|tts|audio|image/i

/** The model for small jobs beside a conversation, such as its title: its own, or a quicker one of the same service. */
export function pickLightModel({ provider, model }: ModelChoice): ModelChoice | null {
  const chats = isChatModel(model) && !isGone(model)
  if (chats && !reasoningNames.test(model.id)) return { provider, model }
  const light = provider.models.find(
    other =>
      other.enabled &&
      !isGone(other) &&
      (!other.caps?.remote || model.caps?.remote) &&
      !reasoningNames.test(other.id) &&
      !specialNames.test(other.id) &&
      isChatModel(other),
  )
  if (light) return { provider, model: light }
  return chats ? { provider, model } : null
}

export function modelCall({ provider, model }: ModelChoice): ModelCallFields {
  return {
    baseURL: provider.baseURL,
    apiKey: provider.apiKey,
    model: model.id,
    providerId: provider.id,
    providerName: provider.name,
  }
}
