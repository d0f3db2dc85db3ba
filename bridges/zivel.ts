import type { Bridge } from '../shared/bridge'
import { pageNews, pageRequests } from '../shared/channels'
import type { Subscriptions } from '../shared/channels/row'
import type { PagePort } from '../shared/page-port'

/** Gives the main window's page its bridge. Frames get none: they may show pages that a model wrote. */
export default function openBridge(port: PagePort): void {
  if (window !== window.top) return
  Object.defineProperty(window, 'zivel', { value: Object.freeze(bridgeOver(port)), enumerable: true })
}

function bridgeOver(port: PagePort): Bridge {
  const allowed = new Set(Object.values(pageRequests).map(row => row.channel))
  return {
    platform: port.platform,
    titleBar: port.titleBar,
    async invoke(channel, ...args) {
      if (!allowed.has(channel)) throw new Error(`blocked channel ${channel}`)
      return port.invoke(channel, ...args)
    },
    ...subscriptionsOver(port),
    painted: () => port.painted(),
    pathForFile: file => port.pathForFile(file),
    loadable: address => port.loadable(address),
    fromWeb: address => port.fromWeb(address),
    stored: src => port.stored(src),
    live: (box, pageId) => port.live(box, pageId),
  }
}

function subscriptionsOver(port: PagePort) {
  return Object.fromEntries(
    Object.entries(pageNews).map(([name, { channel }]) => [
      name,
      // A function of its own for each subscription, so that ending one leaves others with the same listener alone.
      (listener: (payload: unknown) => void) => port.on(channel, (payload: unknown) => listener(payload)),
    ]),
  ) as Subscriptions<typeof pageNews>
}
