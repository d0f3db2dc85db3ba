import type { DesktopNote } from '../../shared/channels/application'
import { ipcClient } from './ipc'
import { getStoreState } from './renderer-store'

/** A notice on the desktop, where the user wants them. */
export function notifyUser(note: DesktopNote): void {
  if (getStoreState().settings?.background?.notify === false) return
  ipcClient.notify(note).catch(() => {}) // the window shows the same
}
