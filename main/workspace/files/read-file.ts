import { constants } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { officeKind, plainName } from '../../../shared/basics/file-types'
import { sizeText } from '../../../shared/basics/format'
import { numberBetween } from '../../../shared/basics/values'
import { wordsIn, wordsTold } from '../../../shared/basics/word-count'
import { looksBinary } from '../../../shared/formats/older-encoding'
import { pagesInTiff } from '../../../shared/formats/tiff'
import { takenAt } from '../../../shared/media/jpeg-exif'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import { textPart } from '../../../shared/models/provider-messages'
import { sumsOfAll } from '../../../shared/tables/column-sums'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { FileChangeMeta } from '../../../shared/workspace'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { fileAt } from '../disk/file-at'
import { largestText, readGuarded, withGuarded } from '../disk/guarded-file'
import { inOwnFolder } from '../disk/own-folder'
import { statOf, versionOf } from '../disk/stat-of'
import { largestZip, zipText } from '../disk/zip-files'
import { wordOrdersHint } from '../office/restyle/word-orders'
import { lookAtPdf, lookAtWebPage } from '../pages/look'
import { pageSource } from '../pages/page-source'
import { printFile } from '../pages/print'
import { wordFile } from '../pages/word-file'
import { rulesHint } from '../sheets/rules'
import { ToolInputError } from '../tool-failure'
import { existingToolPath } from '../tool-path'
import { workOnFile } from '../work-on-file'
import { type FileTool, type FileToolContext, looked } from './file-tool'
import type { SomeLines } from './lines-of'
import { onOneLine } from './on-one-line'
import { markOfPage } from './page-marks'
import { isDocument } from './search/search-folders'

const pictureExtensions = new Set('png jpg jpeg gif webp tif tiff bmp avif heic ico'.split(' '))

const usualLines = 2000
const mostLines = 5000

/** Gives the model a file's text, or some of its lines, and shows it pictures. */
export const readFile: FileTool = async (args, context) => {
  const { roots } = context
  const path = await existingToolPath(args.path, roots)
  const info = await statOf(path)
  if (!info) return readInner(path, args, context)
  if (info.isDirectory()) throw new ToolInputError(translate('这是一个文件夹，请用 list_directory：{0}', path))
  if (!info.isFile()) throw new ToolInputError(translate('不是普通文件：{0}', path)) // a pipe would be waited for
  context.known?.add(versionOf(info))
  const size = sizeText(Number(info.size))
  const extension = extname(path).slice(1).toLowerCase()
  if (args.look === true && extension === 'pdf') return lookAtPdf(path, args, context)
  const html = await pageSource(path, context.backupDir)
  if (html !== null) {
    if (args.look === true && extension === 'docx') {
      return lookAtPdf(path, args, context, await wordFile({ html, path }, context))
    }
    const source = `${translate('这个文件由下面的内容生成，可以用 edit_file 改')}\n${html}`
    const part = await withFormulas(partOf(path, source, args, wordsIn(path, html)), path, args, context)
    return extension === 'xlsx' ? withAdvice(part, path, context) : part
  }
  if (isDocument(path) && !(await isPlainText(path, extension, roots))) {
    try {
      const print = args.look === true && context.see ? await officePrint(path, extension, context) : null
      if (print) return await lookAtPdf(path, args, context, { print: print.bytes })
      const part = partOf(path, await context.extract(path), args)
      if (args.look !== true) return withAdvice(await withFormulas(part, path, args, context), path, context)
      return { ...part, text: `${translate('这种文件画不出来，只能读到文字，看不到排版和图片。')}\n${part.text}` }
    } catch (error) {
      if (extension !== 'pdf') throw error
      return lookAtPdf(path, args, context, { why: error })
    }
  }
  if (extension === 'zip') {
    const hint = translate(
      '压缩包里的文件。路径写成 "{0}/名字"，就能用 read_file 读取，或用 write_file 的 file 取出',
      basename(path),
    )
    return partOf(path, `${hint}\n${zipText(await readGuarded(path, roots, largestZip))}`, args)
  }
  if (/^(?:audio|video)$/.test(mediaKindOf(path) ?? '')) {
    throw new ToolInputError(
      translate('这是录音或视频（{0}）。里面说了什么，make_subtitles 能听出来（src 写路径）', size),
    )
  }
  const isPicture = pictureExtensions.has(extension)
  const isPage = args.look === true && /^(?:html?|svg|doc)$/.test(extension)
  const isLong = info.size > largestText
  if (isLong && (isPicture || isPage)) throw new ToolInputError(translate('文件太大（{0}），无法整体读取', size))
  const bytes = await readGuarded(path, roots, isLong ? 8000 : largestText)
  if (isPicture) return pictureOf(path, bytes, context)
  if (isPage) return lookAtWebPage(path, bytes, args, context)
  if (looksBinary(bytes)) {
    const kind = extension || translate('无扩展名')
    throw new ToolInputError(translate('这是二进制文件（{0}，{1}），无法作为文字读取', kind, size))
  }
  return isLong ? partOfLong(path, args, context) : partOf(path, decodeTextBytes(bytes), args)
}

