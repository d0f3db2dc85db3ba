import { sizeText } from '../../../shared/basics/format'
import type { PdfPart } from '../../../shared/slides/jobs'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { contentHashOf } from '../disk/content-hash'
import type { FileToolContext } from '../file-tool'
import { printFile } from './print'

const largestPdfs = 80 * 1024 * 1024

/**
 * Pages of PDFs as one PDF, as "bill.pdf#2,4-5 + letter.pdf" asks for them: their text stays text. Pictures and Office
 * files become pages first. Null for what asks for nothing of the kind.
 */
export async function joinPdfPages(
  asked: string,
  read: (file: string) => Promise<{ bytes: Uint8Array; ext: string } | null>,
  context: FileToolContext,
): Promise<Uint8Array | null> {
  if (!/#\d[\d\s,-]*$|\s\+\s/.test(asked)) return null
  const parts: (PdfPart & { file: string })[] = []
  for (const part of asked.split(/\s\+\s/)) {
    const [, file = part, pages] = /^(.*)#(\d[\d\s,-]*)$/.exec(part) ?? []
    const found = await read(file.trim())
    const pdf = found?.ext === 'pdf' ? found : found && (await printFile(file.trim(), found, '.pdf', context))
    if (!pdf) throw new ToolInputError(translate(found ? '不是 PDF：{0}' : '不存在：{0}', file))
    parts.push({ file: file.trim(), bytes: pdf.bytes, ranges: pages ? rangesIn(pages) : [[1]] })
  }
  const size = parts.reduce((sum, { bytes }) => sum + bytes.length, 0)
  if (size > largestPdfs) throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(size)))
  try {
    return (await context.takePdfPages?.(parts, context.signal)) ?? null
  } catch (error) {
    for (const { file, bytes } of parts) {
      await context.drawPdfPage?.({ key: contentHashOf(bytes), bytes }, 1, context.signal).catch(refusePdf(file))
    }
    throw error
  }
}

/** The reader doesn't know which file it has, and of a locked one only says that it got no password. */
export const refusePdf = (file: string) => (error: Error) => {
  throw new ToolInputError(
    /password/i.test(error.message)
      ? translate('{0} 有密码保护，打不开。请用户先存一份没有密码的，再试', file)
      : `${file}: ${error.message}`,
  )
}

/** "2, 4-5, 8-": the last one goes to the end. */
function rangesIn(pages: string): PdfPart['ranges'] {
  return pages
    .split(',')
    .map(range => range.trim())
    .filter(Boolean)
    .map(range => {
      const [first = '', last] = range.split('-').map(page => page.trim())
      return last === '' ? [Number(first)] : [Number(first), Number(last ?? first)]
    })
}
