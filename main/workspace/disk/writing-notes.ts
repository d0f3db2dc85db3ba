import { writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { lowerCaseId } from '../../../shared/basics/random-id'
import { shape } from '../../../shared/basics/shape'
import { namesIn, readJsonFile } from '../../shell'

/** A file that is being written in place. Whoever finds the note in a later run finds the file in pieces. */
export interface WritingNote {
  /** Where the file really lies. */
  path: string
  /** The folders in which it was allowed to be written. */
  roots: readonly string[]
  /** What it held. */
  backup: string
  /** The hash of what it is to hold. */
  after: string | null
}

const { text, list, record } = shape
const noteShape = record<WritingNote>({ path: text, roots: list(text), backup: text }, { after: text })

/** Writes it down beside the backup. Answers the note's file, to be removed when the writing has ended. */
export async function noteWriting(note: WritingNote): Promise<string> {
  const file = join(dirname(note.backup), `writing-${lowerCaseId(12)}.json`)
  await writeFile(file, JSON.stringify(note), { mode: 0o600, flag: 'wx', flush: true })
  return file
}

/** Those that earlier runs have left, with their files. */
export function leftNotes(backupDir: string): (WritingNote & { file: string })[] {
  const left = []
  for (const day of namesIn(backupDir)) {
    for (const name of namesIn(join(backupDir, day)).filter(one => one.startsWith('writing-'))) {
      const file = join(backupDir, day, name)
      const note = noteShape(readJsonFile(file)) // one that was cut short itself came before any writing
      if (note) left.push({ ...note, file })
    }
  }
  return left
}
