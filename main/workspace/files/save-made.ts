import type { BigIntStats } from 'node:fs'
import { extname } from 'node:path'
import { sizeText } from '../../../shared/format'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tool'
import { decodeTextBytes, looksBinary } from '../../shell/disk/text-encoding'
import { contentHashOf } from '../disk/content-hash'
import { statOf } from '../disk/stat-of'
import { proofOf, unshown } from '../pages/look'
import { type Printed, printFile } from '../pages/print'
import { ToolInputError } from '../tool-failure'
import { resolveToolPath } from '../tool-path'
import { changeFile } from './change-file'
import type { FileToolContext } from './file-tool'
import { largestText, readGuarded } from './guarded-file'
import { workOut } from './work-out'

const largestCopy = 500 * 1024 * 1024

/**
 * Puts a copy of what the conversation has, such as a deck that was made in it, or of a file into an open folder. Decks
 * and web pages can also become a PDF.
 */
export async function saveMade(id: string, path: string, context: FileToolContext): Promise<ToolResult> {
  const made = (await context.fileOfChat(id)) ?? (await fileAt(id, context))
  if (!made) throw new ToolInputError(translate('这个对话里没有文件 {0}', id))
  const ending = made.ext && `.${made.ext}`
  const wanted = extname(path).toLowerCase()
  const detail = translate('内容来自 {0}', id)
  if (wanted === ending) {
    return saveBytes({ ...made, detail, done: translate('已把 {0} 保存到 {1}', id, path) }, path, context)
  }
  const printed = wanted === '.pdf' && (await printFile(id, made, context))
  if (printed) return savePdf({ ...printed, detail }, path, context)
  throw new ToolInputError(translate('{0} 是 {1} 文件，path 也要以 {1} 结尾', id, ending))
}

/** It may be too long to be drawn again, and is a good file all the same. */
export const noProof = () => ({ look: [], pages: 0 })

/** The model sees at once what it has made. */
export async function savePdf(
  { bytes, missing, detail = '' }: Printed & { detail?: string },
  path: string,
  context: FileToolContext,
): Promise<ToolResult> {
  const { look, pages } = await proofOf(path, bytes, context).catch(noProof)
  const length = pages > 0 ? translate('{0} 页', pages) : ''
  const done = [translate('已保存 {0}', path), length && translate('（{0}）', length), unshown(missing)].join('')
  const result = await saveBytes({ bytes, detail: detail || length, done }, path, context)
  return result.ok && look.length > 0 ? { ...result, look } : result
}

async function saveBytes(
  { bytes, detail, done }: { bytes: Uint8Array; detail: string | undefined; done: string },
  path: string,
  context: FileToolContext,
): Promise<ToolResult> {
  const before = await statOf(path)
  if (before?.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  const title = translate(before ? '覆盖文件 {0}' : '新建文件 {0}', path)
  const question = { title, detail, created: !before }
  const change = { bytes, hash: contentHashOf(bytes), ...(await changeIn(path, before, bytes, context)) }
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
  if (!isShort || looksBinary(bytes)) return { diff: [], added: 0, removed: 0 }
  const old = before ? await readGuarded(path, roots, largestText) : null
  const content = decodeTextBytes(bytes)
  const { diff, added, removed } = await workOut({ op: 'write', bytes: old, content, marked: false }, signal)
  return { diff, added, removed }
}

async function fileAt(path: string, { roots }: FileToolContext) {
  const place = resolveToolPath(path, roots)
  const info = await statOf(place)
  if (!info?.isFile()) return null
  if (info.size > largestCopy)
    throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(Number(info.size))))
  return { bytes: await readGuarded(place, roots, largestCopy), ext: extname(place).slice(1).toLowerCase() }
}
