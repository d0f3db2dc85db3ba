import type { System } from '../system/system'
import { dialogs } from './dialogs'
import { systemProxy } from './proxy'
import { openSession } from './session'

export const win32: System = {
  readProxy: systemProxy,
  isOwnPeer: async () => true,
  dialogs,
  openDisplay: async () => null,
  openSession,
}
