import { extname } from 'node:path'
import { officeKind } from '../../../../shared/basics/file-types'
import { mediaKindOf } from '../../../../shared/models/model-kinds'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../tool-failure'

/** Not .doc: text and web pages under that name open in Word. */
const documents = new Set('.pdf .xls .ppt .odt .ods .odp .epub .zip'.split(' '))

/** Text under the name of a Word file is a broken Word file, of which the model would say that it is ready. */
export function assertTextName(path: string, { commands }: { commands: boolean }): void {
  const extension = extname(path).toLowerCase()
  if (!documents.has(extension) && !officeKind(path) && !mediaKindOf(extension)) return
  throw new ToolInputError(
    translate(
      '文字取名为 {0} 也成不了真正的 {0} 文件，打不开，所以什么也没有改动。可以把 HTML 写成 .docx 或 .pdf，CSV 写成 .xlsx{1}，并告诉用户这是什么文件',
      extension,
      commands ? translate('，或者用 run_command 生成') : '',
    ),
  )
}
