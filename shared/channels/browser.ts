import type { BrowserTabState } from '../browser'
import { ask, tell } from './row'

/** The built-in browser, in which the assistant works and the user can watch and take over. */
export const browserRequests = {
  browserPlace: ask('browser:place'),
  browserGet: ask<[convId: string], BrowserTabState | null>('browser:get', null),
  browserShot: ask('browser:shot', null),
  browserGo: ask('browser:go'),
  browserHold: ask<[convId: string, held: boolean], boolean>('browser:hold'),
  browserClear: ask('browser:clear'),
}

export const browserNews = {
  onBrowserState: tell<BrowserTabState>('browser:state'),
  /** The id of a conversation whose browser is to be shown. */
  onBrowserReveal: tell<string>('browser:reveal'),
}
