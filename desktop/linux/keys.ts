import type { GlobalKeys } from '../api'
import { call, type X11 } from './x11'

const escapeKey = 9
/** Caps Lock and Num Lock count as modifiers, and "any modifier" is refused when another program has taken one of them. */
const modifierSets = [0, 2, 16, 18]
const asynchronous = 1

export function createX11Keys({ client, root }: X11): GlobalKeys {
  const listeners = new Set<() => void>()
  client.on('event', event => {
    if (event.name === 'KeyPress' && event.keycode === escapeKey) [...listeners].at(-1)?.()
  })
  const letGo = () => {
    for (const modifiers of modifierSets) client.UngrabKey(root, escapeKey, modifiers)
  }

  return {
    async take(_key, fn) {
      const grabs = modifierSets.map(modifiers =>
        call(done => client.GrabKey(root, false, modifiers, escapeKey, asynchronous, asynchronous, done)),
      )
      const taken = (await Promise.allSettled(grabs)).every(grab => grab.status === 'fulfilled')
      if (!taken && listeners.size === 0) letGo()
      if (!taken) return null
      listeners.add(fn)
      return async () => {
        listeners.delete(fn)
        if (listeners.size === 0) letGo()
        await call(done => client.GetInputFocus(done)) // the server answers in order
      }
    },
  }
}
