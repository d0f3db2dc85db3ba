import type { Net } from '../api'
import type { Routes } from './routes'

/** The client for everything outside, read with the first request: its library would hold up the first window. */
export function createLateNet(routes: Routes): Net {
  let client: Promise<Net> | undefined
  const loaded = () => {
    client ??= import('./client').then(({ createNet }) => createNet(routes))
    return client
  }
  return {
    setProxy: choice => routes.choose(choice),
    fetch: async (url, o) => (await loaded()).fetch(url, o),
    webSocket: async (url, protocols) => (await loaded()).webSocket(url, protocols),
  }
}
