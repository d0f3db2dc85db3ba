import type { System } from '../system/system'
import { dialogs } from './dialogs'
import { systemProxy } from './proxy'

/** Read at once on Windows, as children must be held from their first moment on. */
let processes: typeof import('./calls/processes') | undefined
if (process.platform === 'win32') {
  void import('./calls/processes').then(calls => {
    processes = calls
  })
}

// Windows' functions are reached through a library that is of no use elsewhere: all who call them are read on first use.
export const win32: System = {
  readProxy: systemProxy,
  isOwnPeer: async socket => (await import('./peer')).isOwnPeer(socket),
  dialogs,
  openDisplay: async (_profile, pictures) => (await import('./display')).openDisplay(pictures),
  openSession: async program => (await import('./session')).openSession(program),
  onSessionEnd: tell => void import('./listener').then(({ listener }) => listener().on('sessionEnds', tell)),
  commandLineOf: async id => (await import('./calls/processes')).commandLineOf(id),
  signerOf: async path => (await import('./waiting')).waitFor('signerOf', path),
  holdProcess: id => processes?.hold(id) ?? null,
}
