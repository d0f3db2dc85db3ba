/*
 * Answers the window's requests about the workspace: putting back changes, showing pages and
 * finding a project's instructions. Each answer asks for the folders anew through `context`, so
 * changed settings count from the next request. At the start it also restores files left half
 * written, which nobody waits for, and prunes backups after a delay.
 */
import { isAbsolute, join } from 'node:path'
import { changeRequests } from '../../shared/channels/files'
import { Slots } from '../../shared/pacing/slots'
import { translate } from '../../shared/texts/translate'
import { engines } from '../safety'
import { answeringFolders, answerRequests, isFolder, log, type Program, tellUser } from '../shell'
import { leftNotes } from './disk/writing-notes'
import { readProjectInstructions } from './files/project-instructions'
import { backupsIn, pruneBackups } from './undo/backups'
import type { UndoContext } from './undo/put-back'

/** Pages that the window shows. It asks for them again when they have gone. */
const mostShown = 5

/** When the program has started and nobody waits for the disk. */
const pruneAfterMs = 20_000

export function setup(program: Program): void {
  const { platform, settings, dataDir, appDir } = program
  engines.folder = join(appDir, 'engines')
  const backupDir = backupsIn(dataDir)
  const context = async (): Promise<UndoContext> => ({
    backupDir,
    folders: await answeringFolders(settings.current.workspace.folders),
    trash: path => platform.shell.trash(path),
  })
  const oneByOne = new Slots(1) // two would take each other's work for the user's
  const shown: ({ html: string; path: string } & ReturnType<typeof import('./folder-page').servePage>)[] = []
  answerRequests(platform.channels, changeRequests, {
    putBack: (_, changes, options) =>
      oneByOne.use(async () => (await import('./undo/put-back')).putBack(changes, options, await context())),
    // Asked again whenever files may have changed: another address would draw the page anew.
    async showPage(_, html, path) {
      // The newest page for the same html and path is reused while it is fresh. One that isn't
      // stays listed until newer pages push it out.
      const last = shown.findLast(page => page.html === html && page.path === path)
      if (last && (await last.isFresh())) return last.address
      const { folders } = await context()
      const served = (await import('./folder-page')).servePage({ html, path }, folders, program)
      shown.push({ html, path, ...served })
      // The sixth page takes the first from the list and ends it, so its address isn't handed out
      // again.
      if (shown.length > mostShown) shown.shift()?.end()
      return served.address
    },
    async projectAgents(_, folder) {
      // The order matters: `isFolder` is asked only about an absolute path that has answered.
      if (!isAbsolute(folder) || (await answeringFolders([folder])).length === 0 || !isFolder(folder)) return null
      const found = await readProjectInstructions(folder, (await context()).folders)
      return found && { file: found.file, chars: found.text.length }
    },
  })
  void tellOfUnfinished(program, backupDir)
  // `unref` keeps this timer from holding the process open.
  setTimeout(() => pruneBackups(backupDir), pruneAfterMs).unref()
}

async function tellOfUnfinished(program: Program, backupDir: string): Promise<void> {
  if (leftNotes(backupDir).length === 0) return
  const { restoreUnfinished } = await import('./undo/restore-unfinished')
  const files = await restoreUnfinished(backupDir)
  if (files.length === 0) return
  log('files left half written:', files)
  await tellUser(program, translate('Tavrin 上次没有正常退出，有文件只写了一半'), files.join('\n'))
}
