import { isAnthropicHost } from '../../../shared/models/api-format'
import { isAccountRelay, relayAuthHeaders } from '../../account'

export function joinApiUrl(address: string, path: string): string {
  return baseOf(address) + path
}

export function authHeaders({ baseURL, apiKey }: { baseURL: string; apiKey: string }): Record<string, string> {
  if (isAccountRelay(baseURL)) return relayAuthHeaders()
  return apiKey ? { Authorization: `Bearer ${apiKey}` } : {}
}

/** Where a service in the Messages format answers. */
export function messagesUrl(address: string): string {
  return `${versioned(baseOf(address))}/messages`
}

/** Where a service in the Messages format lists its models. */
export function messagesModelsUrl(address: string): string {
  return `${versioned(baseOf(address))}/models`
}

const versioned = (base: string) => (base.endsWith('/v1') ? base : `${base}/v1`)

/** Users paste all kinds of addresses, often the whole one of the chat. */
function baseOf(address: string): string {
  return address
    .trim()
    .replace(/\/+$/, '')
    .replace(/\/(chat\/completions|responses|messages)$/, '')
}

export function messagesHeaders(baseURL: string, apiKey: string): Record<string, string> {
  const headers = { 'Content-Type': 'application/json', 'anthropic-version': '2023-06-01' }
  if (isAccountRelay(baseURL)) return { ...headers, ...relayAuthHeaders() }
  if (!apiKey) return headers
  // Other services with this format look for the key in either place.
  const bearer: Record<string, string> = isAnthropicHost(baseURL) ? {} : { Authorization: `Bearer ${apiKey}` }
  return { ...headers, 'x-api-key': apiKey, ...bearer }
}
