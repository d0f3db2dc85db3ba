import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises'
import type { Net } from '../api'
import type { Routes } from './routes'

/** By then the first window stands, and hardly anybody has written a message. */
const readyAfter = 3000

/** The client for everything outside. Its library would hold up the first window: it is read a little later. */
export function createLateNet(routes: Routes): Net {
  let client: Promise<Net> | undefined
  const loaded = () => {
    client ??= load(routes)
    return client
  }
  void wait(readyAfter, undefined, { ref: false }).then(getReady)
  async function getReady(): Promise<void> {
    if (client) return
    await loaded()
    const { rehearse } = await import('./rehearse')
    await rehearse()
  }
  return {
    setProxy: choice => routes.choose(choice),
    fetch: async (url, o) => (await loaded()).fetch(url, o),
    webSocket: async (url, protocols) => (await loaded()).webSocket(url, protocols),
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
