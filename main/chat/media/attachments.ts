import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { Picture, Pictures } from '../../../desktop'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { isLong, piecesOfLong, scaleOfLong } from '../../../shared/media/long-picture'
import {
  type ContentPart,
  isPicturePart,
  type ProviderMessage,
  textPart,
} from '../../../shared/models/provider-messages'
import { Slots } from '../../../shared/pacing/slots'
import { translate } from '../../../shared/texts/translate'
import { base64Later } from '../../models'
import type { AttachmentStore } from '../../shell'
import { dataUrlOf, heicToJpeg, isFile, measureFile, sizeOfFile, sniffMediaExtension } from '../../shell'

/** Pages name stored files by their address; models need the data. */

export interface AttachmentFile {
  bytes: Uint8Array
  /** Without a dot. */
  ext: string
  mime: string
  path: string
}

interface Sources {
  attachments: Pick<AttachmentStore, 'attachmentPath'>
  platform: { pictures: Pictures }
}

/** Longest side of a picture that a model looks at; it would shrink a larger one itself. */
const maxPictureSide = 1568
/** Larger files are worth encoding again even when they have few pixels. */
const pictureReencodeBytes = 400 * 1024
/** Strict services refuse more than 5 MiB of base64, and with it every later message of the conversation. */
const largestPictureBytes = 3.75 * 1024 * 1024
/** No model looks at more, but for long screenshots. */
const largestSeen = 2048
/** Services take none with a longer side. */
const longestTaken = 7680
/** Each takes its file's length and more. */
const shrinking = new Slots(2)
/** Among more pictures than these, also of a video, strict services refuse a large one. The turn may add some. */
const fewPictures = 10
/** Larger videos, sounds and files keep their addresses in the messages. They are read while a request is sent. */
export const largestHeld = 4 * 1024 * 1024

const mimeTypes: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  mkv: 'video/x-matroska',
  avi: 'video/x-msvideo',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  flac: 'audio/flac',
  ogg: 'audio/ogg',
  opus: 'audio/opus',
  pdf: 'application/pdf',
  zip: 'application/zip',
}

/** Null for anything but the address of a stored file. */
export async function readAttachment(address: unknown, store: Sources['attachments']): Promise<AttachmentFile | null> {
  const path = storedPath(address, store)
  if (!path) return null
  const bytes = await readFile(path)
  const { ext, mime } = typeOf(path)
  // Strict services refuse a picture that is not what its label says, and file names are often wrong.
  const found = mimeTypes[sniffMediaExtension(bytes) ?? '']
  return { bytes, ext, mime: found?.startsWith('image/') ? found : mime, path }
}

function storedPath(address: unknown, store: Sources['attachments']): string | null {
  if (typeof address !== 'string' || !address.startsWith(attachmentUrl(''))) return null
  const path = store.attachmentPath(address.slice(attachmentUrl('').length))
  return path && isFile(path) ? path : null
}

function typeOf(path: string): Pick<AttachmentFile, 'ext' | 'mime'> {
  const ext = extname(path).slice(1).toLowerCase()
  return { ext, mime: mimeTypes[ext] ?? 'application/octet-stream' }
}

/** A stored picture for a model to look at, no larger than it needs. Null when it can't be read. */
export async function attachmentToPicturePart(
  address: string,
  { attachments, platform }: Sources,
  largestSide = maxPictureSide,
): Promise<ContentPart | null> {
  return shrinking.use(async () => {
    const file = await readAttachment(address, attachments)
    if (!file) return null
    const small = await platform.pictures.lighten(file.bytes, largestSide, pictureReencodeBytes)
    return picturePart(small?.mime ?? pictureLabel(file), small?.bytes ?? file.bytes)
  })
}

/** The same for any file. Null for what is no picture that services take. */
export function bytesToPicturePart(bytes: Uint8Array, pictures: Pictures): Promise<ContentPart | null> {
  return shrinking.use(async () => {
    const jpeg = await heicToJpeg(bytes, pictures)
    const small = await pictures.lighten(jpeg ?? bytes, maxPictureSide, pictureReencodeBytes)
    if (small) return picturePart(small.mime, small.bytes)
    if (jpeg) return picturePart('image/jpeg', jpeg)
    const mime = mimeTypes[sniffMediaExtension(bytes) ?? '']
    // Services refuse the whole request for a picture that breaks off or only begins like one.
    if (!mime?.startsWith('image/') || (await pictures.decode(bytes)).empty) return null
    return picturePart(mime, bytes)
  })
}

/** Such as a screenshot of a whole web page: in pieces that a model can read. Null for any other picture. */
export function longPictureParts(bytes: Uint8Array, pictures: Pictures): Promise<ContentPart[] | null> {
  return shrinking.use(async () => {
    if (!(await isHigh(bytes, pictures))) return null
    const whole = await pictures.decode(bytes)
    if (!isLong(whole)) return null
    const scale = scaleOfLong(whole)
    const light = scale < 1 ? await whole.resize({ width: Math.round(whole.width * scale) }) : whole
    return cutLong(light, piecesOfLong(whole))
  })
}

/** As long pictures are. */
async function isHigh(bytes: Uint8Array, pictures: Pictures): Promise<boolean> {
  const shape = await pictures.encode(bytes, 'jpeg', { size: { width: 100 } }) // far quicker than all its pixels
  return !!shape && shape.height > 3 * shape.width
}

/** Each piece begins so many pixels before the last one's end, so that every line is whole in one. */
const overlap = 60

