import { writeFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { plainName } from '../../../shared/basics/file-types'
import { sizeText } from '../../../shared/basics/format'
import { valueText } from '../../../shared/basics/values'
import { fileFacts, type Holding, isRtf, mayBePage } from '../../../shared/formats/file-kinds'
import { looksBinary } from '../../../shared/formats/older-encoding'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import type { FileChangeMeta } from '../../../shared/workspace'
import { fileAt, fileInside } from '../disk/file-at'
import { readForModel } from '../disk/guarded-file'
import { inOwnFolder } from '../disk/own-folder'
import { statOf, versionOf } from '../disk/stat-of'
import type { FileTool, FileToolContext } from '../file-tool'
import { existingToolPath } from '../tool-path'
import { listArchive } from './read/archive'
import { readDocument } from './read/document'
import { readPicture } from './read/picture'
import { readText } from './read/text'
import { noSuchFile } from './search/no-such-file'

export interface FileToRead {
  path: string
  size: number
  args: Record<string, unknown>
  context: FileToolContext
}

const readers: Record<Holding, (file: FileToRead) => ToolResult | Promise<ToolResult>> = {
  words: readDocument,
  text: readText,
  files: listArchive,
  image: readPicture,
  photo: readPicture,
  video: refuseSound,
  audio: refuseSound,
  bytes: readText,
}

/** Gives the model a file's text, or some of its lines, and shows it pictures. */
export const readFile: FileTool = async (args, context) => {
  const sent = context.roots.length === 0 && (await readSent(args, context))
  if (sent) return sent
  const path = await existingToolPath(args.path, context.roots)
  const info = await statOf(path)
  if (!info) return readInner(path, args, context)
  if (info.isDirectory()) throw new ToolInputError(translate('这是一个文件夹，请用 list_directory：{0}', path))
  if (!info.isFile()) throw new ToolInputError(translate('不是普通文件：{0}', path)) // a pipe would be waited for
  const start = await readForModel(path, context, 8000)
  context.known?.add(versionOf(info))
  const isPage = mayBePage(path) && !looksBinary(start) && !isRtf(start)
  const holds = isPage ? 'text' : (fileFacts(path)?.holds ?? 'bytes')
  return readers[holds]({ path, size: Number(info.size), args, context })
}

/** In an archive or a mail, or what the user sent, as it would be read if it lay in a folder. */
async function readInner(path: string, args: Record<string, unknown>, context: FileToolContext): Promise<ToolResult> {
  const inner = await fileAt(path, context)
  const result = inner ? await readBytes(path, inner.bytes, args, context) : await readSent(args, context)
  if (!result) throw await noSuchFile(path, context)
  return inner ? { ...result, meta: { ...(result.meta as FileChangeMeta), inner: true } } : result
}

async function readSent(args: Record<string, unknown>, context: FileToolContext): Promise<ToolResult | null> {
  const name = valueText(args.path)
  const sent = (await context.fileOfChat(name)) ?? (await fileInside(name, outer => context.fileOfChat(outer), context))
  if (!sent) return null
  const result = await readBytes(extname(name) ? name : `${name}.${sent.ext}`, sent.bytes, args, context)
  return { ...result, meta: { ...(result.meta as FileChangeMeta), sent: true } }
}

/** What lies in no folder, and may be read, as it would be read in one. */
function readBytes(
  path: string,
  bytes: Uint8Array,
  args: Record<string, unknown>,
  context: FileToolContext,
): Promise<ToolResult> {
  return inOwnFolder(path.slice(0, -basename(path).length), async folder => {
    const copy = join(folder, plainName(basename(path)))
    await writeFile(copy, bytes, { mode: 0o600 })
    const result = await readFile({ ...args, path: copy }, { ...context, roots: [folder], mode: 'full', isApart: true })
    return { ...result, meta: { ...(result.meta as FileChangeMeta), path } }
  })
}

function refuseSound({ size }: FileToRead): never {
  throw new ToolInputError(
    translate('这是录音或视频（{0}）。里面说了什么，make_subtitles 能听出来（src 写路径）', sizeText(size)),
  )
}
