import { resolve } from 'node:path'
import { sizeText } from '../../../shared/basics/format'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { existingToolPath } from '../tool-path'
import { workOnFile } from '../work-on-file'
import { demandLeave, largestCopy, type Reader, readForModel } from './guarded-file'
import { endsOfHolders, type Found, found } from './inner-files'
import { statOf } from './stat-of'

/** A file in the open folders, or inside an archive or a mail there. Null when there is none. */
export async function fileAt(path: string, reader: Reader, most = largestCopy): Promise<Found | null> {
  const read = async (path: string) => {
    const place = await existingToolPath(path, reader.roots)
    const info = await statOf(place)
    if (!info?.isFile()) return null
    if (info.size > most)
      throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(Number(info.size))))
    return found(place, await readForModel(place, reader, most))
  }
  return (await read(path)) ?? fileInside(path, read, reader)
}

/** What the model reads needs the user's leave where it holds keys. `read` gives the archive or mail, if there is any. */
export async function fileInside(
  path: string,
  read: (outer: string) => Promise<Found | null>,
  reader?: Reader,
): Promise<Found | null> {
  for (const end of endsOfHolders(path)) {
    const outer = await read(path.slice(0, end))
    if (!outer) continue
    const order = { moved: outer.bytes, ext: outer.ext, path: path.slice(end + 1) }
    const inner = await workOnFile('innerFile', order, reader?.signal)
    if (inner?.hasKeys && reader) demandLeave(resolve(reader.roots[0] ?? '', path), reader)
    return inner
  }
  return null
}
