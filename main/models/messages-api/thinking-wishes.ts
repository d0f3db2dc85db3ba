import type { ChatRequest } from '../../../shared/chat/chat'
import { isAnthropicHost } from '../../../shared/models/api-format'
import type { ModelCall } from '../model-call'
import { hiddenThinkingModels, hostModelKey, noBlockBindingHosts, normalizeBaseUrl } from '../service/refusals'
import type { MessagesBody } from './messages-request'

/** To be sent with `block_binding`, which is refused without. */
export const blockBindingHeader = { 'anthropic-beta': 'thinking-binding-controls-2026-08-01' }

type Wish = Pick<ModelCall, 'facts' | 'think'> & { request: Pick<ChatRequest, 'baseURL' | 'model'> }

/** No effort was chosen, so that nothing has to be said of thinking but that it is to be shown. */
export function onlyAsksToShow({ request: { baseURL, model }, facts: { effort }, think }: Wish): boolean {
  if (think || hiddenThinkingModels.has(hostModelKey(baseURL, model))) return false
  return effort.fields[effort.default]?.body.thinking?.type === 'adaptive'
}

/**
 * Adds what we wish for where a model thinks by itself: to see its thoughts, and that those are left out to which
 * something before them no longer fits. A service that doesn't know this is asked without, see `recover`.
 */
export function withThinkingWishes(body: MessagesBody, call: ModelCall): MessagesBody {
  const { baseURL, model } = call.request
  if (call.think?.body.thinking?.type !== 'adaptive' && !onlyAsksToShow(call)) return body
  const isHidden = hiddenThinkingModels.has(hostModelKey(baseURL, model))
  const isBinding = isAnthropicHost(baseURL) && !noBlockBindingHosts.has(normalizeBaseUrl(baseURL))
  const thinking = {
    type: 'adaptive',
    ...(!isHidden && { display: 'summarized' }),
    ...(isBinding && { block_binding: { prefix_mismatch_behavior: 'drop_block' } }),
  }
  return { ...body, thinking }
}
