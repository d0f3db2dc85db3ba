/*
 * Gets a document's text for the model; unless the mode is "full", a mail is first searched for
 * keys, and a find demands leave under the mail's path plus "/" and what was found.
 */
import { fileKind } from '../../../shared/formats/file-kinds'
import type { FileToolContext } from '../file-tool'
import { workOnFile } from '../work-on-file'
import { demandLeave, largestCopy, openForModel, type Reader, readForModel } from './guarded-file'

/** What a document says, and a mail with all that is attached to it. */
export async function documentText(path: string, context: Pick<FileToolContext, 'extract' | 'signal'> & Reader) {
  if (fileKind(path) === 'mail' && context.mode !== 'full') {
    const moved = await readForModel(path, context, largestCopy)
    const key = await workOnFile('keysInside', { moved, ext: 'eml' }, context.signal)
    if (key) demandLeave(`${path}/${key}`, context)
  }
  // Extraction gets the path, not the bytes searched above, and starts only when `openForModel`
  // calls it.
  return openForModel(path, context, () => context.extract(path))
}
