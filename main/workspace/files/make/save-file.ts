/*
 * Brings finished bytes to a path and tells the model and the user what came of it. `writePage`
 * and `saveEditedPdf` make the bytes and go through `savePrinted`, which draws a proof; pictures
 * go through `savePicture`. Both ways end in `saveBytes`, which compares with what is there,
 * builds the question for the user and hands the change to `changeFile`. A look at the result is
 * added only once the save went well.
 */
import type { BigIntStats } from 'node:fs'
import { extname } from 'node:path'
import { sizeText } from '../../../../shared/basics/format'
import { wordsIn } from '../../../../shared/basics/word-count'
import { looksBinary } from '../../../../shared/formats/older-encoding'
import { textPart } from '../../../../shared/models/provider-messages'
import type { TextEdit } from '../../../../shared/slides/jobs'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult, WriteApproval } from '../../../../shared/tools/tool'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { type DiffRow, extentText } from '../../../../shared/workspace'
import { decodeTextBytes } from '../../../shell/disk/text-encoding'
import { contentHashOf } from '../../disk/content-hash'
import { largestCopy, largestText, readGuarded } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import type { FileToolContext } from '../../file-tool'
import { onOneLine } from '../../on-one-line'
import { editPdf } from '../../pages/edit-pdf'
import { onPaper, type Printed, type ShownPdfs } from '../../pages/folder-page'
import { lastPageOf, proofOf, unshown } from '../../pages/look'
import { hasPageSource, keepPageSource } from '../../pages/page-source'
import { pageOf, printAs } from '../../pages/print'
import { sheetOf } from '../../pages/word-file'
import { workOnFile } from '../../work-on-file'
import { changeFile, type FileChange } from '../edit/change-file'
import type { LineDiff } from '../edit/line-diff'
import type { FittedPicture } from './fit-picture'

/** The model sees what is left of it. */
export async function savePicture(
  { bytes, width, height, ...texts }: FittedPicture & { detail: string; done: string },
  path: string,
  context: FileToolContext,
): Promise<ToolResult> {
  const size = translate('（{0}）', `${width}×${height}, ${sizeText(bytes.length)}`)
  const result = await saveBytes({ ...texts, bytes, done: texts.done + size }, path, context)
  // Nothing is shown for a failed save, or where the context has no `see`.
  const picture = result.ok && (await context.see?.(bytes))
  return picture ? { ...result, look: [textPart(onOneLine(path)), picture] } : result
}

/** It may be too long to be drawn again, and is a good file all the same. */
const noProof = () => ({ look: [], pages: 0 })

/** HTML as a PDF or a Word file, which `edit_file` can change. */
export async function writePage(
  html: string,
  path: string,
  context: FileToolContext,
  edit?: { diff: DiffRow[]; before: BigIntStats },
  pdfs: ShownPdfs = new Map(),
): Promise<ToolResult> {
  const page = await pageOf(html, path, context)
  const made = await printAs(extname(path), page, context, pdfs)
  // What the user is shown: the page that came with the print, or else the HTML on paper as wide
  // as the sheet, measured from the print if there is one and from the bytes if not.
  const shown = made.page ?? { path, html: onPaper(page.html, `${sheetOf(made.print ?? made.bytes).width}px`) }
  const about = { words: wordsIn(path, html), page: shown, ...edit }
  const result = await savePrinted({ ...made, ...about }, path, context)
  // Kept only after a save that went well, and together with the very bytes that were made from
  // this HTML.
  if (result.ok && hasPageSource(path)) await keepPageSource(made.bytes, html, pdfs, context.backupDir)
  return result
}

/** A PDF that has other things in its fields. */
export async function saveEditedPdf(path: string, edits: TextEdit[], context: FileToolContext): Promise<ToolResult> {
  // Taken before the file is read, so it can't describe a newer state than the one that is edited.
  const before = await statOf(path)
  const edited = await editPdf(path, await readGuarded(path, context.roots, largestCopy), edits, context)
  return savePrinted({ ...edited, missing: [], before }, path, context)
}

/** The model sees at once what it has made. */
export async function savePrinted(
  {
    bytes,
    missing,
    note,
    detail,
    print,
    words,
    ...about
  }: Printed & Pick<WriteApproval, 'detail' | 'diff' | 'page'> & Partial<Pick<FileChange, 'words' | 'before'>>,
  path: string,
  context: FileToolContext,
): Promise<ToolResult> {
  const isPdf = extname(path).toLowerCase() === '.pdf'
  const proof = isPdf ? proofOf(path, bytes, context) : print && lastPageOf(path, print, context)
  // A proof that fails or doesn't exist counts as zero pages and no look; the file is saved all
  // the same.
  const { look, pages } = (await proof?.catch(noProof)) ?? noProof()
  const length = pages > 0 ? extentText({ pages, words }) : ''
  // Parts that are undefined or empty leave no trace, as `join` writes them as nothing.
  const done = [translate('已保存 {0}', path), length && translate('（{0}）', length), unshown(missing), note].join('')
  // Only the pictures of a PDF's pages go into the question; text parts fall out as empty lists.
  const sheets = look.flatMap(part => (isPdf && part.type === 'image_url' ? part.image_url.url : []))
  const result = await saveBytes(
    { bytes, pages, words, ...about, sheets, detail: detail || length, done },
    path,
    context,
  )
  return result.ok && look.length > 0 ? { ...result, look } : result
}

export async function saveBytes(
  {
    bytes,
    pages,
    words,
    done,
    before: read,
    ...about
  }: Pick<WriteApproval, 'detail' | 'diff' | 'page' | 'sheets'> &
    Pick<FileChange, 'bytes' | 'pages' | 'words' | 'done'> &
    Partial<Pick<FileChange, 'before'>>,
  path: string,
  context: FileToolContext,
): Promise<ToolResult> {
  // A caller that has read the file passes the state it saw; others get the present one. Null
  // means that the file is new.
  const before = read ?? (await statOf(path))
  if (before?.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  // A diff from the caller makes it a change; without one, a file that exists is overwritten.
  const title = translate(about.diff ? '修改文件 {0}' : before ? '覆盖文件 {0}' : '新建文件 {0}', path)
  const question = { title, ...about, created: !before }
  const lines = await changeIn(path, before, bytes, context)
  // Lines are told only for a file that was there and could be compared as text, which a missing
  // `size` shows.
  const extent = before && lines.size === undefined ? translate('（{0}）', extentText(lines)) : ''
  const change = { bytes, pages, words, hash: contentHashOf(bytes), ...lines }
  return changeFile({ op: 'write', path, before, ...change, question, done: done + extent }, context)
}

/** What the user sees of it: the lines of a text, as if the model had written them. */
async function changeIn(
  path: string,
  before: BigIntStats | null,
  bytes: Uint8Array,
  { roots, signal }: FileToolContext,
): Promise<LineDiff & { size?: number }> {
  // Both the old and the new side must be short enough; a new file counts as 0. The old size is a
  // bigint, which can be compared with a number but not added to one.
  const isShort = bytes.length <= largestText && (before?.size ?? 0) <= largestText
  // Large or binary content gets no lines, and `size` tells the caller so.
  if (!isShort || looksBinary(bytes)) return { diff: [], added: 0, removed: 0, size: bytes.length }
  const old = before ? await readGuarded(path, roots, largestText) : null
  const content = decodeTextBytes(bytes)
  const { diff, added, removed } = await workOnFile(
    'newContent',
    { op: 'write', bytes: old, content, marked: false },
    signal,
  )
  return { diff, added, removed }
}
