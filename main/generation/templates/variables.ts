import { originOf } from '../../../shared/basics/addresses'
import { lookUp } from '../../../shared/basics/look-up'
import type { GenParamKey } from '../../../shared/chat/generation'
import type { MediaRoute } from '../../../shared/media/media-route'
import type { MediaFile } from '../../chat'
import { addressOfFile } from '../references'
import type { GenInput } from '../services'
import type { Variables } from './render'

/** All that the placeholders of a template can name. */
export function genTemplateVars({ provider, model, api, spec }: MediaRoute, input: GenInput): Variables {
  const chosen = (key: GenParamKey, usual: string) =>
    spec?.fixed[key] || input.params[key] || spec?.params.find(param => param.key === key)?.default || usual
  const media = {
    ...mediaVars('image', input.images),
    ...mediaVars('video', input.videos),
    ...mediaVars('audio', input.audios),
  }
  const hasPicture = input.images.length > 0
  const resolution = chosen('resolution', '720p')
  const asked = chosen('ratio', '16:9')
  const ratio = asked === 'adaptive' && !hasPicture ? '16:9' : asked
  const { width, height } = pixelSize(resolution, ratio)
  const sizes: Variables = {
    // DashScope takes a size for words alone, and a resolution for a picture.
    dashscope: hasPicture ? '' : dashScopeSize(resolution, ratio),
    openai: soraSize(resolution, ratio),
  }
  const base = provider.baseURL.replace(/\/+$/, '')
  return {
    ...media,
    model: model.id,
    prompt: input.prompt,
    image: media.image1 ?? '',
    ...(input.images.length < 2 && { images: '' }),
    resolution,
    RESOLUTION: api === 'dashscope' && !hasPicture ? '' : resolution.toUpperCase(),
    ratio,
    duration: chosen('duration', '5'),
    size: sizes[api] ?? `${width}x${height}`,
    width: String(width),
    height: String(height),
    apiKey: provider.apiKey,
    base,
    origin: originOf(base),
  }
}

export function soraSize(resolution: string | undefined, ratio: string | undefined): string {
  const [long, short] = resolution === '1080p' ? [1792, 1024] : [1280, 720]
  return ratio === '9:16' ? `${short}x${long}` : `${long}x${short}`
}

/** "video1", "video2" and "videos", the list of them. */
function mediaVars(name: string, files: MediaFile[]): Variables {
  const urls = files.map(addressOfFile)
  const single = Object.fromEntries(urls.map((url, i) => [`${name}${i + 1}`, url]))
  return { ...single, [`${name}s`]: urls.length > 0 ? JSON.stringify(urls) : '' }
}

function pixelSize(resolution: string, ratio: string): { width: number; height: number } {
  const short = Number(/\d+/.exec(resolution)?.[0]) || 720
  const [w = 0, h = 0] = ratio.split(':').map(Number)
  const wideness = w > 0 && h > 0 ? w / h : 16 / 9
  const long = Math.round((short * Math.max(wideness, 1 / wideness)) / 16) * 16
  return wideness >= 1 ? { width: long, height: short } : { width: short, height: long }
}

const dashScope720 = { '16:9': '1280*720', '9:16': '720*1280', '1:1': '960*960', '4:3': '1088*832', '3:4': '832*1088' }

const dashScopeSizes: Record<string, Variables & { '16:9': string }> = {
  '480p': { '16:9': '832*480', '9:16': '480*832', '1:1': '624*624' },
  '720p': dashScope720,
  '1080p': { '16:9': '1920*1080', '9:16': '1080*1920', '1:1': '1440*1440', '4:3': '1632*1248', '3:4': '1248*1632' },
}

function dashScopeSize(resolution: string, ratio: string): string {
  const sizes = lookUp(dashScopeSizes, resolution) ?? dashScope720
  return lookUp(sizes, ratio) ?? sizes['16:9']
}
