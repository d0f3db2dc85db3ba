import { lookUp } from '../basics/look-up'
import type { GenerationApi, ModelChoice } from '../models/providers'
import { type MediaService, mediaServiceAt } from './media-services'

/** What services want in another way than OpenAI's interface for pictures, which nearly all of them have taken over. */
export interface PictureService {
  /** Absent: any. With `models`, both have to fit. */
  at?: MediaService
  /** In the names of its models. */
  models?: RegExp
  /** By ratio, where it knows certain ones only. */
  sizes?: Record<string, string>
  /** It is told the ratio itself. Others are, too, when they list ratios; failing all that, it is told in words. */
  takesRatios?: true
  /** Most pictures that it takes to change or to start from. Absent: as many as OpenAI's. */
  pictures?(model: string): number
  /** The requests that it takes. One whose address doesn't exist there makes room for the next. Absent: as OpenAI's. */
  requests?: ((order: PictureOrder) => PictureRequest)[]
}

export interface PictureOrder {
  prompt: string
  aspect_ratio?: string
  size?: string
  /** To change or to start from, as data URLs. Absent: none, as many refuse an empty list. */
  pictures?: string[]
  /** Of the service's address, without a path. */
  origin: string
}

export interface PictureRequest {
  /** Below the service's address, or a whole one. */
  url: string
  body: object
}

const openAiSizes = {
  '1:1': '1024x1024',
  '16:9': '1536x864',
  '9:16': '864x1536',
  '4:3': '1344x1008',
  '3:4': '1008x1344',
  '3:2': '1536x1024',
  '2:3': '1024x1536',
  '21:9': '1680x720',
}

const seedream = ({ prompt, size = '2K', pictures, aspect_ratio }: PictureOrder): PictureRequest => ({
  url: '/images/generations',
  body: { prompt, image: pictures?.length === 1 ? pictures[0] : pictures, size, aspect_ratio, watermark: false, n: 1 },
})

const qwenImage = ({ prompt, size, pictures }: PictureOrder): PictureRequest => ({
  url: '/images/generations',
  body: { prompt, image: pictures, size, n: 1 },
})

const olderQwenImage = ({ prompt, size, pictures = [], origin }: PictureOrder): PictureRequest => ({
  url: `${origin}/api/v1/services/aigc/multimodal-generation/generation`,
  body: {
    input: { messages: [{ role: 'user', content: [...pictures.map(image => ({ image })), { text: prompt }] }] },
    parameters: { size: size?.replace('x', '*') },
  },
})

const openRouter = ({ prompt, aspect_ratio, pictures }: PictureOrder): PictureRequest => ({
  url: '/images',
  body: {
    prompt,
    aspect_ratio,
    input_references: pictures?.map(url => ({ type: 'image_url', image_url: { url } })),
  },
})

const siliconFlow = (usual: string) => (order: PictureOrder) => {
  const [image, image2, image3] = order.pictures ?? []
  return {
    url: '/images/generations',
    body: { prompt: order.prompt, image_size: order.size ?? usual, image, image2, image3 },
  }
}

const seedreams = {
  pictures: (model: string) => (/5[-.](0-pro|5)/.test(model) ? 10 : 14),
  requests: [seedream],
}

/** The first that fits counts. */
const services: PictureService[] = [
  { at: 'openrouter', takesRatios: true, requests: [openRouter] },
  {
    at: 'dashscope',
    sizes: openAiSizes,
    pictures: model => (/-2\.1/.test(model) ? 10 : 3),
    requests: [qwenImage, olderQwenImage],
  },
  {
    at: 'siliconflow',
    models: /kolors/i,
    sizes: { '1:1': '1024x1024', '3:4': '960x1280' },
    pictures: () => 1,
    requests: [siliconFlow('1024x1024')],
  },
  {
    at: 'siliconflow',
    sizes: { '1:1': '1328x1328', '16:9': '1664x928', '9:16': '928x1664' },
    pictures: model => (/edit-2509/i.test(model) ? 3 : 1),
    requests: [siliconFlow('1328x1328')],
  },
  {
    at: 'zhipu',
    sizes: { '1:1': '1280x1280', '16:9': '1728x960', '9:16': '960x1728' },
    pictures: () => 0,
  },
  { at: 'ark', ...seedreams },
  { models: /seedream|seededit/i, ...seedreams },
  { at: 'openai', sizes: openAiSizes },
  { models: /gpt-image/i, sizes: openAiSizes },
]

export function pictureServiceOf({ provider, model }: ModelChoice): PictureService | undefined {
  const service = mediaServiceAt(provider.baseURL)
  return services.find(({ at = service, models }) => at === service && (models?.test(model.id) ?? true))
}

/** A model that its service tells to chat draws in its answers. */
export function pictureApiOf(choice: ModelChoice): GenerationApi {
  const { api = 'auto', caps } = choice.model
  return api === 'auto' && !caps?.chat && pictureServiceOf(choice)?.at ? 'openai' : api
}

export function pictureRatiosOf(choice: ModelChoice): string[] {
  const { ratios = [] } = choice.model.caps ?? {}
  if (ratios.length > 0) return ratios
  const sizes = pictureServiceOf(choice)?.sizes
  return sizes ? Object.keys(sizes) : ['1:1', '3:4', '4:3', '9:16', '16:9', '2:3', '3:2']
}

export function mostPicturesOf(choice: ModelChoice): number {
  return pictureServiceOf(choice)?.pictures?.(choice.model.id) ?? 16
}

/** Others are told in words, and by a picture with the marks on it, what the user has marked. */
export function takesMasks(choice: ModelChoice): boolean {
  return !pictureServiceOf(choice)?.requests && mostPicturesOf(choice) > 0
}

/** The fields that tell a picture's shape. Null: it has to be told in words. */
export function pictureShapeOf(choice: ModelChoice, ratio: string | undefined): Record<string, string> | null {
  const { sizes, takesRatios } = pictureServiceOf(choice) ?? {}
  if (ratio && (takesRatios || choice.model.caps?.ratios?.length)) return { aspect_ratio: ratio }
  const size = sizes && lookUp(sizes, ratio)
  return size ? { size } : null
}
