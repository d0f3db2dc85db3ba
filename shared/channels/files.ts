import type { FileChangeMeta, RewindEntry, RewindPlanItem, RewindResult } from '../workspace'
import { ask } from './row'

export const fileRequests = {
  openFile: ask<[source: string], boolean>('file:open'),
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
  /**
   * Answers a short text that says what was undone. `alone`: nothing is, and the text is empty, where later changes would
   * have to go with it.
   */
  undoChange: ask<[change: FileChangeMeta, alone?: boolean], string>('fs:undo'),
  /** Hash of what a file in an allowed folder, or a copy of one, holds, as `after` of a change. Null for anything else. */
  fileVersion: ask<[path: string], string | null>('fs:version'),
  rewindPlan: ask<[journal: RewindEntry[]], { files: RewindPlanItem[] }>('rewind:plan'),
  rewindFiles: ask<[journal: RewindEntry[]], RewindResult>('rewind:files'),
  /** Answers the number of paths put back. */
  rewindUndo: ask<[undoId: string], number>('rewind:undo'),
  /** The address of a page that is drawn with the files of its folder, and neither runs scripts nor loads from the web. */
  showPage: ask<[html: string, path: string], string>('page:show'),
  /** The folder's instruction file for the assistant. */
  projectAgents: ask<[folder: string], { file: string; chars: number } | null>('project:agents'),
}
