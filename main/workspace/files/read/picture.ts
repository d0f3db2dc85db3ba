import { pagesInTiff } from '../../../../shared/formats/tiff'
import { takenAt } from '../../../../shared/media/jpeg-exif'
import { textPart } from '../../../../shared/models/provider-messages'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult } from '../../../../shared/tools/tool'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { largestText, readForModel } from '../../disk/guarded-file'
import { looked } from '../../file-tool'
import { onOneLine } from '../../on-one-line'
import type { FileToRead } from '../read-file'
import { refuseLong } from './text'

export async function readPicture(file: FileToRead): Promise<ToolResult> {
  const { path, context } = file
  const { see, seeLong } = context
  refuseLong(file)
  if (!see) throw new ToolInputError(translate('这是一张图片，当前模型看不了图片：{0}', path))
  const bytes = await readForModel(path, context, largestText)
  const shown = (await seeLong?.(bytes)) ?? [await see(bytes)].filter(part => part !== null)
  if (shown.length === 0)
    throw new ToolInputError(translate('图片损坏了，或者格式看不了（可以先转换成 PNG）：{0}', path))
  const taken = takenAt(bytes)
  const named = taken ? `${path} (${translate('拍摄于 {0}', taken)})` : path
  const pages = pagesInTiff(bytes)
  const note = pages > 1 ? ` ${translate('它有 {0} 页，这里只有第 1 页', pages)}` : ''
  const result = looked(translate('图片在下面：{0}', named) + note, { op: 'read', path })
  return { ...result, look: [textPart(onOneLine(path)), ...shown] }
}
