import { asText } from '../../../shared/basics/values'
import type { RequestUsage } from '../../../shared/chat/usage'
import type { MediaRoute } from '../../../shared/media/media-route'
import { translate } from '../../../shared/texts/translate'
import type { MediaFile } from '../../chat'
import { HttpError, type MultipartFile, normalizeUsage, refusalKind } from '../../models'
import { dataUrlOf, log } from '../../shell'
import { pickPath, reasonIn } from '../service/answers'
import { callService, postForm, postJson } from '../service/call-service'
import { failureIn } from '../service/errors'
import { fetchResult, makerOf } from '../service/fetch-result'
import type { GenInput, MediaTask } from '../services'

/** What one request for a picture has brought. */
export interface PictureAttempt {
  srcs: string[]
  /** Null: the service counted nothing. */
  usage: RequestUsage | null
  /** What a model that was asked by chat wrote besides. */
  said?: string
}

/** Asks in the shape that the model knows, or else in words. */
export async function callImagesApi(
  making: MediaTask,
  route: MediaRoute,
  { prompt, params, images }: GenInput,
): Promise<PictureAttempt> {
  const files = pictureFiles(images)
  const shape = pictureSizeForRatio(route, params.ratio)
  try {
    if (shape) return await requestPictures(making, route, { prompt, ...shape }, files)
  } catch (error) {
    if (!isShapeRefused(error)) throw error
    log('images API refused the shape', shape, '— asking in words instead')
  }
  return requestPictures(making, route, { prompt: promptWithRatio(prompt, params.ratio) }, files)
}

/** With files it is an edit of them. */
export async function requestPictures(
  making: MediaTask,
  { provider, model }: MediaRoute,
  fields: Record<string, string>,
  files: MultipartFile[],
): Promise<PictureAttempt> {
  const isForm = files.length > 0 && !takesPicturesInJson.test(`${model.id} ${provider.baseURL}`)
  const answer = isForm
    ? await callService(making, provider, '/images/edits', postForm({ model: model.id, ...fields, n: '1' }, files))
    : await callService(
        making,
        provider,
        '/images/generations',
        postJson({ model: model.id, ...fields, ...pictureField(files), n: 1 }),
      )
  const srcs: string[] = []
  for (const item of [pickPath(answer, 'data|images')].flat()) {
    const data = asText(pickPath(item, 'b64_json'))
    const own = data.startsWith('data:') ? data : data && `data:application/octet-stream;base64,${data}`
    const address = own || asText(pickPath(item, 'url'))
    if (address) srcs.push(await fetchResult(making, makerOf(provider), 'image', address))
  }
  const reason = srcs.length === 0 && reasonIn(answer)
  if (reason) throw failureIn(answer, translate('图片模型没有画出图片，它说：{0}', reason), 0)
  return { srcs, usage: normalizeUsage(pickPath(answer, 'usage')) }
}

/** Seedream has no address for edits. At its maker's service a model may bear any name. */
const takesPicturesInJson = /seedream|seededit|volces\.com|bytepluses\.com/i

/** One picture, or a list of them; a mask has no place there. */
function pictureField(files: MultipartFile[]): { image?: string | string[] } {
  const pictures = files.filter(({ name }) => name !== 'mask').map(({ mime, bytes }) => dataUrlOf(mime, bytes))
  return pictures[0] ? { image: pictures.length > 1 ? pictures : pictures[0] } : {}
}

export function pictureFiles(pictures: MediaFile[]): MultipartFile[] {
  const name = pictures.length > 1 ? 'image[]' : 'image'
  return pictures
    .slice(0, 16)
    .map(({ bytes, mime, ext }, i) => ({ name, filename: `image-${i + 1}.${ext}`, mime, bytes }))
}

export function promptWithRatio(prompt: string, ratio: string | undefined): string {
  return ratio ? `${prompt}\n\n（画面比例 ${ratio}）` : prompt
}

/** Models that know three sizes only, by their long side. */
const longSides: [model: RegExp, pixels: number][] = [
  [/dall-?e-?3/i, 1792],
  [/^gpt-image-1/i, 1536],
]

function pictureSizeForRatio({ model }: MediaRoute, ratio: string | undefined): Record<string, string> | null {
  if (!ratio) return null
  const long = longSides.find(([name]) => name.test(model.id))?.[1]
  if (!long) return model.caps?.ratios?.length ? { aspect_ratio: ratio } : null
  const [w = 1, h = 1] = ratio.split(':').map(Number)
  return { size: `${w > h ? long : 1024}x${w < h ? long : 1024}` }
}

function isShapeRefused(error: unknown): boolean {
  const words = /size|aspect|ratio|unknown|unrecogni[sz]ed|not allowed|not support|invalid/i
  return error instanceof HttpError && refusalKind(error) === 'value' && words.test(error.body)
}
