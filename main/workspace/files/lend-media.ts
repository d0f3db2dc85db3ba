import { createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { fileKind } from '../../../shared/formats/file-kinds'
import { heicToJpeg, type Program } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { fileAt } from '../disk/file-at'
import { largestText, openForModel, type Reader, readForModel } from '../disk/guarded-file'
import { existingToolPath } from '../tool-path'

/** Copies a file into the conversation's own, so that it stays there whatever becomes of the folder. Null where none is. */
export async function lendMedia(
  given: string,
  reader: Reader,
  { attachments, platform: { pictures } }: Pick<Program, 'attachments' | 'platform'>,
  signal: AbortSignal,
): Promise<string | null> {
  const path = await existingToolPath(given, reader.roots)
  if (!(await isThere(path))) {
    const inner = await fileAt(path, reader)
    return inner && attachmentUrl(await attachments.saveAttachment(basename(path), inner.bytes))
  }
  const jpeg = fileKind(path) === 'photo' && (await heicToJpeg(await readForModel(path, reader, largestText), pictures))
  if (jpeg) return attachmentUrl(await attachments.saveAttachment('photo.jpg', jpeg))
  const draft = attachments.draftPath()
  try {
    await openForModel(path, reader, file =>
      pipeline(file.createReadStream({ autoClose: false }), createWriteStream(draft, { mode: 0o600 }), { signal }),
    )
    return attachmentUrl(await attachments.adoptAttachment(path, draft))
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}
