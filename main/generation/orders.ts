import type { ChatRequest, PictureEdit } from '../../shared/chat/chat'
import type { GenParams } from '../../shared/chat/generation'
import type { MediaRoute } from '../../shared/media/media-route'
import { mostPicturesOf, takesMasks } from '../../shared/media/picture-services'
import { unknownLimits } from '../../shared/media/video-interfaces'
import { usualValue } from '../../shared/media/video-spec'
import type { ProviderMessage } from '../../shared/models/provider-messages'
import type { MediaDefaults } from '../../shared/settings/settings'
import { translate } from '../../shared/texts/translate'
import { Refusal } from '../../shared/tools/tool-failure'
import type { MediaFile, ReferenceMedia } from '../chat'
import { lastUserText } from '../models'
import { extensionOfType } from '../shell'
import { attachedMedia, readReferenceMedia } from './references'
import { clipsLabel } from './service/errors'
import type { GenInput, Workshop } from './services'
import { type Places, placesIn, roomInLists } from './templates/places'

/** What is wished for: by a call of a tool, by the user's own message, or by the card of an earlier generation. */
export interface Wish extends ReferenceMedia {
  prompt: string
  params: GenParams
  /** The user has marked on one of the pictures what is to change. */
  edit?: PictureEdit | undefined
  /** What is still open is the user's to say. */
  asks?: boolean
}

/**
 * Every order is put together here, before its service is asked for anything: just the media that are meant, no more than
 * the model takes, and the settings that the user is shown. What doesn't fit is refused, and costs nothing.
 */
export async function settleOrder(
  { settings, platform }: Pick<Workshop, 'settings' | 'platform'>,
  route: MediaRoute,
  wish: Wish,
): Promise<GenInput> {
  const places = placesOf(route)
  assertTakesClips(route, places, wish)
  const { prompt, images } = fittingPictures(route, places.images, wish)
  const { videos, audios, params } = wish
  return {
    prompt,
    params: route.kind === 'video' ? videoSettings(route, wish, settings.current.media.defaults) : params,
    images: await Promise.all(images.map(file => readyToSend(file, platform))),
    videos,
    audios,
  }
}

/** The turn's own model makes the medium: the user's message says what. */
export async function settleMessage(
  workshop: Workshop,
  route: MediaRoute,
  { gen, edit, messages: sent }: ChatRequest,
  messages: readonly ProviderMessage[],
): Promise<GenInput> {
  const { attachments } = workshop
  const prompt = dropMediaMentions(gen?.prompt.trim() || lastUserText(messages))
  const params = gen?.params ?? {}
  if (edit?.mask && route.kind === 'image' && !route.template && takesMasks(route)) {
    const { image, mask, marked } = edit
    const others = attachedMedia(sent, 1).images.filter(address => address !== image && address !== marked)
    const { images, ...none } = await readReferenceMedia({ images: [mask, image, ...others] }, attachments)
    const wish = { prompt: edit.prompt || prompt, params, ...none, images: images.slice(1) }
    const order = await settleOrder(workshop, route, wish)
    const [area, picture] = images // of one size, which has to stay
    return picture && area ? { ...order, images: order.images.with(0, picture), mask: area } : order
  }
  const media = await readReferenceMedia(gen ?? attachedMedia(sent, 1), attachments)
  return settleOrder(workshop, route, { prompt, params, edit, ...media })
}

/** The user's mentions of media, such as "@图片1", without the sign that only the composer needs. */
export function dropMediaMentions(text: string): string {
  return text.replace(/@(?=(图片|视频|音频)\d)/g, '')
}

export function tooManyPictures({ model }: Pick<MediaRoute, 'model'>, most: number, count: number): Refusal {
  const card =
    most === 0
      ? translate('「{0}」只能按文字生成，不能用图片。去掉图片再试。', model.id)
      : translate('「{0}」一次最多用 {1} 张图片，这次有 {2} 张。去掉几张再试。', model.id, most, count)
  const takes = most === 0 ? 'takes no pictures' : `takes at most ${most} at once`
  return new Refusal(
    card,
    `${count} pictures would go along, and ${model.id} ${takes}. Nothing was made: name those that matter in pictures or refs, or none with use_image: false.`,
  )
}

/** All of them. Only where the user's marks lie on a copy, the picture beneath may stay out. */
function fittingPictures(
  route: MediaRoute,
  most: number,
  { prompt, images, edit }: Wish,
): Pick<Wish, 'prompt' | 'images'> {
  if (images.length <= most) return { prompt, images }
  const marked = images.filter(({ address }) => address !== edit?.image)
  if (!edit || marked.length === 0 || marked.length > most) throw tooManyPictures(route, most, images.length)
  const words = [
    translate('图上的红色半透明色块只标出需要修改的位置，不是画面的一部分。'),
    translate('请只修改标记的区域，其余部分保持原样，输出修改后的完整图片（成品中不要出现红色标记）。修改要求：'),
    edit.prompt || translate('按标记修改'),
  ]
  return { prompt: words.join(''), images: marked }
}

const noPlaces: Places = { images: 0, videos: 0, audios: 0 }

/** A "/videos" service has to be asked for how many pictures it has room. */
export function placesOf(route: MediaRoute): Places {
  if (route.template) return placesIn(route.template)
  if (route.kind === 'image') return { ...noPlaces, images: mostPicturesOf(route) }
  return { ...roomInLists, images: Number.POSITIVE_INFINITY }
}

function assertTakesClips({ template, model }: MediaRoute, places: Places, { videos, audios }: ReferenceMedia): void {
  const surplus = clipsLabel(videos.length > places.videos, audios.length > places.audios)
  if (!surplus) return
  const isPlaceless = (videos.length > places.videos ? places.videos : places.audios) === 0
  const message = !isPlaceless
    ? translate('「{0}」一次用不了这么多{1}，去掉几段再试。', model.id, surplus)
    : template?.referring
      ? translate(
          '「{0}」不支持这台电脑上的{1}，只收公开网址上的。Tavrin 不会把你的文件传到网上：去掉再试。',
          model.id,
          surplus,
        )
      : translate('「{0}」的接口不支持{1}（它的请求里没有放这些的位置），去掉再试。', model.id, surplus)
  throw new Refusal(message, message)
}

/** With those that follow from the picture or from the model. */
function videoSettings({ spec = unknownLimits }: MediaRoute, { params, images, asks }: Wish, usual: MediaDefaults) {
  const settings = { ...params, ...spec.fixed }
  if (images.length > 0 && spec.adaptive) settings.ratio ??= 'adaptive'
  for (const param of asks ? [] : spec.params) settings[param.key] ??= usualValue(spec, param, usual[param.key])
  return settings
}

const largestSide = 4096
const heaviest = 8 * 1024 ** 2

/**
 * A photo from a folder is as the camera has stored it: often lying on its side, with a note that services don't read,
 * and heavier than they take.
 */
async function readyToSend(file: MediaFile, { pictures }: Workshop['platform']): Promise<MediaFile> {
  const light = await pictures.lighten(file.bytes, largestSide, heaviest).catch(() => null)
  return light ? { ...light, ext: extensionOfType(light.mime) ?? file.ext, address: file.address } : file
}
