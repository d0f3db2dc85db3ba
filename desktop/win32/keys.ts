/*
 * Shares the one Escape key among several takers; the latest to take it hears it.
 */
import type { GlobalKeys } from '../api'
import { listener } from './listener'

export function createKeys(): GlobalKeys {
  const listeners = new Set<() => void>()
  listener().on('keyPressed', () => [...listeners].at(-1)?.())
  return {
    async take(_key, fn) {
      // Null means that Windows refused the key. Later takers needn't ask again.
      if (listeners.size === 0 && !(await listener().call('takeEscape'))) return null
      listeners.add(fn)
      return async () => {
        if (listeners.delete(fn) && listeners.size === 0) await listener().call('giveEscapeBack')
      }
    },
  }
}
