import { asText } from '../../shared/basics/values'
import { attachmentUrl } from '../../shared/chat/conversation'
import type { GenInputs, MediaCounts } from '../../shared/chat/generation'
import type { MediaIndex } from '../../shared/media/media-item'
import type { ContentPart, ProviderMessage } from '../../shared/models/provider-messages'
import { translate } from '../../shared/texts/translate'
import { Refusal } from '../../shared/tools/tool-failure'
import { largestHeld, type MediaFile, type ReferenceMedia, readAttachment, type Turn } from '../chat'
import { base64Later } from '../models'
import { type AttachmentStore, dataUrlOf, extensionOfType } from '../shell'

/** Which media of a conversation a generation starts from. */

/** A medium that is meant, by its address or its data. */
interface Named {
  name: string
  address: string
  /** Why it can't be used, for the model and for the user. */
  fault?: Fault
}

type Fault = [text: string, card: string]

type NamedMedia = Record<keyof GenInputs, Named[]>

/** The media of the newest message of the user's that has any, among the last `within`. Pictures may come from an earlier one. */
export function attachedMedia(messages: readonly ProviderMessage[], within: number): Required<GenInputs> {
  const sent = messages.filter(message => message.role === 'user' && !message._tavrin).slice(-within)
  const found = sent.map(message => addressesIn(ownParts(message)))
  const newest = found.findLast(media => Object.values(media).some(list => list.length > 0)) ?? addressesIn([])
  return { ...newest, images: found.findLast(({ images }) => images.length > 0)?.images ?? [] }
}

/** What the arguments of a call choose: the pictures that it names, else all that the user attached. */
export function chooseReferenceMedia(
  { request, media }: Pick<Turn, 'request' | 'media'>,
  attachments: AttachmentStore,
  { use_image, pictures, refs }: Record<string, unknown>,
  kind: 'image' | 'video',
): Promise<ReferenceMedia> {
  const { images, ...clips } = attachedMedia(request.messages, 3)
  const named = [
    ...namesIn(pictures).map(name => attachedPicture(name, images)),
    ...namesIn(refs).map(name => listedPicture(name, media)),
  ]
  const others = namedByPlace(use_image === false ? {} : { images, ...(kind === 'video' && clips) })
  return readMedia(named.length > 0 ? { ...others, images: named } : others, attachments)
}

/** The stored files behind the addresses. */
export function readReferenceMedia(inputs: GenInputs, attachments: AttachmentStore): Promise<ReferenceMedia> {
  return readMedia(namedByPlace(inputs), attachments)
}

/** All of them or none: made from another picture, or from too few, it would cost as much and be of no use. */
async function readMedia(
  { images, videos, audios }: NamedMedia,
  attachments: AttachmentStore,
): Promise<ReferenceMedia> {
  const faults: [name: string, ...Fault][] = []
  const read = async (list: Named[]): Promise<MediaFile[]> => {
    const files = list.map(async ({ name, address, fault }) => {
      const file = fault ? null : await readMedium(address, attachments)
      if (!file) faults.push([name, ...(fault ?? gone())])
      return file ?? []
    })
    return (await Promise.all(files)).flat()
  }
  const media = { images: await read(images), videos: await read(videos), audios: await read(audios) }
  if (faults.length === 0) return media
  const texts = faults.map(([name, text]) => `${name} can't be used (${text})`)
  const cards = faults.map(([name, , card]) => translate('{0}：{1}', name, card))
  throw new Refusal(
    translate('没有生成，有素材用不了。{0}', cards.join(translate('；'))),
    `${texts.join('; ')}. Nothing was made: name others, or none with use_image: false.`,
  )
}

const gone = (): Fault => ['the file is gone', translate('文件已经不在了')]

async function readMedium(address: string, attachments: AttachmentStore): Promise<MediaFile | null> {
  if (address.startsWith('data:')) return pictureIn(address)
  const file = await readAttachment(address, attachments).catch(() => null)
  return file && { ...file, address }
}

/** A single name may come without a list, and an empty one names nothing. */
function namesIn(argument: unknown): string[] {
  return [argument].flat().flatMap(name => asText(name).trim() || [])
}

function attachedPicture(name: string, pictures: readonly string[]): Named {
  const address = pictures[Number(name.replace(/^@?图片/, '')) - 1]
  if (address) return { name, address }
  const count = pictures.length === 0 ? 'none' : `only ${pictures.length}`
  return { name, address: '', fault: [`the user attached ${count}`, translate('没有这张图片')] }
}

function listedPicture(name: string, media: MediaIndex): Named {
  const item = media.find(name)
  return { name, address: item?.ref ?? '', fault: faultOf(item) }
}

function faultOf(item: ReturnType<MediaIndex['find']>): Fault | undefined {
  if (!item) return ['there is no such picture in the media list', translate('没有这张图片')]
  if (item.kind !== 'image') return ['it is no picture', translate('不是图片')]
  if (item.pending) return ['still being made', translate('还没做好')]
  return item.undone ? ['undone by the user', translate('已撤销')] : undefined
}

/** As the user and the model call them. */
function namedByPlace({ images = [], videos = [], audios = [] }: GenInputs): NamedMedia {
  const named = (word: string, list: string[]) => list.map((address, i) => ({ name: `${word}${i + 1}`, address }))
  return {
    images: named(translate('图片'), images),
    videos: named(translate('视频'), videos),
    audios: named(translate('音频'), audios),
  }
}

/** They stay with the card, so that a slot can be made again in a later run. */
export function storedInputs({ images, videos, audios }: ReferenceMedia): { inputs?: GenInputs } {
  const stored = (files: MediaFile[]) => files.flatMap(({ address }) => address ?? [])
  const inputs = { images: stored(images), videos: stored(videos), audios: stored(audios) }
  return Object.values(inputs).some(list => list.length > 0) ? { inputs } : {}
}

export function referenceCounts({ images, videos, audios }: ReferenceMedia): MediaCounts {
  const counts = Object.entries({ images: images.length, videos: videos.length, audios: audios.length })
  return Object.fromEntries(counts.filter(([, count]) => count > 0))
}

/** Of a large one only for `jsonBody`, which puts the data in. */
export function addressOfFile({ mime, bytes, path }: MediaFile): string {
  return path && bytes.length > largestHeld ? `data:${mime};base64,${base64Later(path)}` : dataUrlOf(mime, bytes)
}

function ownParts({ content }: ProviderMessage): ContentPart[] {
  return Array.isArray(content) ? content.filter(part => !part._tavrin) : []
}

/** Stored files. Of pictures also those that stand there as data. */
function addressesIn(parts: ContentPart[]): Required<GenInputs> {
  const isStored = (address: string) => address.startsWith(attachmentUrl(''))
  const images = parts.flatMap(part => (part.type === 'image_url' ? part.image_url.url : []))
  const videos = parts.flatMap(part => (part.type === 'video_url' ? (part._file ?? part.video_url.url) : []))
  const audios = parts.flatMap(part => (part.type === 'input_audio' ? (part._file ?? part.input_audio.data) : []))
  return {
    images: images.filter(address => isStored(address) || address.startsWith('data:')),
    videos: videos.filter(isStored),
    audios: audios.filter(isStored),
  }
}

function pictureIn(address: string): MediaFile | null {
  const [head, type = ''] = /^data:([^;,]*);base64,/.exec(address) ?? []
  if (!head) return null
  const mime = type.startsWith('image/') ? type : 'image/png'
  return { bytes: Buffer.from(address.slice(head.length), 'base64'), mime, ext: extensionOfType(mime) ?? 'png' }
}
