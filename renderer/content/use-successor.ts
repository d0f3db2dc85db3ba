import type { ListedModel } from '../../shared/channels/chat'
import { isGone } from '../../shared/models/model-end'
import type { ModelChoice } from '../../shared/models/providers'
import { findSuccessor } from '../state'
import { useLoaded } from './use-loaded'

/** What the service has now in place of this model, once that has gone. */
export function useSuccessor(choice: ModelChoice | undefined): ListedModel | undefined {
  const gone = choice && isGone(choice.model) ? choice : undefined
  const key = gone && `${gone.provider.id} ${gone.model.id}`
  const { value } = useLoaded(async () => ({ key, model: gone && (await findSuccessor(gone)) }), key)
  return value?.key === key ? value?.model : undefined
}
