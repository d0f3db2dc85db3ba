import type { Net } from '../../desktop'
import { isThisComputer } from '../../shared/models/endpoints'

interface Rules {
  /** What the user is told of an address that is refused. */
  refusal(origin: string): string
  /** A download that begins on this computer may stay on it in plain http. */
  orFromHere?: boolean
}

/** For downloads that will be run: whoever could change one on its way could run anything here. Redirects count too. */
export function httpsOnly(fetch: Net['fetch'], { refusal, orFromHere }: Rules): Net['fetch'] {
  return async (first, options) => {
    const isSafe = (url: URL) =>
      url.protocol === 'https:' || (orFromHere && isThisComputer(first) && isThisComputer(url.href))
    let url = new URL(first)
    for (let redirects = 0; ; redirects++) {
      if (!isSafe(url)) throw new Error(refusal(url.origin))
      const response = await fetch(url.href, { ...options, redirect: 'manual' })
      const next = response.status >= 300 && response.status < 400 && response.headers.get('location')
      if (!next || redirects === 10) return response
      await response.body?.cancel()
      url = new URL(next, url)
    }
  }
}
