import { randomId } from '../../shared/basics/random-id'
import { firstCharacters } from '../../shared/basics/values'
import type { Attachment } from '../../shared/chat/conversation'
import { type FileKind, fileFacts, fileKind } from '../../shared/formats/file-kinds'
import { pagesInTiff } from '../../shared/formats/tiff'
import { mediaKindOf } from '../../shared/models/model-kinds'
import { translate } from '../../shared/texts/translate'
import { askReader } from '../documents'
import { cleanIpcError, ipcClient } from './ipc'
import { bytesOf } from './pictures/bytes-of'
import { shrinkInThread } from './pictures/shrink-in-thread'
import { shrinkPicture } from './pictures/shrink-picture'
import { showToast } from './toasts'

const mebibyte = 1024 * 1024
const largestPicture = 25 * mebibyte
const largestRead = 60 * mebibyte
const largestFile = 200 * mebibyte
/** To make a photo smaller takes so long that the window would stutter. */
const mostHere = mebibyte / 2
const longestText = 150_000
/** Tidying makes a text shorter. */
const enoughText = 1.2 * longestText

/** Stores a file that the user attaches, with the text in it. Fails with a message for the user. */
export async function processFile(file: File): Promise<Attachment> {
  const attachment: Attachment = {
    id: randomId(12),
    kind: attachmentKindOf(file),
    name: file.name || translate('未命名'),
    mime: file.type,
    size: file.size,
  }
  if (attachment.kind === 'image') return { ...attachment, ...(await storePicture(await asJpeg(file))) }
  if (file.size > largestFile) throw new Error(translate('文件太大了（上限 200 MB）'))
  const bytes = await bytesOf(file)
  const [stored, read] = await Promise.all([
    ipcClient.saveAttachment(file.name || namelessFiles[attachment.kind], bytes),
    !mediumOf(file) && file.size <= largestRead ? textOf(file.name, bytes) : undefined,
  ])
  return { ...attachment, file: stored, ...read }
}

/** What kind of attachment a file becomes. */
export function attachmentKindOf(file: File): Attachment['kind'] {
  if (isImageFile(file)) return 'image'
  const medium = mediumOf(file)
  return medium === 'video' || medium === 'audio' ? medium : 'file'
}

/** Browsers take TypeScript for a kind of video. Drawings are text that models understand. */
function mediumOf({ name, type }: File) {
  return fileFacts(name)?.holds === 'text' ? null : mediaKindOf(name, type)
}

const namelessFiles: Record<Attachment['kind'], string> = {
  image: 'image.png',
  video: 'file.mp4',
  audio: 'file.bin',
  file: 'file.bin',
}

/** Pictures that every model with eyes can take. */
function isImageFile({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return isOf('image', { name, type }) || becomesJpeg({ name, type })
}

/** Photos as iPhones take them, and what scanners write: browsers read neither. */
export function becomesJpeg({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return isOf('photo', { name, type })
}

/** A pasted picture may have no name, and "image/png" ends as one. */
const isOf = (kind: FileKind, { name, type }: Pick<File, 'name' | 'type'>) =>
  [name, type.replace(/^image\//, '.')].some(one => fileKind(one) === kind)

async function asJpeg(file: File): Promise<File> {
  if (!becomesJpeg(file)) return file
  if (file.size > largestPicture) throw new Error(translate('图片太大了（上限 25 MB）'))
  const bytes = await bytesOf(file)
  const pages = pagesInTiff(bytes)
  if (pages > 1)
    showToast(translate('「{0}」有 {1} 页，只附上了第 1 页。要全部附上，请先存成 PDF', file.name, pages), 'info', {
      life: 6000,
    })
  const jpeg = await ipcClient.readPhoto(bytes)
  return jpeg
    ? new File([jpeg as Uint8Array<ArrayBuffer>], `${file.name.replace(/\.[^.]*$/, '')}.jpg`, { type: 'image/jpeg' })
    : file
}

async function storePicture(file: File): Promise<Pick<Attachment, 'file' | 'size' | 'pages'>> {
  if (file.size > largestPicture) throw new Error(translate('图片太大了（上限 25 MB）'))
  const { bytes, extension, pages } = await (file.size > mostHere ? shrinkInThread(file) : shrinkPicture(file))
  const name = file.name || namelessFiles.image
  const storedName = extension ? `${name.replace(/\.[^.]*$/, '')}.${extension}` : name
  return { file: await ipcClient.saveAttachment(storedName, bytes), size: bytes.length, ...(pages && { pages }) }
}

/** A document that can't be read still goes along as a file, without its text; the user should know. */
async function textOf(name: string, bytes: Uint8Array): Promise<Pick<Attachment, 'text' | 'truncated' | 'pages'>> {
  try {
    const { text, pages, stopped } = await askReader('words', [name, bytes, enoughText])
    return { ...clipExtractedText(text), ...(stopped && { truncated: true }), ...(pages !== undefined && { pages }) }
  } catch (error) {
    const isClosed = error instanceof Error && error.name === 'ClosedFile'
    if (isClosed || fileFacts(name)?.holds === 'words') {
      tellUnread(name, cleanIpcError(error))
    }
    return isClosed ? { text: `[${error.message}]` } : {}
  }
}

/** By the reason: a stack of scans gets one message, when it is through, and not one for each that cover the window. */
const unread = new Map<string, { names: string[]; timer?: ReturnType<typeof setTimeout> }>()
const nextFileMs = 600

function tellUnread(name: string, reason: string): void {
  const group = unread.get(reason) ?? { names: [] }
  unread.set(reason, group)
  group.names.push(name)
  clearTimeout(group.timer)
  group.timer = setTimeout(() => {
    unread.delete(reason)
    const [first = '', ...others] = group.names
    const text = others.length
      ? translate('「{0}」和另外 {1} 个文件的文字读不出来，只附上了文件：{2}', first, others.length, reason)
      : translate('「{0}」的文字读不出来，只附上了文件：{1}', first, reason)
    showToast(text, 'info', { life: 6000 })
  }, nextFileMs)
}

function clipExtractedText(text: string): { text: string; truncated: boolean } {
  const tidy = text.replace(/\r\n/g, '\n').replace(/\n{4,}/g, '\n\n\n')
  return { text: firstCharacters(tidy, longestText), truncated: tidy.length > longestText }
}
