/*
 * Judges orders for pictures, videos and recordings by host, and gives back a status with a
 * message, or null where it has no objection. `refusalOf` takes the first service whose pattern
 * fits the host, compares the path with `takes`, and only then hands the body to that service's
 * `fault`. `hearingFault` stands apart, with host checks of its own. Nothing is remembered between
 * calls, so they may come in any order.
 */
import { valueAt } from '../../shared/basics/values'

type Body = Record<string, unknown>

/** What the services of our presets have for pictures and videos, and what they refuse there. */
interface RealService {
  /**
   * Not anchored, so "api.openai.com" fits as well. Keep the `g` flag off: `test` would then start
   * from where the last match ended.
   */
  host: RegExp
  /** The addresses below "/v1", or whole ones, at which they take orders. */
  takes: string[]
  /** Why it refuses an order. */
  fault(body: Body): string | false
}

const wanVideos = '/api/v1/services/aigc/video-generation/video-synthesis'
export const qwenPictures = '/api/v1/services/aigc/multimodal-generation/generation'

const services: RealService[] = [
  {
    host: /openai\.com/,
    takes: ['/images/generations', '/images/edits'],
    fault({ size }) {
      const [width = 0, height = 0] = String(size ?? '1024x1024')
        .split('x')
        .map(Number)
      // 640x1024 is exactly 655,360 and passes; 512x512 is too small, and 1000 leaves 8 when
      // divided by 16. A word such as "auto" becomes NaN and fails too.
      const isFine = [width, height].every(side => side % 16 === 0) && width * height >= 655_360
      return !isFine && 'Invalid size'
    },
  },
  {
    host: /aliyuncs\.com/,
    takes: [wanVideos, qwenPictures],
    fault(body) {
      const { model } = body
      // Returns in either case, so the rules for videos below never see a picture model.
      if (/image/.test(String(model))) return !valueAt(body, 'input.messages') && 'Field required: input.messages'
      const [media, ratio, size] = ['input.media', 'parameters.ratio', 'parameters.size'].map(at => valueAt(body, at))
      // "720P" gives 720. A missing resolution gives NaN, which counts as none in the checks
      // below.
      const lines = parseInt(String(valueAt(body, 'parameters.resolution')), 10)
      if (/wan2\.[1-6]/.test(String(model))) return !size && !lines && 'Field required: parameters.size'
      // The types in their order, joined by commas. A first and a last frame give
      // "first_frame,last_frame", which the i2v rule refuses; the r2v rule looks only at how the
      // row begins.
      const types = Array.isArray(media) ? media.map(({ type }) => type).join() : ''
      if (/i2v/.test(String(model)) && types !== 'first_frame') return 'Field required: input.media'
      if (/r2v/.test(String(model)) && !/^reference/.test(types)) return 'Field required: input.media'
      if (/t2v/.test(String(model)) && (media || !ratio)) return 'Unknown field: input.media'
      return (!lines || valueAt(body, 'parameters.watermark') !== false) && 'Field required: parameters.resolution'
    },
  },
  {
    host: /volces\.com/,
    takes: ['/contents/generations/tasks', '/images/generations'],
    fault(body) {
      const { model, content, resolution, ratio, duration, watermark, size } = body
      if (watermark !== false) return 'The picture would say "AI generated"'
      // An order without a list of content is one for a picture. "2K" and "2048x2048" pass; a
      // missing size is read as "undefined" and fails.
      if (!Array.isArray(content)) return !/^\dK$|^\d+x\d+$/.test(String(size)) && 'The picture would be square'
      // The first digit-dash-digit in the model's name picks the range of seconds: 14 is fine for
      // "2-0", too long for "1-5". Other names get 2 to 12.
      const [shortest = 0, longest = 0] = { '2-5': [4, 30], '2-0': [4, 15], '1-5': [4, 12] }[
        /\d-\d/.exec(String(model))?.[0] ?? ''
      ] ?? [2, 12]
      // Asked this way round so that a missing duration, which becomes NaN, is refused.
      if (!(Number(duration) >= shortest && Number(duration) <= longest)) return 'duration is not supported'
      if (/fast|mini/.test(String(model)) && resolution === '1080p') return 'resolution is not supported'
      if (content.some(({ video_url }) => video_url?.url.startsWith('data:'))) {
        return 'reference_video must be provided as a web url'
      }
      const isFramed = content.some(({ role }) => role === 'first_frame')
      return /2-5/.test(String(model)) && isFramed && ratio !== 'adaptive' && 'ratio must be adaptive'
    },
  },
  {
    host: /openrouter\.ai/,
    takes: ['/images', '/videos'],
    // An omitted duration passes by its default, while "5" as a string doesn't.
    fault: ({ duration = 5, input_reference }) =>
      (typeof duration !== 'number' || input_reference !== undefined) &&
      'Invalid input: expected number, received string',
  },
  {
    host: /siliconflow\.cn/,
    takes: ['/images/generations', '/video/submit'],
    fault: ({ image_size, image2, model }) =>
      (!image_size && 'image_size is required') || (!!image2 && !/2509/.test(String(model)) && 'Unknown field: image2'),
  },
  {
    host: /bigmodel\.cn/,
    takes: ['/images/generations', '/videos/generations'],
    fault: ({ aspect_ratio, image }) => (aspect_ratio ?? image) !== undefined && 'Unknown field',
  },
]

/** The same for recordings. */
export function hearingFault(host: string, { model, language }: Body): [status: number, message: string] | null {
  if (/aliyuncs\.com/.test(host)) return [404, 'Not found']
  if (!/openai\.com/.test(host)) return null
  if (model !== 'gpt-transcribe') return [404, `The model \`${model}\` does not exist.`]
  return language ? [400, 'Unknown parameter: language'] : null
}

/** Null: it takes the order, or is no such service. */
export function refusalOf(host: string, path: string, body: Body): [status: number, message: string] | null {
  const service = services.find(one => one.host.test(host))
  if (!service) return null
  // Whole paths only: "/images/edits" and "/v1/images/edits" fit, a longer one doesn't. This comes
  // before `fault`, so a wrong path gives 404 whatever the body holds.
  if (!service.takes.some(known => path === known || path === `/v1${known}`)) return [404, `Invalid URL (POST ${path})`]
  const fault = service.fault(body)
  return fault ? [400, fault] : null
}
