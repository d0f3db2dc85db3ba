import type { Bridge } from '../../shared/bridge'
import { pageNews, pageRequests } from '../../shared/channels'
import type { Requests, Subscriptions } from '../../shared/channels/row'
import { translate } from '../../shared/texts/translate'

type Listen = (listener: () => void) => () => void

// Looked up at each call, so that a test can put its own bridge in place at any time. Half a bridge is enough: what it
// lacks never happens.
const bridge = (): Pick<Bridge, 'invoke'> & Partial<Bridge> => window.zivel

const requests = Object.fromEntries(
  Object.entries(pageRequests).map(([name, { channel }]) => [
    name,
    (...args: unknown[]) => bridge().invoke(channel, ...args),
  ]),
) as Requests<typeof pageRequests>

const subscriptions = Object.fromEntries(
  Object.keys(pageNews).map(name => [
    name,
    (listener: () => void) => {
      const listen: Listen | undefined = Reflect.get(bridge(), name)
      return listen?.(listener) ?? (() => {})
    },
  ]),
) as Subscriptions<typeof pageNews>

/** The page's road to the main process: a method for every row of the channel table, and the bridge's own services. */
export const ipcClient = {
  ...requests,
  ...subscriptions,

  setOverlay: (color: string, symbolColor: string, base: string) => requests.setOverlay({ color, symbolColor, base }),
  scheduleRevoke: (id: string, scope: string) => requests.scheduleRevoke({ id, scope }),
  cronDelete: (convId: string, id: string) => requests.cronDelete({ convId, id }),
  cronReword: (convId: string, id: string, prompt: string) => requests.cronReword({ convId, id, prompt }),
  cronLoop: (convId: string, text: string, folders: string[]) => requests.cronLoop({ convId, text, folders }),
  adminCards: (filter: Parameters<typeof requests.adminCards>[0] = {}) => requests.adminCards(filter),

  get platform() {
    return window.zivel.platform
  },
  get titleBar() {
    return window.zivel.titleBar
  },
  /** Says that the page has drawn, which lifts the picture held over it during a reload. */
  painted: () => bridge().painted?.(),
  /** Where a dropped or picked file lies on disk; empty when nobody knows. */
  pathForFile: async (file: File) => (await bridge().pathForFile?.(file)) ?? '',
  /** A stored address as `src` and `fetch` need it, and back. */
  loadable: (address: string) => window.zivel.loadable(address),
  stored: (src: string) => window.zivel.stored(src),
  /** The same for a medium of the web: the page itself may load nothing from there. */
  fromWeb: (address: string) => window.zivel.fromWeb(address),
  /** Shows a hidden page in the box and lets the user work in it. */
  live: (box: HTMLElement, pageId: string) => window.zivel.live(box, pageId),
}

/** What to show of a failed call, without what a channel may have put in front of the message. */
export function cleanIpcError(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  if (/\b(ENOSPC|EDQUOT): /.test(message)) return translate('磁盘满了')
  if (/\b(EACCES|EPERM|EROFS|EBUSY): /.test(message)) return translate('没有权限，或者文件正被别的程序使用')
  return message.replace(/^Error invoking remote method '[^']*': /, '').replace(/^Error: /, '')
}

export const isMac = () => ipcClient.platform === 'darwin'
export const isWindows = () => ipcClient.platform === 'win32'

/** The key that shortcuts are held with, as it is written on the keyboard. */
export const modKeyLabel = () => (isMac() ? '⌘' : 'Ctrl')
