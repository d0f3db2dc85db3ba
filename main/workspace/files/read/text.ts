import { extname } from 'node:path'
import { sizeText } from '../../../../shared/basics/format'
import { looksBinary } from '../../../../shared/formats/older-encoding'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult } from '../../../../shared/tools/tool'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { decodeWithEncoding } from '../../../shell/disk/text-encoding'
import { largestText, openForModel, readForModel } from '../../disk/guarded-file'
import { workOnFile } from '../../work-on-file'
import type { FileToRead } from '../read-file'
import { partOf, rangeOf, shownPart } from './part-of'

export async function readText(file: FileToRead): Promise<ToolResult> {
  const { path, size, context } = file
  const isLong = size > largestText
  const bytes = await readForModel(path, context, isLong ? 8000 : largestText)
  if (looksBinary(bytes)) {
    const ending = extname(path).slice(1).toLowerCase() || translate('无扩展名')
    throw new ToolInputError(
      translate('这是二进制文件（{0}，{1}），没有文字可读，但可以整个覆盖', ending, sizeText(size)),
    )
  }
  if (isLong) return partOfLong(file)
  const { text, enc } = decodeWithEncoding(bytes)
  const part = partOf(file, text)
  const note = `\n\n(The file is in ${enc}. For a new one like it, write_file a copy first (file, path), then its content.)`
  return enc.startsWith('utf8') ? part : { ...part, text: part.text + note }
}

export function refuseLong({ size }: FileToRead): void {
  if (size > largestText) throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(size)))
}

/** Of a text too long to be held at once. */
async function partOfLong(toRead: FileToRead) {
  const { path, args, context } = toRead
  const found = await openForModel(path, context, ({ fd: file }) =>
    workOnFile('linesOf', { file, ...rangeOf(args) }, context.signal),
  )
  return shownPart(toRead, found)
}
