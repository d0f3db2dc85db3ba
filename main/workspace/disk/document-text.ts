import { fileKind } from '../../../shared/formats/file-kinds'
import type { FileToolContext } from '../file-tool'
import { workOnFile } from '../work-on-file'
import { demandLeave, largestCopy, openForModel, type Reader, readForModel } from './guarded-file'
import { found } from './inner-files'

/** What a document says, and a mail with all that is attached to it. */
export async function documentText(path: string, context: Pick<FileToolContext, 'extract' | 'signal'> & Reader) {
  if (fileKind(path) === 'mail' && context.mode !== 'full') {
    const mail = found(path, await readForModel(path, context, largestCopy))
    const key = await workOnFile('keysInside', mail, context.signal)
    if (key) demandLeave(`${path}/${key}`, context)
  }
  return openForModel(path, context, () => context.extract(path))
}