/** In an archive or a mail, as it would be read if it lay in a folder. */
async function readInner(path: string, args: Record<string, unknown>, context: FileToolContext): Promise<ToolResult> {
  const inner = await fileAt(path, context.roots)
  if (!inner) throw new ToolInputError(translate('不存在：{0}', path))
  return readBytes(path, inner.bytes, args, context)
}

/** What lies in no folder, as it would be read there. */
export function readBytes(
  path: string,
  bytes: Uint8Array,
  args: Record<string, unknown>,
  context: FileToolContext,
): Promise<ToolResult> {
  return inOwnFolder(path.slice(0, -basename(path).length), async folder => {
    const copy = join(folder, plainName(basename(path)))
    await writeFile(copy, bytes, { mode: 0o600 })
    const result = await readFile({ ...args, path: copy }, { ...context, roots: [folder] })
    return { ...result, meta: { ...(result.meta as FileChangeMeta), path } }
  })
}

/** What a Word file or the like looks like on paper. Null where nothing here can draw it. */
async function officePrint(path: string, ext: string, context: FileToolContext) {
  const bytes = await readGuarded(path, context.roots, largestText)
  return printFile(path, { bytes, ext }, '.pdf', context)
}

/** Web pages go by the names of old documents. The model reads and edits them as they are written. */
async function isPlainText(path: string, extension: string, roots: readonly string[]): Promise<boolean> {
  if (!/^(?:doc|xls)$/.test(extension)) return false
  const start = await readGuarded(path, roots, 8000)
  return !looksBinary(start) && start[0] !== 0x7b // of RTF
}

