/*
 * Asks a service for pictures over its Images API and turns the answer into addresses that a
 * conversation can show. A request goes out with the shape as fields first, and with the ratio in
 * the prompt only if there is no such shape or the service refuses it. Services with requests of
 * their own get those, the others the OpenAI form. Both answers are read in one place, where the
 * pictures are fetched one after another.
 */
import { originOf } from '../../../shared/basics/addresses'
import { asText } from '../../../shared/basics/values'
import type { RequestUsage } from '../../../shared/chat/usage'
import type { MediaRoute } from '../../../shared/media/media-route'
import {
  type PictureOrder,
  type PictureRequest,
  pictureServiceOf,
  pictureShapeOf,
} from '../../../shared/media/picture-services'
import { translate } from '../../../shared/texts/translate'
import type { MediaFile } from '../../chat'
import { HttpError, isEndpointMissing, type MultipartFile, normalizeUsage, refusalKind } from '../../models'
import { dataUrlOf, log } from '../../shell'
import { pickPath, reasonIn } from '../service/answers'
import { callService, postForm, postJson, type Service } from '../service/call-service'
import { addressIn, failureIn, realReason } from '../service/errors'
import { fetchResult, makerOf } from '../service/fetch-result'
import type { GenInput, MediaTask } from '../services'

/** What one request for a picture has brought. */
export interface PictureAttempt {
  /**
   * Addresses of stored files as a rule. Where a download fails for now, the service's own address
   * can stand here instead.
   */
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
  { prompt, params, images, mask }: GenInput,
): Promise<PictureAttempt> {
  const files = pictureFiles(images, mask)
  const shape = pictureShapeOf(route, params.ratio)
  try {
    // Without `await` a rejection would pass by the `catch` below, and the words would never be
    // tried.
    if (shape) return await requestPictures(making, route, { prompt, ...shape }, files)
  } catch (error) {
    // Any other failure goes up at once: after a broken connection, say, a second request could be
    // paid for twice.
    if (!isShapeRefused(error)) throw error
    log('images API refused the shape', shape, '— asking in words instead')
  }
  return requestPictures(making, route, { prompt: promptWithRatio(prompt, params.ratio) }, files)
}

type PictureFields = Pick<PictureOrder, 'prompt'> & Record<string, string>

/** With files it is an edit of them. */
async function requestPictures(
  making: MediaTask,
  { provider, model }: MediaRoute,
  fields: PictureFields,
  files: MultipartFile[],
): Promise<PictureAttempt> {
  const { requests } = pictureServiceOf({ provider, model }) ?? {}
  const answer = requests
    ? await askInItsWay(
        making,
        provider,
        model.id,
        requests.map(request => request(orderOf(provider, fields, files))),
      )
    : await askAsOpenAi(making, provider, { model: model.id, ...fields }, files)
  const srcs: string[] = []
  // `flat` makes a list of one out of a single value, such as the content of a chat-like answer,
  // and leaves a real list as it is.
  for (const item of [pickPath(answer, 'data|images|output.choices[0].message.content')].flat()) {
    const data = asText(pickPath(item, 'b64_json'))
    // Data goes before an address in the same item, which saves a download. Bare base64 names no
    // type, so it gets the general one.
    const own = data.startsWith('data:') ? data : data && `data:application/octet-stream;base64,${data}`
    const address = own || asText(pickPath(item, 'url|image'))
    if (address) srcs.push(await fetchResult(making, makerOf(provider), 'image', address).catch(addressIn))
  }
  // A service can report success and still hold only an excuse. Without a reason the empty list is
  // returned, and the caller decides what that means.
  const reason = srcs.length === 0 && reasonIn(answer)
  if (reason) throw failureIn(answer, translate('图片模型没有画出图片，它说：{0}', reason), 0)
  return { srcs, usage: normalizeUsage(pickPath(answer, 'usage')) }
}

function askAsOpenAi(making: MediaTask, service: Service, fields: Record<string, string>, files: MultipartFile[]) {
  // A form carries text, so `n` is a string there and a number in JSON.
  return files.length > 0
    ? callService(making, service, '/images/edits', postForm({ ...fields, n: '1' }, files))
    : callService(making, service, '/images/generations', postJson({ ...fields, n: 1 }))
}

/** At the first of the addresses that exists. */
async function askInItsWay(
  making: MediaTask,
  service: Service,
  model: string,
  [request, ...others]: PictureRequest[],
): Promise<unknown> {
  const { url = '', body } = request ?? {}
  try {
    return await callService(making, service, url, postJson({ model, ...body }))
  } catch (error) {
    // Only a missing endpoint leads to the next address. After any other error the request may
    // have been understood, so it is not repeated.
    if (others.length === 0 || !isEndpointMissing(error)) throw error
    return askInItsWay(making, service, model, others).catch(second => Promise.reject(realReason(error, second)))
  }
}

function orderOf({ baseURL }: Service, fields: PictureFields, files: MultipartFile[]): PictureOrder {
  const pictures = files.map(({ mime, bytes }) => dataUrlOf(mime, bytes))
  return { ...fields, ...(pictures.length > 0 && { pictures }), origin: originOf(baseURL) }
}

function pictureFiles(pictures: MediaFile[], mask: MediaFile | undefined): MultipartFile[] {
  // One picture goes as `image`, several as `image[]`. The mask is not counted, as it has a field
  // of its own.
  const name = pictures.length > 1 ? 'image[]' : 'image'
  const files = pictures.map(({ bytes, mime, ext }, i) => ({ name, filename: `image-${i + 1}.${ext}`, mime, bytes }))
  return mask ? [...files, { name: 'mask', filename: 'mask.png', mime: 'image/png', bytes: mask.bytes }] : files
}

export function promptWithRatio(prompt: string, ratio: string | undefined): string {
  return ratio ? `${prompt}\n\n（画面比例 ${ratio}）` : prompt
}

function isShapeRefused(error: unknown): boolean {
  // The words are broad, so they count only together with a refusal of kind `value`. Otherwise a
  // refusal for another reason would be asked again in words.
  const words = /size|aspect|ratio|unknown|unrecogni[sz]ed|not allowed|not support|invalid/i
  return error instanceof HttpError && refusalKind(error) === 'value' && words.test(error.body)
}
