/*
 * Gathers what the program needs from macOS into one System, with fixed answers where nothing is
 * looked up.
 */
import type { System } from '../system/system'
import { dialogs } from './dialogs'
import { systemProxy } from './proxy'
import { openSession } from './session'

export const darwin: System = {
  readProxy: systemProxy,
  isOwnPeer: async () => true,
  commandLineOf: async () => '',
  dialogs,
  openDisplay: async () => null,
  openSession,
}
