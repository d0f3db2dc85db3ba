/*
 * Puts a copy of a file into the conversation's attachments and answers with its address. The copy
 * first goes to a draft: a photo that can be converted is written as JPEG, another file on disk is
 * streamed, and what is not on disk itself is asked of `fileAt`. The finished draft is compared
 * with an earlier copy before it is adopted, so an unchanged file gets no second address.
 */
import { createWriteStream } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import type { Pictures } from '../../../desktop'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { fileKind } from '../../../shared/formats/file-kinds'
import { heicToJpeg, type Program, sizeOfFile } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { contentHash } from '../disk/content-hash'
import { fileAt } from '../disk/file-at'
import { largestText, openForModel, type Reader, readForModel } from '../disk/guarded-file'
import { existingToolPath } from '../tool-path'

/**
 * Copies a file into the conversation's own, so that it stays there whatever becomes of the folder. Null where none is. What
 * is still as it was copied `before` keeps that address.
 */
export async function lendMedia(
  given: string,
  reader: Reader,
  { attachments, platform: { pictures } }: Pick<Program, 'attachments' | 'platform'>,
  signal: AbortSignal,
  before = '',
): Promise<string | null> {
  const path = await existingToolPath(given, reader.roots)
  const draft = attachments.draftPath()
  try {
    const name = await copyTo(draft, path, reader, pictures, signal)
    if (name === null) return null
    const known = attachments.attachmentPathOfRef(before)
    // The draft must be complete by now, since its bytes, after any conversion to JPEG, are what
    // the earlier copy is measured against.
    if (known && (await holdTheSame(known, draft))) return before
    return attachmentUrl(await attachments.adoptAttachment(name, draft))
  } finally {
    // This also runs after success, null or an abort. With `force`, a draft that was never written
    // or is no longer there raises no error.
    await rm(draft, { force: true })
  }
}

/** Answers a name with the copy's ending. */
async function copyTo(
  draft: string,
  path: string,
  reader: Reader,
  pictures: Pictures,
  signal: AbortSignal,
): Promise<string | null> {
  if (!(await isThere(path))) {
    const inner = await fileAt(path, reader)
    if (inner) await writeFile(draft, inner.bytes)
    // Null from `fileAt` is passed on; otherwise the path serves as the name.
    return inner && path
  }
  const jpeg = fileKind(path) === 'photo' && (await heicToJpeg(await readForModel(path, reader, largestText), pictures))
  if (jpeg) await writeFile(draft, jpeg)
  else {
    // The handle belongs to `openForModel`, so the stream must not close it.
    await openForModel(path, reader, file =>
      pipeline(file.createReadStream({ autoClose: false }), createWriteStream(draft, { mode: 0o600 }), { signal }),
    )
  }
  return jpeg ? 'photo.jpg' : path
}

async function holdTheSame(one: string, other: string): Promise<boolean> {
  // Comparing sizes first spares hashing two files that can't be equal.
  if ((await sizeOfFile(one)) !== (await sizeOfFile(other))) return false
  return (await contentHash(one)) === (await contentHash(other))
}
