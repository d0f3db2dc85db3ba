import { existsSync, readFileSync, renameSync, statSync, utimesSync } from 'node:fs'
import { basename, join } from 'node:path'
import { deleteFile } from '../../../../desktop/system/delete-files.mjs'
import { namesIn } from '../../disk/look'
import { log } from '../../log'
import { partEnding } from './background-writer'
import { readJsonFile } from './files'

/**
 * A program that is ended in the middle of `writeFileAtomic` leaves the new content beside the file. When all of it is
 * there it takes the file's place, as it was about to; else it goes. To be called before anybody reads the folder.
 */
export function finishWrites(dir: string): void {
  for (const name of namesIn(dir)) {
    const target = /^(.+\.json)\.\d+\.\d+\.tmp$/.exec(name)?.[1]
    try {
      if (target) finishWrite(join(dir, name), join(dir, target))
      else if (name.endsWith(`.json${partEnding}`)) finishWrite(join(dir, name), join(dir, basename(name, partEnding)))
    } catch (error) {
      log('unfinished write:', error)
    }
  }
}

function finishWrite(unfinished: string, file: string): void {
  // Without the file itself there is nothing to go on with: it may have been deleted on purpose.
  const isWanted = existsSync(file) && (isNewer(unfinished, file) || isCutCopy(file, unfinished))
  if (isWanted && readJsonFile(unfinished) !== null) {
    utimesSync(unfinished, new Date(), new Date()) // written only now, for all who compare times
    renameSync(unfinished, file)
  } else deleteFile(unfinished)
}

/** The time of one that was written in the background tells nothing: a later save may have overtaken it. */
function isNewer(unfinished: string, file: string): boolean {
  return !unfinished.endsWith(partEnding) && statSync(unfinished).mtimeMs >= statSync(file).mtimeMs
}

/** Where renaming is refused, the content is copied over the file, and that may have been cut short. */
function isCutCopy(file: string, whole: string): boolean {
  const start = readFileSync(file)
  return start.equals(readFileSync(whole).subarray(0, start.length))
}
