import type { ModelEntry } from './providers'

/** Five ways to ask whether a service is close by. They look alike, and each is right in its own place. */

const loopback = /^https?:\/\/(localhost|127(\.\d{1,3}){3}|\[::1\]|0\.0\.0\.0)(:\d+)?(\/|$)/i
const ollamaPort = /:11434(\/|$)/

/**
 * For defaults and choices: the service runs models on this computer, which cost nothing but time. Our own engine
 * Kilnor does too, yet counts as an online service: it is strong enough for their defaults.
 */
export function isLocalEndpoint(baseURL: string, preset?: string): boolean {
  return preset === 'ollama' || isLocalServer(baseURL, preset)
}

/** For what must not leave this computer unasked. Of a model that is known, it also counts where that one runs. */
export function staysHere(service: { baseURL: string; preset?: string }, model?: ModelEntry): boolean {
  const { baseURL, preset } = service
  return !model?.caps?.remote && (preset === 'kilnor' || isLocalEndpoint(baseURL, preset))
}

/**
 * For requests on their way: the same by the address alone, as an Ollama on another computer answers like any server
 * there.
 */
export function isLocalServer(baseURL: string, preset?: string): boolean {
  if (preset === 'kilnor') return false
  return loopback.test(baseURL.trim()) || ollamaPort.test(baseURL.trim())
}

/** For what only Ollama can: its own chat requests, loading a model, asking what a model is able to do. */
export function isOllamaEndpoint(baseURL: string, preset?: string): boolean {
  return preset === 'ollama' || ollamaPort.test(baseURL.trim())
}

/**
 * Where such an Ollama answers in its own language: its address without "/v1". A proxy may have it under a path. Null for
 * all other services.
 */
export function ollamaOrigin(baseURL: string, preset?: string): string | null {
  const [origin = null] = /^https?:\/\/[^/?#]+(\/(?!(v1|api)(\/|$))[^/?#]+)*/i.exec(baseURL.trim()) ?? []
  return isOllamaEndpoint(baseURL, preset) ? origin : null
}

/** For advice after a refused connection: the user can start the server, as it belongs on this very computer. */
export function isThisComputer(baseURL: string): boolean {
  return /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\]|0\.0\.0\.0)(:\d+)?(\/|$)/i.test(baseURL)
}
