import { rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import { answeringFolders, isFolder } from '../../shell'
import { contentHash } from '../disk/content-hash'
import { overwriteGuarded } from '../disk/write-whole'
import { leftNotes, type WritingNote } from '../disk/writing-notes'
import { failureText } from '../failure-text'
import { backupFile, wholeVersion } from './backups'

/**
 * Gives files back what they held, where an earlier run was ended in the middle of writing them in place. Answers what
 * became of each, for the user to read.
 */
export async function restoreUnfinished(backupDir: string): Promise<string[]> {
  const told: string[] = []
  for (const { file, ...note } of leftNotes(backupDir)) {
    const answers = (await answeringFolders(note.roots)).length === note.roots.length
    if (!answers || !isFolder(dirname(note.path))) continue // its drive may be away: the next start looks again
    const now = await contentHash(note.path)
    const isHalf = now !== null && now !== note.after && now !== (await contentHash(note.backup))
    if (isHalf) told.push(await restore(note, backupDir))
    await rm(file)
  }
  return told
}

async function restore({ path, roots, backup }: WritingNote, backupDir: string): Promise<string> {
  try {
    await wholeVersion(backup)
    const kept = await backupFile({ backupDir }, path) // the user may have mended it himself
    await overwriteGuarded(path, roots, { file: backup }, kept)
    return translate('{0} 已恢复成修改前的内容。写了一半的那一版留在 {1}', path, kept)
  } catch (error) {
    return translate('{0} 没能恢复：{1}。修改前的内容在 {2}', path, failureText(error), backup)
  }
}
