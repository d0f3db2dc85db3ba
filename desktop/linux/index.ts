import { readFile } from 'node:fs/promises'
import type { System } from '../system/system'
import { dialogs, hasDialogs } from './dialogs'
import { isOwnPeer } from './peer'
import { openPipe } from './pipe'
import { systemProxy } from './proxy'

export const linux: System = {
  readProxy: systemProxy,
  isOwnPeer,
  dialogs,
  hasDialogs,
  openDisplay: async (profile, pictures) => (await import('./display')).openDisplay(profile, pictures),
  commandLineOf: id => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => ''),
  openPipe,
  // The library for the message bus takes 40 ms to load: time that the browser's start leaves.
  openSession: async program => (await import('./session')).openSession(program),
}
