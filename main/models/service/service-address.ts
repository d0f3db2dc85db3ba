import { isAnthropicHost } from '../../../shared/models/api-format'
import { isAccountRelay, relayAuthHeaders } from '../../account'

/** Users paste all kinds of addresses, often the whole one of the chat. */
export function joinApiUrl(base: string, path: string): string {
  const trimmed = trimAddress(base)
  const chat = '/chat/completions'
  if (!trimmed.endsWith(chat)) return trimmed + path
  if (path === chat) return trimmed
  return path === '/models' ? trimmed.slice(0, -chat.length) + path : trimmed + path
}

export function authHeaders({ baseURL, apiKey }: { baseURL: string; apiKey: string }): Record<string, string> {
  if (isAccountRelay(baseURL)) return relayAuthHeaders()
  return apiKey ? { Authorization: `Bearer ${apiKey}` } : {}
}

/** Where a service in the Messages format answers. */
export function messagesUrl(base: string): string {
  const trimmed = trimAddress(base)
  return trimmed.endsWith('/v1/messages') ? trimmed : `${versioned(trimmed)}/messages`
}

/** Where a service in the Messages format lists its models. */
export function messagesModelsUrl(base: string): string {
  return `${versioned(trimAddress(base).replace(/\/messages$/, ''))}/models`
}

const versioned = (address: string) => (address.endsWith('/v1') ? address : `${address}/v1`)

function trimAddress(address: string): string {
  return address.trim().replace(/\/+$/, '')
}

export function messagesHeaders(baseURL: string, apiKey: string): Record<string, string> {
  const headers = { 'Content-Type': 'application/json', 'anthropic-version': '2023-06-01' }
  if (isAccountRelay(baseURL)) return { ...headers, ...relayAuthHeaders() }
  if (!apiKey) return headers
  // Other services with this format look for the key in either place.
  const bearer: Record<string, string> = isAnthropicHost(baseURL) ? {} : { Authorization: `Bearer ${apiKey}` }
  return { ...headers, 'x-api-key': apiKey, ...bearer }
}
