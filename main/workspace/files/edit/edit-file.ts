import { sizeText } from '../../../../shared/basics/format'
import { valueText } from '../../../../shared/basics/values'
import { fileFacts, fileKind, isDocument, isRtf } from '../../../../shared/formats/file-kinds'
import { looksBinary } from '../../../../shared/formats/older-encoding'
import type { ContentPart } from '../../../../shared/models/provider-messages'
import type { ChangedSlide } from '../../../../shared/slides/jobs'
import { translate } from '../../../../shared/texts/translate'
import { ChangedMeanwhile, ToolInputError } from '../../../../shared/tools/tool-failure'
import { extentText } from '../../../../shared/workspace'
import { log } from '../../../shell'
import { decodeTextBytes } from '../../../shell/disk/text-encoding'
import { contentHashOf } from '../../disk/content-hash'
import { documentText, textIn } from '../../disk/document-text'
import { fileAt } from '../../disk/file-at'
import { largestText, readForModel } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import type { FileTool, FileToolContext } from '../../file-tool'
import { convertOffice } from '../../pages/convert-office'
import { proofOf } from '../../pages/look'
import { pageSource, pdfsInSource } from '../../pages/page-source'
import { printFile } from '../../pages/print'
import { existingToolPath, requiredText } from '../../tool-path'
import { workOnFile } from '../../work-on-file'
import { newPictures, withCellPictures } from '../make/fit-picture'
import { saveEditedPdf, writePage } from '../make/save-file'
import { noSuchFile } from '../search/no-such-file'
import { cellsFor, needsMark } from '../write-file'
import { changeFile } from './change-file'
import type { EditedFile } from './edit-office'
import type { Edit } from './new-content'
import { assertTextName } from './text-name'

/** Each try that fails is a change that somebody else has made. Only a program that never ends with it makes so many. */
const mostTries = 50

/**
 * Replaces an exact piece of a file's text, or of the text that a file was made of or is read as. A file that somebody
 * else has changed meanwhile still has that piece, or the model is told that it hasn't.
 */
export const editFile: FileTool = async (args, context) => {
  for (let tries = 1; ; tries++) {
    try {
      return await replacePiece(args, context)
    } catch (error) {
      if (!(error instanceof ChangedMeanwhile) || tries === mostTries || context.signal.aborted) throw error
    }
  }
}

const replacePiece: FileTool = async (args, context) => {
  const path = await existingToolPath(args.path, context.roots)
  const before = await statOf(path)
  if (!before) {
    const isElsewhere = (await fileAt(path, context)) ?? (await context.fileOfChat(valueText(args.path)))
    if (!isElsewhere) throw await noSuchFile(path, context, translate('文件不存在：{0}。新文件请用 write_file', path))
    throw new ToolInputError(
      translate(
        '{0} 不是文件夹里的文件，不能直接改：先用 write_file 的 file 存一份到文件夹，再改那一份',
        valueText(args.path),
      ),
    )
  }
  if (before.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  const isTracked = args.track === true && ['docx', 'odt'].includes(fileKind(path) ?? '')
  const html = isTracked ? null : await pageSource(path, context.backupDir)
  if (before.size > largestText) {
    throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(Number(before.size))))
  }
  const [old, next] = [valueText(args.old_string), cellsFor(path, requiredText(args, 'new_string'), context)]
  const file = await readForModel(path, context, largestText)
  if (fileKind(path) === 'pdf' && html === null) return saveEditedPdf(path, [{ find: old, replace: next }], context)

  const edit: Edit = { path, old, next, all: args.replace_all === true }
  if (html !== null) {
    const { bytes, diff } = await workOnFile(
      'newContent',
      { op: 'edit', bytes: Buffer.from(html), ...edit },
      context.signal,
    )
    const pdfs = await pdfsInSource(path, context.backupDir)
    return writePage(decodeTextBytes(bytes), path, context, { diff, before }, pdfs)
  }
  const edited = (await editOffice(edit, file, isTracked, context)) ?? (await editText(edit, file, context))
  const { count, note = '', page, unseenFrom, grown = [], ...change } = edited
  const done = translate('已修改 {0}（替换了 {1} 处，{2}）', path, count, extentText(change)) + note
  const question = { title: translate('修改文件 {0}', path), ...(page && { page }) }
  const result = await changeFile({ op: 'edit', path, before, ...change, question, done }, context)
  if (!result.ok || !context.see || (unseenFrom === undefined && grown.length === 0)) return result
  return { ...result, pages: grown, lookAfter: pages => pagesOf(path, pages, unseenFrom ?? 0, context) }
}

