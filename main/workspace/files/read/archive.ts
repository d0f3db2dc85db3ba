import { basename } from 'node:path'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult } from '../../../../shared/tools/tool'
import { readForModel } from '../../disk/guarded-file'
import { largestZip } from '../../disk/zip-files'
import { workOnFile } from '../../work-on-file'
import type { FileToRead } from '../read-file'
import { partOf } from './part-of'

export async function listArchive(file: FileToRead): Promise<ToolResult> {
  const { path, context } = file
  const hint = translate(
    '压缩包里的文件。路径写成 "{0}/名字"，就能用 read_file 读取，或用 write_file 的 file 取出',
    basename(path),
  )
  const moved = await readForModel(path, context, largestZip)
  const names = await workOnFile('zipText', { moved }, context.signal)
  return partOf(file, `${hint}\n${names}`)
}
