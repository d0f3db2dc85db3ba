import { isAnthropicHost } from '../../../shared/models/api-format'
import type { ModelCall } from '../model-call'
import type { MessagesBody } from './messages-request'

/** No effort was chosen, so that nothing has to be said of thinking but that it is to be shown. */
export function onlyAsksToShow({ facts: { effort }, think }: Pick<ModelCall, 'facts' | 'think'>): boolean {
  return !think && effort.fields[effort.default]?.body.thinking?.type === 'adaptive'
}

/**
 * Adds what we wish for where a model thinks by itself: to see its thoughts, and that those are left out to which
 * something before them no longer fits.
 */
export function withThinkingWishes(body: MessagesBody, call: ModelCall): MessagesBody {
  if (call.think?.body.thinking?.type !== 'adaptive' && !onlyAsksToShow(call)) return body
  const thinking = {
    type: 'adaptive',
    display: 'summarized',
    ...(isAnthropicHost(call.request.baseURL) && { block_binding: { prefix_mismatch_behavior: 'drop_block' } }),
  }
  return { ...body, thinking }
}
