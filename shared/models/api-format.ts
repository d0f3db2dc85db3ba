import { oneOf } from '../basics/values'
import { type ApiFormat, apiFormats, type ProviderEntry } from './providers'

/** The call style of a service. A single model may have its own. */
export function apiFormatOf({
  format,
  preset,
  baseURL,
}: Pick<ProviderEntry, 'format' | 'preset' | 'baseURL'>): ApiFormat {
  const usual = preset === 'anthropic' || isAnthropicHost(baseURL) ? 'anthropic' : 'openai'
  return oneOf(apiFormats, format) ?? usual
}

/** The service of the format's own maker. */
export function isAnthropicHost(baseURL: string): boolean {
  return /^https?:\/\/api\.anthropic\.com(:\d+)?(\/|$)/i.test(baseURL.trim())
}
