import { isAnthropicHost } from '../../../shared/models/api-format'
import type { ModelCall } from '../model-call'
import { hiddenThinkingModels, hostModelKey, noBlockBindingHosts, normalizeBaseUrl } from '../service/refusals'
import type { MessagesBody } from './messages-request'

/** To be sent with `block_binding`, which is refused without. */
export const blockBindingHeader = { 'anthropic-beta': 'thinking-binding-controls-2026-08-01' }

/**
 * Adds what we wish for where a model thinks by itself: to see its thoughts, and that those are left out to which
 * something before them no longer fits. A service that doesn't know this is asked without, see `recover`.
 */
export function withThinkingWishes(body: MessagesBody, { request, facts, think }: ModelCall): MessagesBody {
  const { baseURL, model } = request
  const { fields, default: usual } = facts.effort
  const thinksUnasked = !think && fields[usual]?.body.thinking?.type === 'adaptive'
  const isHidden = hiddenThinkingModels.has(hostModelKey(baseURL, model))
  if (think ? think.body.thinking?.type !== 'adaptive' : !thinksUnasked || isHidden) return body
  const isBinding = isAnthropicHost(baseURL) && !noBlockBindingHosts.has(normalizeBaseUrl(baseURL))
  const thinking = {
    type: 'adaptive',
    ...(!isHidden && { display: 'summarized' }),
    ...(isBinding && { block_binding: { prefix_mismatch_behavior: 'drop_block' } }),
  }
  return { ...body, thinking }
}
