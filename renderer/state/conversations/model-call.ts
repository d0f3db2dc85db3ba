import type { ModelCallFields } from '../../../shared/memory'
import type { ModelChoice } from '../../../shared/providers'

export function modelCall({ provider, model }: ModelChoice): ModelCallFields {
  return {
    baseURL: provider.baseURL,
    apiKey: provider.apiKey,
    model: model.id,
    providerId: provider.id,
    providerName: provider.name,
  }
}
