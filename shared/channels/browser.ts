import type { BrowserTabState } from '../browser'
import { ask, tell } from './row'

/** What the assistant sees and uses on the screen: the built-in browser, other programs, pictures of the screen. */
export const browserRequests = {
  browserPlace: ask('browser:place'),
  browserGet: ask<[convId: string], BrowserTabState | null>('browser:get', null),
  browserShot: ask('browser:shot', null),
  browserGo: ask('browser:go'),
  browserHold: ask<[convId: string, held: boolean], boolean>('browser:hold'),
  browserClear: ask('browser:clear'),
  /** The user has done with the computer: the assistant looks at the screen again and goes on. */
  computerResume: ask<[convId: string], boolean>('computer:resume'),
  computerStop: ask<[convId: string], boolean>('computer:stop'),
  computerCheck: ask('computer:check'),
  capture: ask('capture:start'),
  prepareCapture: ask('capture:prepare'),
}

export const browserNews = {
  onBrowserState: tell<BrowserTabState>('browser:state'),
  /** The id of a conversation whose browser is to be shown. */
  onBrowserReveal: tell<string>('browser:reveal'),
}
