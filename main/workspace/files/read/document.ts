import { extname } from 'node:path'
import { lookUp } from '../../../../shared/basics/look-up'
import { wordsIn } from '../../../../shared/basics/word-count'
import { type FileKind, fileKind } from '../../../../shared/formats/file-kinds'
import { noteOnTextNumbers } from '../../../../shared/sheets/sheet-text'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult } from '../../../../shared/tools/tool'
import { rulesHint, wordOrdersHint } from '../../../documents'
import { documentText } from '../../disk/document-text'
import { largestText, readForModel } from '../../disk/guarded-file'
import { lookAtPdf } from '../../pages/look'
import { pageSource } from '../../pages/page-source'
import { pageOf, printFile } from '../../pages/print'
import { wordFile } from '../../pages/word-file'
import { workOnFile } from '../../work-on-file'
import type { FileToRead } from '../read-file'
import { partOf } from './part-of'

/** Its words, or what it looks like on paper. What was made here is read as what it was made of. */
export async function readDocument(file: FileToRead): Promise<ToolResult> {
  const { path, args, context } = file
  const kind = fileKind(path)
  const isSeen = args.look === true
  if (isSeen && kind === 'pdf') return lookAtPdf(path, args, context)
  const html = await pageSource(path, context.backupDir)
  if (html !== null) {
    if (isSeen && kind === 'docx') {
      return lookAtPdf(path, args, context, await wordFile(await pageOf(html, path, context), context))
    }
    const source = `${translate('这个文件由下面的内容生成，可以用 edit_file 改')}\n${html}`
    return partOf(path, source, args, wordsIn(path, html))
  }
  try {
    const print = isSeen && context.see ? await printOf(file) : null
    if (print) return await lookAtPdf(path, args, context, { ...print, print: print.bytes })
    const part = partOf(path, await documentText(path, context), args)
    if (!isSeen) return withAdvice(await withRules(part, file), file)
    return { ...part, text: `${translate('这种文件画不出来，只能读到文字，看不到排版和图片。')}\n${part.text}` }
  } catch (error) {
    if (kind !== 'pdf') throw error
    return lookAtPdf(path, args, context, { why: error })
  }
}

/** What a Word file or the like looks like on paper. Null where nothing here can draw it. */
async function printOf({ path, context }: FileToRead) {
  const bytes = await readForModel(path, context, largestText)
  return printFile(path, { bytes, ext: extname(path).slice(1).toLowerCase() }, '.pdf', context)
}

/** What tells of a file's contents beside its text. */
const besideText = { docx: 'toldRevisions', xlsx: 'toldBesideText', pptx: 'toldCharts' } as const

async function withRules(part: ToolResult, { path, context }: FileToRead): Promise<ToolResult> {
  const kind = fileKind(path)
  const work = kind && lookUp(besideText, kind)
  if (!work) return part
  const beside = await workOnFile(work, await readForModel(path, context, largestText), context.signal)
  const told = [kind === 'xlsx' && noteOnTextNumbers(part.text), beside].filter(Boolean).join('. ')
  return told ? { ...part, text: part.text.replace('\n\n', () => `\n[${told}]\n\n`) } : part
}

const noteOnOldFormats =
  'edit_file cannot change this old format. Save it as .docx, .xlsx or .pptx first, with file in write_file'

/** How Office files are changed. A Word file made here can be edited as what it was made of. */
const advice: Partial<Record<FileKind, string>> = {
  ...{ docx: wordOrdersHint, xlsx: rulesHint },
  ...{ doc: noteOnOldFormats, xls: noteOnOldFormats, ppt: noteOnOldFormats },
}

/** Once a turn. */
function withAdvice(part: ToolResult, { path, context: { told } }: FileToRead): ToolResult {
  const own = advice[fileKind(path) ?? 'binary']
  if (!own || told?.has(own)) return part
  told?.add(own)
  return { ...part, text: part.text.replace('\n\n', () => `\n[${own}]\n\n`) }
}
