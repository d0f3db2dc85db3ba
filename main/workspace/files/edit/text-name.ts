import { extname } from 'node:path'
import { fileFacts } from '../../../../shared/formats/file-kinds'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'

/** Text under the name of a Word file is a broken Word file, of which the model would say that it is ready. */
export function assertTextName(path: string, { commands }: { commands: boolean }): void {
  const extension = extname(path).toLowerCase()
  const { holds = 'text', typed } = fileFacts(path) ?? {}
  if (typed || holds === 'text' || holds === 'bytes') return
  throw new ToolInputError(
    translate(
      '文字取名为 {0} 也成不了真正的 {0} 文件，打不开，所以什么也没有改动。可以把 HTML 写成 .docx 或 .pdf，CSV 写成 .xlsx{1}，并告诉用户这是什么文件',
      extension,
      commands ? translate('，或者用 run_command 生成') : '',
    ),
  )
}
