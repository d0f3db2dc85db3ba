import type { PutBackOptions, PutBackResult, RewindEntry } from '../workspace'
import { ask } from './row'

export const fileRequests = {
  openFile: ask<[source: string, name?: string], boolean>('file:open'),
  saveAs: ask<[source: string, name?: string], boolean>('file:saveAs'),
  readFile: ask<[source: string], Uint8Array | null>('file:read'),
  pickFolders: ask<[], string[]>('workspace:pick'),
  /** A path in an allowed folder, or "backups". */
  reveal: ask<[path: string], boolean>('workspace:reveal'),
  /** Where files of these names or paths lie in these folders, if the settings allow them; null for what is not there. */
  findFiles: ask<[names: string[], folders: string[]], (string | null)[]>('workspace:find'),
  backupInfo: ask<[], { size: number; count: number; dir: string }>('workspace:backups'),
  clearBackups: ask<[], boolean>('workspace:clearBackups'),
}

/** Changes that tools made to the user's files, and the folders they work in. */
export const changeRequests = {
  putBack: ask<[changes: RewindEntry[], options: PutBackOptions], PutBackResult>('rewind:files'),
  /** The address of a page that is drawn with the files of its folder, and neither runs scripts nor loads from the web. */
  showPage: ask<[html: string, path: string], string>('page:show'),
  /** The folder's instruction file for the assistant. */
  projectAgents: ask<[folder: string], { file: string; chars: number } | null>('project:agents'),
}