const mostSlides = 10

/** What slides look like, or a Word file. Of a long one, the pages around the `place` so far down in it. */
async function pagesOf(
  path: string,
  slides: number[],
  place: number,
  context: FileToolContext,
): Promise<ContentPart[]> {
  try {
    const bytes = await readForModel(path, context, largestText)
    const print = await printFile(path, { bytes, ext: fileKind(path) ?? '' }, '.pdf', context)
    if (!print) return []
    if (slides.length === 0) {
      const { look, pages } = await proofOf(path, print.bytes, context)
      const offset = Math.floor(place * pages)
      const isLong = look.length < 2 * pages
      return isLong && offset > 1 ? (await proofOf(path, print.bytes, context, { offset })).look : look
    }
    const looks: ContentPart[] = []
    for (const offset of [...new Set(slides)].sort((a, b) => a - b).slice(0, mostSlides))
      looks.push(...(await proofOf(path, print.bytes, context, { offset, limit: 1 })).look)
    return looks
  } catch (error) {
    log('pages of a changed file not shown:', error)
    return []
  }
}

/**
 * Null for what isn't the Office file that its name says. LibreOffice makes such a file of its own ones, and takes it back:
 * they need it.
 */
async function editOffice(
  asked: Edit,
  given: Buffer,
  isTracked: boolean,
  context: FileToolContext,
): Promise<EditedFile | null> {
  const { path } = asked
  if (!isDocument(path)) return null
  const own = /^od[tsp]$/.exec(fileKind(path) ?? '')?.[0]
  if (own && given.includes('Basic/')) throw new ToolInputError(translate('{0} 里有宏，这样改会丢掉宏，没有改动', path))
  const ext = (own && fileFacts(path)?.office) ?? fileKind(path) ?? ''
  const file = own ? await convertOffice(given, [own, ext], context.signal) : given
  if (!file) return null
  const read = () => (own ? textIn({ bytes: file, ext }, context) : documentText(path, context))
  const text = ext === 'xlsx' ? await read() : ''
  const fit = async (slide: ChangedSlide) => {
    const fitting = context.fitWords?.(slide, context.signal)
    return fitting?.catch(error => log('words on a slide not measured:', error))
  }
  const pictures = ext === 'docx' ? await newPictures(asked, 'word', context) : []
  const edit = ext === 'xlsx' ? await withCellPictures(asked, text, context) : { ...asked, pictures }
  const order = { ...edit, path: own ? `${path}.${ext}` : path, file, isTracked, text }
  const edited = await workOnFile('editOffice', order, context.signal, fit)
  if (!own || !edited) return edited
  const bytes = await convertOffice(edited.bytes, [ext, own], context.signal)
  return bytes && { ...edited, bytes, hash: contentHashOf(bytes) }
}

async function editText(edit: Edit, file: Buffer, context: FileToolContext): Promise<EditedFile> {
  const { path } = edit
  const rtf = isRtf(file)
  const isOutOfReach = rtf ? !edit.old || !file.includes(edit.old) : looksBinary(file)
  if (isDocument(path) && fileFacts(path)?.office && isOutOfReach) {
    throw new ToolInputError(
      translate('{0} 的格式不能直接改：先用 write_file 的 file 把它存成 .docx、.xlsx 或 .pptx，再改那一份', path),
    )
  }
  assertTextName(path, context)
  const marked = needsMark(path, context)
  const next = rtf ? inRtf(edit.next) : edit.next
  return workOnFile('editText', { op: 'edit', bytes: file, ...edit, next, marked }, context.signal)
}

/** RTF knows only the letters of ASCII, and has signs of its own among them. */
const inRtf = (text: string) =>
  text
    .replace(/[\\{}]/g, '\\$&')
    .replaceAll('\n', '\\par\n')
    .replace(/[\u0080-\uffff]/g, letter => `\\u${(letter.charCodeAt(0) << 16) >> 16}?`)
