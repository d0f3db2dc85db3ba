import { isAccountRelay, relayAuthHeaders } from '../account'

/** Users paste all kinds of addresses, often the whole one of the chat. */
export function joinApiUrl(base: string, path: string): string {
  const trimmed = base.trim().replace(/\/+$/, '')
  const chat = '/chat/completions'
  if (!trimmed.endsWith(chat)) return trimmed + path
  if (path === chat) return trimmed
  return path === '/models' ? trimmed.slice(0, -chat.length) + path : trimmed + path
}

export function authHeaders({ baseURL, apiKey }: { baseURL: string; apiKey: string }): Record<string, string> {
  if (isAccountRelay(baseURL)) return relayAuthHeaders()
  return apiKey ? { Authorization: `Bearer ${apiKey}` } : {}
}
