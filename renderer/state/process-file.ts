import { fileExt, officeKind, textExtensions } from '../../shared/basics/file-types'
import { randomId } from '../../shared/basics/random-id'
import { firstCharacters } from '../../shared/basics/values'
import type { Attachment } from '../../shared/chat/conversation'
import { pagesInTiff } from '../../shared/formats/tiff'
import { isTurned } from '../../shared/media/jpeg-exif'
import { isLong, piecesOfLong, scaleOfLong } from '../../shared/media/long-picture'
import { mediaKindOf } from '../../shared/models/model-kinds'
import { translate } from '../../shared/texts/translate'
import { cleanIpcError, ipcClient } from './ipc'
import { showToast } from './toasts'

const mebibyte = 1024 * 1024
const largestPicture = 25 * mebibyte
const largestRead = 60 * mebibyte
const largestFile = 200 * mebibyte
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

/** The browser tells only in English, and for programmers, that a file has gone since it was chosen. */
async function bytesOf(file: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = await file.arrayBuffer().catch(() => {
    throw new Error(translate('它已被移走、删除或改动，请重新添加'))
  })
  return new Uint8Array(bytes)
}

/** What kind of attachment a file becomes. */
export function attachmentKindOf(file: File): Attachment['kind'] {
  if (isImageFile(file)) return 'image'
  const medium = mediumOf(file)
  return medium === 'video' || medium === 'audio' ? medium : 'file'
}

/** Browsers take TypeScript for a kind of video. Drawings are text that models understand. */
function mediumOf({ name, type }: File) {
  return textExtensions.has(fileExt(name)) || fileExt(name) === 'svg' ? null : mediaKindOf(name, type)
}

const namelessFiles: Record<Attachment['kind'], string> = {
  image: 'image.png',
  video: 'file.mp4',
  audio: 'file.bin',
  file: 'file.bin',
}

/** Pictures that every model with eyes can take. */
function isImageFile({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return (
    /^image\/(png|jpe?g|webp|gif|hei[cf]|avif|bmp|tiff)$/.test(type) ||
    /\.(png|jpe?g|webp|gif|hei[cf]|avif|bmp|tiff?)$/i.test(name)
  )
}

/** Photos as iPhones take them, and what scanners write: browsers read neither. */
export function becomesJpeg({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return /\.(hei[cf]|tiff?)$/i.test(name) || /^image\/(hei[cf]|tiff)$/.test(type)
}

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
  const { bytes, extension, pages } = await shrinkPicture(file)
  const name = file.name || namelessFiles.image
  const storedName = extension ? `${name.replace(/\.[^.]*$/, '')}.${extension}` : name
  return { file: await ipcClient.saveAttachment(storedName, bytes), size: bytes.length, ...(pages && { pages }) }
}

/** A document that can't be read still goes along as a file, without its text; the user should know. */
async function textOf(name: string, bytes: Uint8Array): Promise<Pick<Attachment, 'text' | 'truncated' | 'pages'>> {
  try {
    const { readDocument } = await import('../documents/extract-text')
    const { text, pages, stopped } = await readDocument(name, bytes, enoughText)
    return { ...clipExtractedText(text), ...(stopped && { truncated: true }), ...(pages !== undefined && { pages }) }
  } catch (error) {
    const isClosed = error instanceof Error && error.name === 'ClosedFile'
    if (isClosed || officeKind(name) || /^(pdf|doc|pp[ts]|xls|od[tsp])$/.test(fileExt(name))) {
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

/** No model looks at more. */
const longestSide = 2048

/**
 * A picture at most that large. `extension` tells what it is now, when it had to be written anew. Fails for what is no
 * picture: a service would refuse it, and with it every later message of the conversation.
 */
async function shrinkPicture(file: File): Promise<{ bytes: Uint8Array; extension?: 'png' | 'jpg'; pages?: number }> {
  const start = await bytesOf(file.slice(0, 65_536))
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error(translate('无法读取这张图片'))
  })
  const isUsual = usualStart.test(String.fromCharCode(...start.subarray(0, 12)))
  const mayMove = isUsual && file.type === 'image/gif'
  const always = !isUsual || isTurned(start) // most models see the pixels as they are stored: sideways
  const pages = isLong(picture) ? piecesOfLong(picture) : undefined
  const smaller = mayMove ? undefined : await redrawn(picture, file.type, always).catch(() => undefined)
  picture.close()
  if (!smaller) return { bytes: await bytesOf(file), pages } // animated, small enough, or beyond the page
  const extension = smaller.type === 'image/png' ? 'png' : 'jpg'
  return { bytes: new Uint8Array(await smaller.arrayBuffer()), extension, pages }
}

/** How PNG, JPEG, GIF and WebP begin. The web is full of newer formats under their names, which services refuse. */
const usualStart = /^(\x89PNG|\xff\xd8|GIF8|RIFF.{4}WEBP)/s

async function redrawn(picture: ImageBitmap, type: string, always: boolean): Promise<Blob | undefined> {
  const scale = isLong(picture)
    ? scaleOfLong(picture)
    : Math.min(1, longestSide / Math.max(picture.width, picture.height))
  if (scale === 1 && !always) return undefined
  const canvas = new OffscreenCanvas(Math.round(picture.width * scale), Math.round(picture.height * scale))
  const context = canvas.getContext('2d')
  if (!context) return undefined
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.convertToBlob({ type: type === 'image/png' ? 'image/png' : 'image/jpeg', quality: 0.9 })
}
