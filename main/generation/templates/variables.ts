/*
 * Turns a media route and the input of a generation into the flat set of strings that placeholders
 * are filled from. Resolution and ratio are settled first, because the pixel size is worked out
 * from them. Numbers and lists travel as text, and an empty string stands for no value.
 */
import { originOf } from '../../../shared/basics/addresses'
import { lookUp } from '../../../shared/basics/look-up'
import type { GenParamKey } from '../../../shared/chat/generation'
import type { MediaRoute } from '../../../shared/media/media-route'
import { linesIn } from '../../../shared/media/video-spec'
import type { MediaFile } from '../../chat'
import { addressOfFile } from '../references'
import type { GenInput } from '../services'
import type { Variables } from './render'

/** All that the placeholders of a template can name. */
export function genTemplateVars({ provider, model, spec }: MediaRoute, input: GenInput): Variables {
  /** Empty for what the model decides itself. */
  const chosen = (key: GenParamKey, usual: string) =>
    spec?.fixed[key] ||
    input.params[key] ||
    (spec ? (spec.params.find(param => param.key === key)?.default ?? '') : usual)
  const media = {
    ...mediaVars('image', input.images),
    ...mediaVars('video', input.videos),
    ...mediaVars('audio', input.audios),
  }
  const resolution = chosen('resolution', '720p')
  const asked = chosen('ratio', '16:9')
  // Adaptive takes its shape from a picture, so without one it becomes 16:9.
  const ratio = asked === 'adaptive' && input.images.length === 0 ? '16:9' : asked
  const { width, height } = pixelSize(resolution, ratio)
  // A resolution missing from the table uses the 720p row. Without a table the size is written
  // from the computed pixels.
  const sizes = spec?.sizes && (lookUp(spec.sizes, resolution) ?? spec.sizes['720p'])
  // Templates write {{base}}/path, so a slash left at the end would be doubled.
  const base = provider.baseURL.replace(/\/+$/, '')
  return {
    ...media,
    model: model.id,
    prompt: input.prompt,
    image: media.image1 ?? '',
    ...(input.images.length < 2 && { images: '' }),
    resolution,
    RESOLUTION: resolution.toUpperCase(),
    ratio,
    duration: chosen('duration', '5'),
    size: (sizes && (lookUp(sizes, ratio) ?? sizes['16:9'])) || `${width}x${height}`,
    width: String(width),
    height: String(height),
    apiKey: provider.apiKey,
    base,
    origin: originOf(base),
  }
}

/** "video1", "video2" and "videos", the list of them. */
function mediaVars(name: string, files: MediaFile[]): Variables {
  const urls = files.map(addressOfFile)
  const single = Object.fromEntries(urls.map((url, i) => [`${name}${i + 1}`, url]))
  // No files give an empty string, not "[]", which would count as a value.
  return { ...single, [`${name}s`]: urls.length > 0 ? JSON.stringify(urls) : '' }
}

function pixelSize(resolution: string, ratio: string): { width: number; height: number } {
  const short = linesIn(resolution) || 720
  // A ratio that is no pair of numbers, such as "adaptive", fails the test below and is taken as
  // 16:9.
  const [w = 0, h = 0] = ratio.split(':').map(Number)
  const wideness = w > 0 && h > 0 ? w / h : 16 / 9
  // Only the long side is rounded, to a multiple of 16: 720p at 9:16 gives 720x1280.
  const long = Math.round((short * Math.max(wideness, 1 / wideness)) / 16) * 16
  return wideness >= 1 ? { width: long, height: short } : { width: short, height: long }
}
