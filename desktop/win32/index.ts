import { missing } from '../missing'
import type { System } from '../system'
import { systemProxy } from './proxy'

export const win32: System = {
  readProxy: systemProxy,
  isOwnPeer: async () => true,
  dialogs: missing.dialogs,
  openDisplay: async () => null,
  openSession: async () => ({
    opener: { open: async () => 'Not available yet', showInFolder: async () => {}, trash: missing.shell.trash },
    tray: null,
    notices: null,
    keyStore: null,
    keepAwake: null,
    watchDark: async () => {},
  }),
}
