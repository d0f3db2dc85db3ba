import type { ApiFormat, ProviderEntry } from './providers'

/** The call style of a service. A single model may have its own. */
export function apiFormatOf({
  format,
  preset,
  baseURL,
}: Pick<ProviderEntry, 'format' | 'preset' | 'baseURL'>): ApiFormat {
  if (format === 'openai' || format === 'anthropic') return format
  return preset === 'anthropic' || isAnthropicHost(baseURL) ? 'anthropic' : 'openai'
}

/** The service of the format's own maker. */
export function isAnthropicHost(baseURL: string): boolean {
  return /^https?:\/\/api\.anthropic\.com(:\d+)?(\/|$)/i.test(baseURL.trim())
}
