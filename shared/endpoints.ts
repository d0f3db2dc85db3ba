const loopback = /^https?:\/\/(localhost|127(\.\d{1,3}){3}|\[::1\]|0\.0\.0\.0)(:\d+)?(\/|$)/i
const ollamaPort = /:11434(\/|$)/

/**
 * The service runs models on this computer, which cost nothing but time. Our own engine Kilnor does too, yet counts as
 * an online service: it is strong enough for their defaults.
 */
export function isLocalEndpoint(baseURL: string, preset: string): boolean {
  if (preset === 'kilnor') return false
  return preset === 'ollama' || loopback.test(baseURL.trim()) || ollamaPort.test(baseURL.trim())
}
