import { extname } from 'node:path'
import { sizeText } from '../../../../shared/basics/format'
import { valueText } from '../../../../shared/basics/values'
import { fileFacts } from '../../../../shared/formats/file-kinds'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult } from '../../../../shared/tools/tool'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { fileAt, fileInside } from '../../disk/file-at'
import { packFiles } from '../../disk/zip-files'
import type { ChatFile, FileToolContext } from '../../file-tool'
import type { Printed } from '../../pages/folder-page'
import { lighterPdf } from '../../pages/lighter-pdf'
import { joinPdfPages } from '../../pages/pdf-pages'
import { printFile } from '../../pages/print'
import { undoneVersion } from '../../undo/undone-version'
import { fitPicture, isPictureName, pictureLimits } from './fit-picture'
import { filesOf, isOf, pictureOfPage, type Read } from './named-files'
import { saveBytes, savePicture, savePrinted } from './save-file'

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
    (await undoneVersion(file, context)) ??
    (await fileAt(file, context)) ??
    fileInside(file, outer => context.fileOfChat(outer))
  const made: ChatFile | null = await read(id)
  const detail = translate('内容来自 {0}', made?.name ?? id) // the user knows no "d2"
  const texts = { detail, done: translate('已把 {0} 保存到 {1}', id, path) }
  const order: Order = { id, path, wanted: extname(path).toLowerCase(), args, read, texts, context }
  const saved =
    (await savePacked(order, made)) ??
    (await savePageAsPicture(order)) ??
    (await (made ? saveOne(order, made) : saveJoined(order)))
  if (saved) return saved
  if (!made) {
    const isList = /\s\+\s/.test(id)
    throw new ToolInputError(
      translate(isList ? '几个文件只能合成一个 .pdf 或 .zip：{0}' : '这个对话里没有文件 {0}', id),
    )
  }
  const ending = endingOf(made)
  throw new ToolInputError(
    order.wanted === ending || (isPictureName(order.wanted) && isPictureName(ending))
      ? translate('{0} 没法变得这么小', id)
      : translate('{0} 是 {1} 文件，path 也要以 {1} 结尾', id, ending),
  )
}

/** What is to be saved where. Each way to it answers null where it doesn't lead there. */
interface Order {
  /** As the model names it: one file, or several with " + " between them. */
  id: string
  path: string
  /** The path's ending: ".pdf". */
  wanted: string
  args: Record<string, unknown>
  read: Read
  texts: { detail: string; done: string }
  context: FileToolContext
}

const endingOf = ({ ext }: ChatFile) => ext && `.${ext}`

async function savePacked({ id, path, wanted, read, texts, context }: Order, made: ChatFile | null) {
  if (wanted !== '.zip' || made?.ext === 'zip') return null
  const { bytes, count } = await packFiles(filesOf(id, read, context))
  const extent = translate('（{0}）', `${translate('{0} 个文件', count)}${translate('，')}${sizeText(bytes.length)}`)
  return saveBytes({ bytes, detail: texts.detail + extent, done: texts.done + extent }, path, context)
}

async function savePageAsPicture({ id, path, wanted, args, read, texts, context }: Order) {
  const page = isPictureName(wanted) && (await pictureOfPage(id, read, context))
  const picture = page && (await fitPicture(page, wanted, pictureLimits(args), context))
  return picture ? savePicture({ ...picture, ...texts }, path, context) : null
}

async function saveJoined(order: Order) {
  const { id, wanted, read, context } = order
  const bytes = wanted === '.pdf' && (await joinPdfPages(id, read, context))
  return bytes ? savePages({ bytes, missing: [] }, order) : null
}

/** A PDF no heavier than it may be. */
async function savePages(printed: Printed, { id, path, args, wanted, texts: { detail }, context }: Order) {
  const { most } = pictureLimits(args)
  if (wanted !== '.pdf' || printed.bytes.length <= most) return savePrinted({ ...printed, detail }, path, context)
  const light = await lighterPdf(printed.bytes, most, context)
  if (!light) throw new ToolInputError(translate('{0} 没法变得这么小', id))
  const result = await savePrinted({ ...printed, bytes: light.bytes, detail }, path, context)
  const note = ` It has ${sizeText(light.bytes.length)}.${light.note}`
  return result.ok ? { ...result, text: result.text + note } : result
}

/** As it is, if it is what was asked for; else as what it can become. */
async function saveOne(order: Order, made: ChatFile) {
  const { id, path, wanted, args, texts, context } = order
  const limits = pictureLimits(args)
  const isText = /^(?:txt|csv)$/.test(made.ext) && fileFacts(path)?.holds === 'text'
  const isNamed = wanted === endingOf(made) || isText
  if (isNamed && !args.pixels && made.bytes.length <= limits.most)
    return saveBytes({ ...made, ...texts }, path, context)
  const picture = await fitPicture(made.bytes, wanted, limits, context)
  if (picture) return savePicture({ ...picture, ...texts }, path, context)
  const isPdf = wanted === '.pdf' && made.ext === 'pdf'
  const printed = isPdf ? { bytes: made.bytes, missing: [] } : await printFile(id, made, wanted, context)
  return printed && savePages(printed, order)
}
