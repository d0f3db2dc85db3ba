import type { ApiFormat, ProviderEntry } from './providers'

/** The call style of a service. A single model may have its own. */
export function apiFormatOf({
  format,
  preset,
  baseURL,
}: Pick<ProviderEntry, 'format' | 'preset' | 'baseURL'>): ApiFormat {
  if (format === 'openai' || format === 'anthropic') return format
  return preset === 'anthropic' || /^https?:\/\/api\.anthropic\.com(:\d+)?(\/|$)/i.test(baseURL.trim())
    ? 'anthropic'
    : 'openai'
}
