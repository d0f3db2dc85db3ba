import { sizeText } from '../../../../shared/format'
import { isCompoundFile } from '../../../../shared/office/compound-file'
import { translate } from '../../../../shared/texts/translate'
import { valueText } from '../../../../shared/values'
import { wordsIn } from '../../../../shared/word-count'
import { extentText } from '../../../../shared/workspace'
import { decodeTextBytes } from '../../../shell/disk/text-encoding'
import { contentHashOf } from '../../disk/content-hash'
import { largestText, readGuarded } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import { SlidesText } from '../../office/edit/edit-slides'
import { WordText } from '../../office/edit/edit-word'
import { Revisions } from '../../office/edit/revisions'
import { isOverlay } from '../../pages/edit-pdf'
import { pageSource } from '../../pages/page-source'
import { WorkbookText } from '../../sheets/edit-workbook'
import { workOnWorkbook } from '../../sheets/work-on-workbook'
import { ToolInputError } from '../../tool-failure'
import { existingToolPath, requiredText } from '../../tool-path'
import type { FileTool, FileToolContext } from '../file-tool'
import { saveEditedPdf, writePage } from '../make/save-made'
import { cellsFor, needsMark } from '../write-file'
import { changeFile } from './change-file'
import { assertTextName } from './text-name'
import { workOut } from './work-out'

/** The user's own, of which only words or cells are changed. */
async function officeFile(path: string, bytes: Buffer, { extract }: FileToolContext) {
  if (/\.docx$/i.test(path)) return WordText.open(bytes)
  if (/\.pptx$/i.test(path)) return SlidesText.open(bytes)
  return /\.xlsx$/i.test(path) ? WorkbookText.open(bytes, await extract(path)) : null
}

/** A sheet's name as its user knows it, without the word that marks it for the model. */
const withPlainName = (line: string) => line.replace(/^--- 工作表：/, '--- ')

/** Replaces an exact piece of a file's text. */
export const editFile: FileTool = async (args, context) => {
  const path = existingToolPath(args.path, context.roots)
  const before = await statOf(path)
  if (!before) throw new ToolInputError(translate('文件不存在：{0}。新文件请用 write_file', path))
  if (before.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  const isTracked = args.track === true && /\.docx$/i.test(path)
  const html = isTracked ? null : await pageSource(path, context.backupDir)
  if (before.size > largestText) {
    throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(Number(before.size))))
  }
  const [old, next] = [valueText(args.old_string), cellsFor(path, requiredText(args, 'new_string'), context)]
  const file = await readGuarded(path, context.roots, largestText)
  const edit = { find: old, replace: next }
  if (/\.pdf$/i.test(path) && (html === null || isOverlay(edit))) return saveEditedPdf(path, [edit], context)
  const office = html === null ? await officeFile(path, file, context) : null
  if (html === null && !office && isCompoundFile(file)) {
    throw new ToolInputError(
      translate(
        '{0} 是旧格式的文件，不能直接改：先用 write_file 的 file 把它存成 .docx、.xlsx 或 .pptx，再改那一份',
        path,
      ),
    )
  }
  if (!old && !(office instanceof WordText)) throw new ToolInputError(translate('old_string 不能为空'))
  if (html === null && !office) assertTextName(path, context)
  const text = html ?? office?.text
  const [found, put] = office instanceof WorkbookText ? office.wholeRows(old, next) : [old, next]
  const bytes = text === undefined ? file : Buffer.from(text)
  const all = args.replace_all === true
  const { count, ...change } = await workOut(
    old || text === undefined
      ? { op: 'edit', bytes, path, old: found, next: put, all, marked: needsMark(path, context) }
      : { op: 'write', bytes, content: `${next}\n${text}`, marked: false }, // with nothing to find, it comes first
    context.signal,
  )
  if (html !== null) return writePage(decodeTextBytes(change.bytes), path, context, { diff: change.diff, before })
  const written = decodeTextBytes(change.bytes)
  const sheets =
    office instanceof WorkbookText &&
    (await workOnWorkbook({ bytes: file, before: office.text, after: written }, context.signal))
  if (sheets) {
    change.bytes = sheets.bytes
    change.diff = change.diff.map(row => ({ ...row, s: withPlainName(row.s) }))
  } else if (office && !(office instanceof WorkbookText)) {
    const readPicture = async (src: string) => {
      const sent = await context.fileOfChat(src)
      if (sent || !src) return sent?.bytes
      const place = existingToolPath(src, context.roots)
      return (await statOf(place))?.isFile() ? readGuarded(place, context.roots, largestText) : undefined
    }
    const made =
      office instanceof WordText
        ? office.rewrite(written, readPicture, isTracked ? new Revisions() : undefined)
        : office.rewrite(written)
    change.bytes = await (await made).bytes()
  }
  if (office) change.hash = contentHashOf(change.bytes)
  const cleanings = office instanceof WordText ? office.cleaned : new Map<string, string>()
  change.diff = change.diff.map(row => ({ ...row, s: (row.t === '+' && cleanings.get(row.s.trim())) || row.s }))
  change.added -= cleanings.size
  const cleaned = [...cleanings.values()].map(one => translate('，') + one).join('')
  const words = wordsIn(path, office instanceof WordText ? office.text : written)
  const page = sheets && { page: { html: sheets.page, path } }
  return changeFile(
    {
      op: 'edit',
      path,
      before,
      ...change,
      words,
      cleaned,
      question: { title: translate('修改文件 {0}', path), ...page },
      done:
        translate('已修改 {0}（替换了 {1} 处，{2}）', path, count, extentText({ ...change, words })) +
        (sheets ? sheets.note : cleaned),
    },
    context,
  )
}
