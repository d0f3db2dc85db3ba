import type { pageNews } from './channels'
import type { Subscriptions } from './channels/row'
import type { PagePort } from './page-port'

/** `window.zivel`: all that the main window's page has of the world outside it. */
export interface Bridge
  extends Pick<
      PagePort,
      'platform' | 'titleBar' | 'painted' | 'pathForFile' | 'loadable' | 'fromWeb' | 'stored' | 'live'
    >,
    Subscriptions<typeof pageNews> {
  /** Rejects with the handler's message, or with "blocked channel …" when the channel is none of the page's. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
}

declare global {
  interface Window {
    readonly zivel: Bridge
  }
}
