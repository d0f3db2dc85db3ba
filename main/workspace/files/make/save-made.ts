import type { BigIntStats } from 'node:fs'
import { basename, dirname, extname, join, relative, resolve, sep } from 'node:path'
import { fileExt, plainName, textExtensions } from '../../../../shared/file-types'
import { sizeText } from '../../../../shared/format'
import { textPart } from '../../../../shared/models/provider-messages'
import type { TextEdit } from '../../../../shared/slides/jobs'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult, WriteApproval } from '../../../../shared/tool'
import { valueText } from '../../../../shared/values'
import { wordsIn } from '../../../../shared/word-count'
import { type DiffRow, extentText } from '../../../../shared/workspace'
import { probeMedia, samePath } from '../../../shell'
import { entriesIn } from '../../../shell/disk/look'
import { decodeTextBytes, looksBinary } from '../../../shell/disk/text-encoding'
import { contentHashOf } from '../../disk/content-hash'
import { fileAt, innerFile } from '../../disk/file-at'
import { largestCopy, largestText, readGuarded } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import { packFiles } from '../../disk/zip-files'
import { joinWord } from '../../office/edit/join-word'
import { editPdf } from '../../pages/edit-pdf'
import type { Printed } from '../../pages/folder-page'
import { lighterPdf } from '../../pages/lighter-pdf'
import { lastPageOf, proofOf, unshown } from '../../pages/look'
import { keepPageSource } from '../../pages/page-source'
import { joinPdfPages } from '../../pages/pdf-pages'
import { pageOf, printAs, printFile } from '../../pages/print'
import { ToolInputError } from '../../tool-failure'
import { resolveToolPath } from '../../tool-path'
import { changeFile, type FileChange } from '../edit/change-file'
import { workOut } from '../edit/work-out'
import type { FileToolContext } from '../file-tool'
import { onOneLine } from '../on-one-line'
import { type FittedPicture, fitPicture, isPictureName, pictureLimits } from './fit-picture'

/**
 * Puts a copy of what the conversation has, such as a deck that was made in it, or of a file into an open folder. Office
 * files and web pages can also become a PDF, web pages a Word file, and pictures a lighter one or another format.
 */
export async function saveMade(
  args: Record<string, unknown>,
  path: string,
  given: FileToolContext,
): Promise<ToolResult> {
  const id = valueText(args.file)
  // What comes from the very file, such as a picture made lighter, loses nothing that the model doesn't know.
  const context = isOf(path, id, given.roots) ? { ...given, known: undefined } : given
  const read = async (file: string) =>
    (await context.fileOfChat(file)) ??
    (await fileAt(file, context.roots)) ??
    innerFile(file, outer => context.fileOfChat(outer))
  const made = await read(id)
  const wanted = extname(path).toLowerCase()
  const detail = translate('内容来自 {0}', id)
  if (wanted === '.zip' && made?.ext !== 'zip') {
    const { bytes, count } = await packFiles(filesOf(id, read, context))
    const extent = translate('（{0}）', `${translate('{0} 个文件', count)}${translate('，')}${sizeText(bytes.length)}`)
    const done = translate('已把 {0} 保存到 {1}', id, path) + extent
    return saveBytes({ bytes, detail: detail + extent, done }, path, context)
  }
  const page = isPictureName(wanted) && (await pictureOfPage(id, read, context))
  if (page) {
    const picture = await fitPicture(page, wanted, pictureLimits(args), context)
    if (picture)
      return savePicture({ ...picture, detail, done: translate('已把 {0} 保存到 {1}', id, path) }, path, context)
  }
  if (!made) {
    const documents = wanted === '.docx' && /\s\+\s/.test(id) ? await wordFiles(id, read, context) : null
    if (documents)
      return saveBytes(
        { bytes: await joinWord(documents), detail, done: translate('已把 {0} 保存到 {1}', id, path) },
        path,
        context,
      )
    const joined = wanted === '.pdf' && (await joinPdfPages(id, read, context))
    if (joined) return savePrinted({ bytes: joined, missing: [], detail }, path, context)
    throw new ToolInputError(translate('这个对话里没有文件 {0}', id))
  }
  const ending = made.ext && `.${made.ext}`
  const done = translate('已把 {0} 保存到 {1}', id, path)
  const limits = pictureLimits(args)
  const isText = /^(?:txt|csv)$/.test(made.ext) && (textExtensions.has(fileExt(path)) || /^\.(?:ics|vcf)$/.test(wanted))
  const isNamed = wanted === ending || isText
  if (isNamed && !args.pixels && made.bytes.length <= limits.most) {
    return saveBytes({ ...made, detail, done }, path, context)
  }
  const picture = await fitPicture(made.bytes, wanted, limits, context)
  if (picture) return savePicture({ ...picture, detail, done }, path, context)
  const printed = await printFile(id, made, wanted, context)
  if (printed) return savePrinted({ ...printed, detail }, path, context)
  const light = wanted === '.pdf' && ending === wanted && (await lighterPdf(made.bytes, limits.most, context))
  if (light) {
    const result = await savePrinted({ bytes: light, missing: [], detail }, path, context)
    return result.ok
      ? {
          ...result,
          text: `${result.text} It has ${sizeText(light.length)}. Its pages are pictures now: their text can't be selected.`,
        }
      : result
  }
  throw new ToolInputError(
    wanted === ending || (isPictureName(wanted) && isPictureName(ending))
      ? translate('{0} 没法变得这么小', id)
      : translate('{0} 是 {1} 文件，path 也要以 {1} 结尾', id, ending),
  )
}