async function pictureOf(path: string, bytes: Uint8Array, { see, seeLong }: FileToolContext): Promise<ToolResult> {
  if (!see) throw new ToolInputError(translate('这是一张图片，当前模型看不了图片：{0}', path))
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

function partOf(path: string, text: string, args: Record<string, unknown>, words = wordsIn(path, text)) {
  const all = text.split('\n')
  const total = all.length - Number(text.endsWith('\n')) // which ends the last line, and begins none
  const { start, count } = rangeOf(args)
  const lines = all.slice(start - 1, start - 1 + count)
  const page = isDocument(path) && markOfPage(all.slice(0, start - 1), lines[0])
  const added = onOneLine(sumsOfAll(path, text))
  const sums = added && translate('。各列合计：{0}。要加总含某个词的行，用 search_files', added)
  return shownPart(path, { lines, total }, args, { words: wordsTold(words), sums, above: page ? `${page}\n…\n` : '' })
}

/** Of a text too long to be held at once. */
async function partOfLong(path: string, args: Record<string, unknown>, { roots, signal }: FileToolContext) {
  const found = await withGuarded(path, roots, constants.O_RDONLY, ({ fd: file }) =>
    workOnFile('linesOf', { file, ...rangeOf(args) }, signal),
  )
  return shownPart(path, found, args)
}

function rangeOf({ offset, limit }: Record<string, unknown>) {
  const ranged = offset != null || limit != null
  return {
    ranged,
    start: numberBetween(offset, 1, 1, Number.MAX_SAFE_INTEGER),
    count: numberBetween(limit, usualLines, 1, mostLines),
    mostLetters: ranged ? 120_000 : 60_000,
  }
}

/** The lines that were asked for, as far as they fit, with a header that says which they are. */
function shownPart(
  path: string,
  { lines: wanted, total }: SomeLines,
  args: Record<string, unknown>,
  { words = '', sums = '', above = '' } = {},
) {
  const { ranged, start, mostLetters } = rangeOf(args)
  const fitting = linesWithin(wanted, mostLetters)
  const tooLong = fitting === 0 && wanted.length > 0
  const lines = wanted.slice(0, Math.max(1, fitting)) // at least the start of one, if there is any
  const end = Math.min(start - 1 + lines.length, total)
  const more = tooLong || end < total

  const shown = start > 1 || more ? translate('，这里是第 {0}-{1} 行', start, end) : ''
  const header = translate('文件：{0}（共 {1} 行{2}）', path, total, words + shown + sums)
  const body = above + lines.join('\n').slice(0, mostLetters)
  const tail = tooLong ? tailOfLongLine(start, mostLetters, end < total) : more ? tailOfPart(end, ranged) : ''
  return looked(`${header}\n\n${body}${tail}`, { op: 'read', path, count: total })
}

/** A sheet's text has only their results, and that of one made here only the formulas. */
async function withFormulas(
  part: ToolResult,
  path: string,
  { offset }: Record<string, unknown>,
  { roots, signal }: FileToolContext,
): Promise<ToolResult> {
  if (officeKind(path) !== 'xlsx' || offset != null) return part
  const bytes = await readGuarded(path, roots, largestText)
  const told = await workOnFile('toldFormulas', [bytes], signal)
  return told ? { ...part, text: part.text.replace('\n\n', () => `\n[${told}]\n\n`) } : part
}

/** How the user's own Office files are changed. Those made here can be edited as what they were made of. */
const advice: Partial<Record<string, string>> = { docx: wordOrdersHint, xlsx: rulesHint }

/** Once a chat. */
function withAdvice(part: ToolResult, path: string, { told }: FileToolContext): ToolResult {
  const own = advice[officeKind(path) ?? '']
  if (!own || told?.has(own)) return part
  told?.add(own)
  return { ...part, text: part.text.replace('\n\n', () => `\n[${own}]\n\n`) }
}

/** How many lines fit as a whole. */
function linesWithin(lines: string[], mostLetters: number): number {
  if (lines.join('\n').length <= mostLetters) return lines.length
  let letters = 0
  return lines.findIndex(line => {
    letters += line.length + 1
    return letters > mostLetters
  })
}

function tailOfLongLine(line: number, mostLetters: number, hasMore: boolean): string {
  return translate(
    '\n\n…（第 {0} 行太长，只显示了前 {1} 字{2}。要找其中的内容，用 search_files 更省 token）',
    line,
    mostLetters,
    hasMore ? translate('；后面的行可以用 offset={0} 读取', line + 1) : '',
  )
}

function tailOfPart(end: number, ranged: boolean): string {
  return translate(
    '\n\n…（没有读完，可以用 offset={0} 继续读取{1}）',
    end + 1,
    ranged
      ? ''
      : translate(
          '。这个文件很长：如果只需要其中一部分，先用 search_files 找到相关内容在第几行，再用 offset/limit 只读那几行，能省下很多 token',
        ),
  )
}
