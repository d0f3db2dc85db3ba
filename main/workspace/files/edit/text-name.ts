import { extname } from 'node:path'
import { fileFacts, isDocument } from '../../../../shared/formats/file-kinds'
import { looksBinary } from '../../../../shared/formats/older-encoding'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'

/**
 * Text that is written into a document spoils it, and under the name of one it makes a file that won't open, of which the
 * model would say that it is ready. A file that is there is judged by what it holds: a web page may be called "letter.doc".
 */
export function assertText(path: string, { commands }: { commands: boolean }, held?: Uint8Array): void {
  const { holds = 'text', typed } = fileFacts(path) ?? {}
  if (!['words', 'text', 'bytes'].includes(holds)) {
    throw new ToolInputError(
      translate('文字取名为 {0} 也成不了真正的 {0} 文件，打不开，所以什么也没有改动', extname(path).toLowerCase()),
    )
  }
  if (held ? holdsDocument(path, held) : holds === 'words' && !typed) {
    throw new ToolInputError(
      translate(
        '{0}：Word、Excel、PowerPoint 和 PDF 文件在这里只能读取，没有改动。请写成网页（.html，给 Word 用的存为 .doc）或表格（.csv）{1}',
        path,
        commands
          ? translate('，或者用脚本（run_command）生成文件，或改它的副本')
          : translate('；在“设置 → 本地文件”里允许运行命令后，也可以用脚本来做'),
      ),
    )
  }
}

/** Whatever it is called. RTF has plain letters, but nobody reads it as it is written. */
export const isText = (held: Uint8Array): boolean => !looksBinary(held) && startOf(held) !== rtf

const startOf = (held: Uint8Array) => Buffer.from(held.subarray(0, 5)).toString('latin1')
const rtf = '{\\rtf'
/** Of PDFs and RTF, and of the archives in which Office keeps its files now, and did before. */
const documentStart = /^(?:%PDF-|\{\\rtf|PK\x03\x04|\xd0\xcf\x11\xe0)/

const holdsDocument = (path: string, held: Uint8Array) =>
  !isText(held) && (isDocument(path) || documentStart.test(startOf(held)))