/** Whether "a.pdf#2 + b.pdf" names the file. */
function isOf(path: string, asked: string, [first = '']: readonly string[]): boolean {
  return asked.split(/\s\+\s/).some(part => samePath(resolve(first, part.trim().replace(/#[\d,-]+$/, '')), path))
}

/** The model sees what is left of it. */
async function savePicture(
  { bytes, width, height, ...texts }: FittedPicture & { detail: string; done: string },
  path: string,
  context: FileToolContext,
): Promise<ToolResult> {
  const size = translate('（{0}）', `${width}×${height}, ${sizeText(bytes.length)}`)
  const result = await saveBytes({ ...texts, bytes, done: texts.done + size }, path, context)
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
): Promise<ToolResult> {
  const made = await printAs(extname(path), pageOf(html, path), context)
  const about = { words: wordsIn(path, html), page: made.page ?? { html, path }, ...edit }
  const result = await savePrinted({ ...made, ...about }, path, context)
  if (result.ok) await keepPageSource(made.bytes, html, context.backupDir)
  return result
}

/** A PDF that has other things in its fields, or over its pages. */
export async function saveEditedPdf(path: string, edits: TextEdit[], context: FileToolContext): Promise<ToolResult> {
  const before = await statOf(path)
  const edited = await editPdf(path, await readGuarded(path, context.roots, largestCopy), edits, context)
  return savePrinted({ ...edited, missing: [], before }, path, context)
}

/** The model sees at once what it has made. */
async function savePrinted(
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
  const { look, pages } = (await proof?.catch(noProof)) ?? noProof()
  const length = pages > 0 ? extentText({ pages, words }) : ''
  const done = [translate('已保存 {0}', path), length && translate('（{0}）', length), unshown(missing), note].join('')
  const sheets = look.flatMap(part => (isPdf && part.type === 'image_url' ? part.image_url.url : []))
  const result = await saveBytes(
    { bytes, pages, words, ...about, sheets, detail: detail || length, done },
    path,
    context,
  )
  return result.ok && look.length > 0 ? { ...result, look } : result
}

async function saveBytes(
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
  const before = read ?? (await statOf(path))
  if (before?.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  const title = translate(about.diff ? '修改文件 {0}' : before ? '覆盖文件 {0}' : '新建文件 {0}', path)
  const question = { title, ...about, created: !before }
  const change = { bytes, pages, words, hash: contentHashOf(bytes), ...(await changeIn(path, before, bytes, context)) }
  return changeFile({ op: 'write', path, before, ...change, question, done }, context)
}

/** What the user sees of it: the lines of a text, as if the model had written them. */
async function changeIn(
  path: string,
  before: BigIntStats | null,
  bytes: Uint8Array,
  { roots, signal }: FileToolContext,
) {
  const isShort = bytes.length <= largestText && (before?.size ?? 0) <= largestText
  if (!isShort || looksBinary(bytes)) return { diff: [], added: 0, removed: 0, size: bytes.length }
  const old = before ? await readGuarded(path, roots, largestText) : null
  const content = decodeTextBytes(bytes)
  const { diff, added, removed } = await workOut({ op: 'write', bytes: old, content, marked: false }, signal)
  return { diff, added, removed }
}

type Read = FileToolContext['fileOfChat']

/** "bill.pdf#2" as a picture; without a number, the only page. */
async function pictureOfPage(asked: string, read: Read, { drawPdfPage, signal }: FileToolContext) {
  const [, name = asked, number] = /^(.*)#(\d+)$/.exec(asked) ?? []
  const file = await read(name)
  if (file?.ext !== 'pdf' || !drawPdfPage) return null
  const { png, pages } = await drawPdfPage(
    { key: contentHashOf(file.bytes), bytes: file.bytes },
    Number(number ?? 1),
    signal,
  )
  if (!number && pages > 1)
    throw new ToolInputError(translate('{0} 有 {1} 页：每页做一张图，写成 {0}#1、{0}#2 …', name, pages))
  return png
}

/** "a.docx + b.docx + scan.jpg" */
function wordFiles(asked: string, read: Read, context: FileToolContext): Promise<Uint8Array[]> {
  return Promise.all(
    asked.split(/\s\+\s/).map(async part => {
      const name = part.trim()
      const file = await read(name)
      if (file && isPictureName(`.${file.ext}`)) {
        const { w = 0 } = probeMedia(file.bytes) ?? {}
        const html = `<img src="${encodeURIComponent(name)}" width="${Math.min(w || widest, widest)}">`
        const path = resolveToolPath('picture.docx', context.roots)
        return (await printAs('.docx', { html, path }, context)).bytes
      }
      if (file?.ext !== 'docx') throw new ToolInputError(translate(file ? '不是 .docx：{0}' : '不存在：{0}', name))
      return file.bytes
    }),
  )
}

/** Of a picture between the margins of a page. */
const widest = 600

/** "a.jpg + photos": files, and folders with all that is in them. */
async function* filesOf(asked: string, read: Read, context: FileToolContext) {
  for (const part of (await read(asked)) ? [asked] : asked.split(/\s\+\s/).map(name => name.trim())) {
    const file = await read(part)
    if (file) yield { name: nameOf(part, file), bytes: file.bytes }
    else yield* filesIn(resolveToolPath(part, context.roots), context)
  }
}

/** What the user calls it. The title of a deck may hold any sign, and a photo may be stored as another kind. */
function nameOf(asked: string, { name, ext }: { name?: string | undefined; ext: string }): string {
  if (!name && extname(asked)) return basename(asked)
  const own = plainName(name || asked).replace(/\.[a-z][a-z\d]{1,3}$/i, '')
  return ext ? `${own}.${ext}` : own
}

async function* filesIn(folder: string, { roots }: FileToolContext) {
  const waiting = [folder]
  let count = 0
  for (let place = waiting.shift(); place !== undefined; place = waiting.shift()) {
    for (const entry of entriesIn(place)) {
      const path = join(place, entry.name)
      if (entry.isDirectory()) waiting.push(path)
      if (!entry.isFile()) continue
      count++
      yield {
        name: relative(dirname(folder), path).split(sep).join('/'),
        bytes: await readGuarded(path, roots, largestCopy),
      }
    }
  }
  if (count === 0) throw new ToolInputError(translate('不存在：{0}', folder))
}
