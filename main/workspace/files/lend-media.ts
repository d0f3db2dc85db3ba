import { constants, createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { attachmentUrl } from '../../../shared/conversation'
import type { AttachmentStore } from '../../shell'
import { isThere } from '../disk/is-there'
import { resolveToolPath } from '../tool-path'
import { withGuarded } from './guarded-file'

/** Copies a file into the conversation's own, so that it stays there whatever becomes of the folder. Null where none is. */
export async function lendMedia(
  given: string,
  roots: readonly string[],
  attachments: AttachmentStore,
): Promise<string | null> {
  const path = resolveToolPath(given, roots)
  if (!(await isThere(path))) return null
  const draft = attachments.draftPath()
  try {
    await withGuarded(path, roots, constants.O_RDONLY, file =>
      pipeline(file.createReadStream({ autoClose: false }), createWriteStream(draft, { mode: 0o600 })),
    )
    return attachmentUrl(await attachments.adoptAttachment(path, draft))
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}
