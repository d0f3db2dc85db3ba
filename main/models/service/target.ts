/** Where a request goes. */
export interface Target {
  baseURL: string
  model: string
}

export function normalizeBaseUrl(baseURL: string): string {
  return baseURL.trim().replace(/\/+$/, '').toLowerCase()
}

export function hostModelKey(baseURL: string, model: string): string {
  return `${normalizeBaseUrl(baseURL)}|${model}`
}
