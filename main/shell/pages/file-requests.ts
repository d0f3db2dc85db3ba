/*
 * Answers the pages' requests about files on disk. Opening, saving and reading a source is left to
 * `media`; showing and finding paths is limited to the workspace folders in the settings, which
 * are read anew at each request. The backups folder lies outside that limit and is reached by its
 * own keyword.
 */
import { existsSync, statSync } from 'node:fs'
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { fileRequests } from '../../../shared/channels/files'
import { translate } from '../../../shared/texts/translate'
import { insideAnswering } from '../disk/answering-folders'
import { isFile } from '../disk/look'
import type { MediaSources } from '../media/media-source'
import type { Program } from '../program'
import { answerRequests } from './requests'

export function answerFiles({ platform, settings, dataDir, mainWindow }: Program, media: MediaSources): void {
  const backups = join(dataDir, 'backups')
  const { shell } = platform
  answerRequests(platform.channels, fileRequests, {
    openFile: (_from, source, name) => media.open(source, name),
    saveAs: (_from, source, name) => media.saveAs(source, name),
    readFile: (_from, source) => media.read(source),
    pickFolders: () =>
      platform.dialogs.openFolders(mainWindow(), { title: translate('选择允许 Tavrin 使用的文件夹'), several: true }),
    async reveal(_from, path) {
      if (path === 'backups') {
        await mkdir(backups, { recursive: true, mode: 0o700 })
        return (await shell.openPath(backups)) === ''
      }
      const isOpen = await insideAnswering(settings.current.workspace.folders)
      // The existence check must come before `statSync`, which throws on a missing path. A path
      // outside the folders and a missing one get the same answer.
      if (!path || !isOpen(path) || !existsSync(path)) return false
      if (statSync(path).isDirectory()) return (await shell.openPath(path)) === ''
      shell.showInFolder(path)
      return true
    },
    async findFiles(_from, names, folders) {
      const isOpen = await insideAnswering(settings.current.workspace.folders)
      return names.map(name => {
        // An absolute name ignores the folder, and '..' can lead out of it, so it is the resolved
        // path that is checked. The first match in the order of `folders` wins.
        const places = folders.map(folder => resolve(folder, name))
        return places.find(path => isOpen(path) && isFile(path)) ?? null
      })
    },
    backupInfo: async () => ({ ...(await sizeOf(backups)), dir: backups }),
    async clearBackups() {
      // With `force`, a folder that does not exist is no error.
      await rm(backups, { recursive: true, force: true })
      return true
    },
  })
}

/** Bytes and number of all files below a folder. What cannot be read is left out. */
async function sizeOf(dir: string): Promise<{ size: number; count: number }> {
  const total = { size: 0, count: 0 }
  // If listing fails, as before the first backup, the totals stay at zero. Folders are skipped
  // below, as the recursive listing already holds their contents.
  for (const entry of await readdir(dir, { recursive: true, withFileTypes: true }).catch(() => [])) {
    if (!entry.isFile()) continue
    // A file may vanish between the listing and this look at it.
    const file = await stat(join(entry.parentPath, entry.name)).catch(() => null)
    if (!file) continue
    total.size += file.size
    total.count++
  }
  return total
}
