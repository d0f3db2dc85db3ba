import { listOf } from '../../shared/basics/values'
import type { GenInputs, MediaCounts } from '../../shared/chat/generation'
import type { ContentPart, ProviderMessage } from '../../shared/models/provider-messages'
import { translate } from '../../shared/texts/translate'
import { Refusal } from '../../shared/tools/tool-failure'
import {
  hasReferenceMedia,
  largestHeld,
  type MediaFile,
  mostReferences,
  type ReferenceMedia,
  readReferenceMedia,
  type Turn,
  withinReferenceLimits,
} from '../chat'
import { base64Later } from '../models'
import { type AttachmentStore, dataUrlOf, extensionOfType } from '../shell'
import type { Workshop } from './services'

/** Which media of a conversation a generation starts from. */

const none: ReferenceMedia = { images: [], videos: [], audios: [] }
/** The model may pick any of the pictures by its number. */
const anyPictures = { ...mostReferences, images: Number.POSITIVE_INFINITY }

/** The media of the newest user message that has any, among the last `within`. */
export async function collectReferenceMedia(
  { request, messages }: Pick<Turn, 'request' | 'messages'>,
  attachments: AttachmentStore,
  within: number,
): Promise<ReferenceMedia> {
  let found = none
  for (const message of newestOfUser(request.messages, within)) {
    found = await readReferenceMedia(addressesIn(ownParts(message)), attachments, anyPictures)
    if (hasReferenceMedia(found)) break
  }
  return found.images.length > 0 ? found : { ...found, images: recentUserPictures(messages, within) }
}

/** Pictures that stand in a message as data: those of the newest one of the user's that has any. */
export function recentUserPictures(messages: readonly ProviderMessage[], within: number): MediaFile[] {
  const typed = messages.filter(message => !('_tavrin' in message && message._tavrin))
  const pictures = newestOfUser(typed, within).map(message => addressesIn(ownParts(message)).images.flatMap(pictureIn))
  return pictures.find(list => list.length > 0) ?? []
}

/** What the arguments of a call choose: pictures of the media list go before the attached ones. */
export async function chooseReferenceMedia(
  turn: Turn,
  { attachments, platform }: Pick<Workshop, 'attachments' | 'platform'>,
  { use_image, pictures, refs }: Record<string, unknown>,
): Promise<ReferenceMedia> {
  const found = use_image === false ? none : await collectReferenceMedia(turn, attachments, 3)
  const named = listOf(refs)
    .slice(0, mostReferences.images)
    .flatMap(id => turn.media.find(String(id)) ?? [])
    .filter(({ kind }) => kind === 'image')
  const usable = named.filter(({ pending, undone }) => !pending && !undone)
  const listed = await readReferenceMedia({ images: usable.map(({ ref }) => ref) }, attachments)
  // Made from another picture, or from none, it would cost as much and be of no use.
  if (named.length > 0 && listed.images.length === 0) {
    const ids = named.map(({ id }) => id).join(', ')
    const why = usable.length > 0 ? 'the file is gone' : 'still being made, or undone by the user'
    throw new Refusal(translate('无法读取这张图片'), `${ids} can't be used (${why}), so nothing was made.`)
  }
  const picked = listOf(pictures).flatMap(number => found.images[Number(number) - 1] ?? [])
  const images = [listed.images, picked].find(list => list.length > 0) ?? found.images
  return readyToSend(withinReferenceLimits({ ...found, images }), platform)
}

const largestSide = 4096
const heaviest = 8 * 1024 ** 2

/**
 * A photo from a folder is as the camera has stored it: often lying on its side, with a note that services don't read,
 * and heavier than they take.
 */
export async function readyToSend(
  media: ReferenceMedia,
  { pictures }: Pick<Workshop['platform'], 'pictures'>,
): Promise<ReferenceMedia> {
  const images = media.images.map(async (file): Promise<MediaFile> => {
    const light = await pictures.lighten(file.bytes, largestSide, heaviest).catch(() => null)
    return light ? { ...light, ext: extensionOfType(light.mime) ?? file.ext, address: file.address } : file
  })
  return { ...media, images: await Promise.all(images) }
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

function newestOfUser(messages: readonly ProviderMessage[], count: number): ProviderMessage[] {
  return messages
    .filter(({ role }) => role === 'user')
    .slice(-count)
    .reverse()
}

function ownParts({ content }: ProviderMessage): ContentPart[] {
  return Array.isArray(content) ? content.filter(part => !part._tavrin) : []
}

function addressesIn(parts: ContentPart[]): Required<GenInputs> {
  return {
    images: parts.flatMap(part => (part.type === 'image_url' ? part.image_url.url : [])),
    videos: parts.flatMap(part => (part.type === 'video_url' ? part.video_url.url : [])),
    audios: parts.flatMap(part => (part.type === 'input_audio' ? part.input_audio.data : [])),
  }
}

function pictureIn(address: string): MediaFile[] {
  const [head, type = ''] = /^data:([^;,]*);base64,/.exec(address) ?? []
  if (!head) return []
  const mime = type.startsWith('image/') ? type : 'image/png'
  return [{ bytes: Buffer.from(address.slice(head.length), 'base64'), mime, ext: extensionOfType(mime) ?? 'png' }]
}
