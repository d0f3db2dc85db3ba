import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Net } from '../api'
import type { Routes } from './routes'

/** The client for everything outside, read with the first request: its library would hold up the first window. */
export function createLateNet(routes: Routes): Net {
  let client: Promise<Net> | undefined
  const loaded = () => {
    client ??= load(routes)
    return client
  }
  return {
    setProxy: choice => routes.choose(choice),
    fetch: async (url, o) => (await loaded()).fetch(url, o),
    webSocket: async (url, protocols) => (await loaded()).webSocket(url, protocols),
    addressesOf: host => routes.addressesOf(host),
  }
}

/** In several turns: each step takes some 30 ms, and pages wait for their answers meanwhile. */
async function load(routes: Routes): Promise<Net> {
  await nextTurn()
  new Headers() // Node reads its own web classes at their first use
  const { createNet } = await import('./client')
  await nextTurn()
  return createNet(routes)
}