/** From top to bottom, with a note before them. */
async function cutLong(whole: Picture, count: number): Promise<ContentPart[]> {
  const { width, height } = whole
  const pieces: ContentPart[] = [{ ...textPart(translate('[一张长图，从上到下分成 {0} 段：]', count)), _tavrin: true }]
  for (let i = 0; i < count; i++) {
    const y = Math.max(0, Math.round((i / count) * height) - overlap)
    const end = Math.round(((i + 1) / count) * height)
    pieces.push(picturePart('image/jpeg', await whole.crop({ x: 0, y, width, height: end - y }).jpeg(85)))
  }
  return pieces
}

/**
 * All messages with the data of their files. The model answers without what can't be read, and is told so.
 * `isMedia`: it makes new pictures from these, and would make them as small.
 */
export async function expandAttachmentParts(
  messages: readonly ProviderMessage[],
  sources: Sources,
  isMedia = false,
): Promise<ProviderMessage[]> {
  const pictures = messages.flatMap(({ content }) => (Array.isArray(content) ? content.filter(isPicturePart) : []))
  const count = pictures.reduce((sum, { _pieces = 1 }) => sum + _pieces, 0)
  const largestSide = isMedia ? longestTaken : count > fewPictures ? maxPictureSide : largestSeen
  return Promise.all(
    messages.map(async message => {
      if (!Array.isArray(message.content)) return message
      const parts = await Promise.all(
        message.content.map(async part => {
          const pieces = part._pieces && !isMedia && (await piecesOf(part, part._pieces, sources))
          const expanded = pieces || (await expandPart(part, sources, largestSide))
          return expanded ?? (isMedia || part._ref ? null : part._tavrin ? lostOwn : lostFileNote())
        }),
      )
      const content = parts.flat().filter(part => part !== null)
      return { ...message, content: content.filter((part, i) => part !== lostOwn || content[i - 1] !== lostOwn) }
    }),
  )
}

/** Of pictures that a note of ours announces. One stands for all that follow each other, such as a video's frames. */
const lostOwn: ContentPart = { type: 'text', text: '(gone: the file was deleted)', _tavrin: true }

/** An imported conversation has none of its files. */
function lostFileNote(): ContentPart {
  return { type: 'text', text: translate('[用户附的这个文件已经不在了，看不到内容]'), _tavrin: true }
}

/** Null when the picture can't be read. */
function piecesOf(part: ContentPart, count: number, { attachments, platform }: Sources): Promise<ContentPart[] | null> {
  return shrinking.use(async () => {
    const file = await readAttachment(addressOf(part), attachments)
    const whole = file && (await platform.pictures.decode(file.bytes))
    return whole && !whole.empty ? cutLong(whole, count) : null
  })
}

async function expandPart(part: ContentPart, sources: Sources, largestSide: number): Promise<ContentPart | null> {
  if (part._ref) return null
  const address = addressOf(part)
  if (!address?.startsWith('zivel-file:')) return part
  const { _name, _tavrin, _thumb } = part
  const path = storedPath(address, sources.attachments)
  const size = (path && (await sizeOfFile(path))) || 0
  if (part.type === 'image_url' && (_thumb || size > largestPictureBytes || largestSide === maxPictureSide)) {
    const smaller = await attachmentToPicturePart(address, sources, _thumb || largestSide)
    return smaller && { ...smaller, ...(_tavrin && { _tavrin }) }
  }
  if (path && part.type !== 'image_url' && size > largestHeld) {
    await measureFile(address, path)
    return part
  }
  const file = await readAttachment(address, sources.attachments)
  if (!file) return null
  const notes = { ...(_name && { _name }), ...(_tavrin && { _tavrin }) }
  if (part.type === 'image_url') {
    const { pictures } = sources.platform
    const side = (await isHigh(file.bytes, pictures)) ? longestTaken : largestSide
    const smaller = await pictures.lighten(file.bytes, side, Number.POSITIVE_INFINITY)
    return { ...picturePart(smaller?.mime ?? pictureLabel(file), smaller?.bytes ?? file.bytes), ...notes }
  }
  return { ...withData(part, file, Buffer.from(file.bytes).toString('base64')), ...notes, _file: address }
}

/** `data` is the file in base64. */
function withData(part: ContentPart, { ext, mime }: Pick<AttachmentFile, 'ext' | 'mime'>, data: string): ContentPart {
  const url = `data:${mime};base64,${data}`
  switch (part.type) {
    case 'video_url':
      return { type: 'video_url', video_url: { url } }
    case 'input_audio':
      return { type: 'input_audio', input_audio: { data, format: part.input_audio.format || ext } }
    case 'file':
      return { type: 'file', file: { filename: part.file.filename, file_data: url } }
    default:
      return part
  }
}

/** For one request: has the large files of the messages read while it is sent. */
export function withLargeFiles(messages: readonly ProviderMessage[], store: Sources['attachments']): ProviderMessage[] {
  const filled = (part: ContentPart) => {
    const address = addressOf(part)
    if (!address?.startsWith('zivel-file:')) return part
    const path = storedPath(address, store)
    return path ? { ...withData(part, typeOf(path), base64Later(path)), _name: part._name } : []
  }
  return messages.map(message =>
    Array.isArray(message.content) ? { ...message, content: message.content.flatMap(filled) } : message,
  )
}

export function addressOf(part: ContentPart): string | undefined {
  switch (part.type) {
    case 'image_url':
      return part.image_url.url
    case 'video_url':
      return part.video_url.url
    case 'input_audio':
      return part.input_audio.data
    case 'file':
      return part.file.file_data
    default:
      return undefined
  }
}

function pictureLabel({ mime }: AttachmentFile): string {
  return mime.startsWith('image/') ? mime : 'image/png'
}

export function picturePart(mime: string, bytes: Uint8Array): ContentPart {
  return { type: 'image_url', image_url: { url: dataUrlOf(mime, bytes) } }
}
