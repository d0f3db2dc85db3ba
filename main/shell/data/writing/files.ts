import { closeSync, fsyncSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { deleteFile } from '../../../../desktop/system/delete-files.mjs'
import { jsonIn } from '../../../../shared/basics/values'
import { textOfFile } from '../../disk/look'

/** What is missing or damaged reads as null. */
export function readJsonFile(path: string): unknown {
  return jsonIn(textOfFile(path) ?? '') ?? null
}

type Content = string | Uint8Array

/** Replaces a file as a whole: whoever reads it, or starts after a crash, finds the old content or the new one. */
export function writeFileAtomic(path: string, content: Content | Content[]): void {
  const temporary = `${path}.${process.pid}.${Date.now()}.tmp`
  try {
    writeThrough(temporary, [content].flat())
  } catch (error) {
    deleteFile(temporary) // a full disk leaves a part of it
    throw error
  }
  putInPlace(temporary, path)
}

/** The last step of replacing a file: `temporary` holds the new content already. */
export function putInPlace(temporary: string, path: string): void {
  try {
    renameSync(temporary, path)
  } catch {
    // Windows refuses while another program looks into the file. Until it is written, the new content is kept beside it.
    writeFileSync(path, readFileSync(temporary), { mode: 0o600 })
    deleteFile(temporary)
  }
}

function writeThrough(path: string, pieces: Content[]): void {
  const file = openSync(path, 'w', 0o600)
  try {
    for (const piece of pieces) writeFileSync(file, piece)
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}
