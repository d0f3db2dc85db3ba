import { win32 } from 'node:path'
import type { AppWindow, Dialogs } from '../api'
import type { FileQuestion } from './calls/dialogs'

const askForFiles = async (over: AppWindow | null, question: Omit<FileQuestion, 'owner'>) =>
  (await import('./waiting')).waitAlone('askForFiles', { ...question, owner: handleOf(over) })
const handleOf = (over: AppWindow | null) => Number(over?.nativeHandle ?? 0)

/** Windows' own dialogs. */
export const dialogs: Dialogs = {
  openFiles: (over, o) => askForFiles(over, { kind: 'open', ...o }),
  openFolders: (over, { start, ...o }) => askForFiles(over, { kind: 'folder', folder: start, ...o }),

  async save(over, { path, ...o }) {
    const suggested = { folder: win32.dirname(path), name: win32.basename(path) }
    return (await askForFiles(over, { kind: 'save', ...o, ...suggested }))[0] ?? null
  },

  ask: async (over, o) => (await import('./waiting')).waitAlone('askQuestion', { ...o, owner: handleOf(over) }),
}
