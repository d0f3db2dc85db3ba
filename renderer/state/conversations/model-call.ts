import type { OneShotRequest } from '../../../shared/channels/chat'
import type { ModelChoice } from '../../../shared/providers'

/** Names a model in a single question to it. */
export function modelCall({
  provider,
  model,
}: ModelChoice): Pick<OneShotRequest, 'baseURL' | 'apiKey' | 'model' | 'providerId' | 'providerName'> {
  return {
    baseURL: provider.baseURL,
    apiKey: provider.apiKey,
    model: model.id,
    providerId: provider.id,
    providerName: provider.name,
  }
}
