import type { BrowserRect, BrowserTabState } from '../browser'
import { ask, tell } from './row'

/** The built-in browser, in which the assistant works and the user can watch and take over. */
export const browserRequests = {
  /** Shows that conversation's tab and lets all others rest; with null, all. */
  browserPlace: ask<[convId: string | null, rect: BrowserRect | null], boolean>('browser:place'),
  browserGet: ask<[convId: string], BrowserTabState | null>('browser:get'),
  /** A PNG as a data URL. */
  browserShot: ask<[convId: string], string | null>('browser:shot'),
  /** "back", "forward", "reload" or "stop"; anything else is an address, or words to search for. */
  browserGo: ask<[convId: string, what: string], boolean>('browser:go'),
  browserHold: ask<[convId: string, held: boolean], boolean>('browser:hold'),
  /** To the page's question; a text is for a prompt. `enough`: it gets no other before the next press. */
  browserAnswer: ask<[convId: string, answer: boolean | string, enough: boolean], boolean>('browser:answer'),
  browserClear: ask<[], boolean>('browser:clear'),
}

export const browserNews = {
  onBrowserState: tell<BrowserTabState>('browser:state'),
  /** The id of a conversation whose browser is to be shown. */
  onBrowserReveal: tell<string>('browser:reveal'),
}
