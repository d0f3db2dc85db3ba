import { anyOf } from '../basics/any-of'
import { fileFacts } from '../formats/file-kinds'
import type { ModelEntry, ProviderEntry } from './providers'

/**
 * Which models make pictures, videos or sound instead of chatting, and what kind of medium a file is. Services rarely
 * say it, so names decide wherever a service reported nothing.
 */

export type MediaKind = 'image' | 'video' | 'audio'

const reported = new Map<string, 'image' | 'video'>()

/** Takes over what services reported about their models. To be called with every new list of services. */
export function registerModelCaps(providers: ProviderEntry[]): void {
  reported.clear()
  for (const { id, caps } of providers.flatMap(provider => provider.models)) {
    if (caps?.video) reported.set(id, 'video')
    else if (caps?.image) reported.set(id, 'image')
  }
}

export function isPictureModel(id: string): boolean {
  const kind = reported.get(id)
  if (kind) return kind === 'image'
  return pictureNames.test(id) || (imageWord.test(id) && !readsPictures.test(id))
}

export function isVideoModel(id: string): boolean {
  const kind = reported.get(id)
  if (kind) return kind === 'video'
  if (!videoNames.test(id) || readsVideos.test(id)) return false
  return !pictureNames.test(id) || surelyVideo.test(id)
}

/** Makes pictures, videos or sound: no partner for a chat. */
export function isMediaModel(id: string): boolean {
  return isPictureModel(id) || isVideoModel(id) || audioNames.test(id)
}

const otherJobs = /embed|rerank|tts|whisper|transcri|moderation|speech|audio|dall-e|image|sora|veo|realtime/i

/** By its name a model to talk with: it neither makes media nor embeds, ranks, listens or speaks. */
export function soundsLikeChat(id: string): boolean {
  return !isMediaModel(id) && !otherJobs.test(id)
}

/** Answers in words: neither its name nor what the user set says that it makes media. */
export function isChatModel(model: ModelEntry): boolean {
  return !isMediaModel(model.id) && !isVideoModelEntry(model)
}

/** Like `isVideoModel`, with what the user set: a generation interface makes a model of any name a video model. */
export function isVideoModelEntry({ id, caps, api = 'auto' }: ModelEntry): boolean {
  if (caps?.image && !caps.video) return false
  if (caps?.video || isVideoModel(id)) return true
  return api !== 'auto' && api !== 'chat' && !isPictureModel(id)
}

/** No service takes more in one request: in base64 these are 100 MB. */
export const largestWholeVideo = 75 * 1024 * 1024

/** Models that take pictures, as far as their names tell. */
export function seesByName(id: string): boolean {
  return picturesInNames.test(id) || watchesByName(id)
}

/** The same for whole videos. */
export function watchesByName(id: string): boolean {
  return videosInNames.test(id)
}

const videosInNames = anyOf(
  /gemini|omni|qwen[\w.-]*vl|qvq|qwen(3\.8|[4-9])(?!.*coder)|kimi-k[3-9]|minicpm-[vo]/,
  /glm-[\d.]*\dv|glm-(5\.[3-9]|[6-9]).*flash|doubao-seed(?!.*code)|seed-1[-.][6-9]/,
)
const picturesInNames = anyOf(
  /vl|vision|4o|gpt-(4\.1|4-turbo|[5-9]|\d\d)|claude|fable|mythos|llava|pixtral|internvl|moondream|\bo[34]\b|o[34]-/,
  /gemma-[3-9]|llama-4|kimi-(latest|k2\.[5-9])|step-1v|qwen3\.[5-7](?!.*coder)|deepseek-flash|glm-5\.[4-9]|grok-[4-9]/,
)

export function isImageModelEntry(model: ModelEntry): boolean {
  return !isVideoModelEntry(model) && (model.caps?.image === true || isPictureModel(model.id))
}

/** The medium behind an address, a data URL or a file name. A MIME type, when known, goes first. */
export function mediaKindOf(source: string, mime = ''): MediaKind | null {
  const type = mime.match(/^(image|video|audio)\//i) ?? source.match(/^data:(image|video|audio)\//i)
  if (type) return type[1]?.toLowerCase() as MediaKind
  const extension = source.match(/^[^?#]*\.([^./?#]+)(?:[?#]|$)/)?.[1]?.toLowerCase()
  const holds = fileFacts(extension ?? '')?.holds
  return holds === 'image' || holds === 'video' || holds === 'audio' ? holds : null
}

const pictureNames = anyOf(
  /gpt-image|dall-?e|imagen|flux|stable-diffusion|\bsdxl\b|\bsd3|seedream|seededit|cogview|wanx|kolors|midjourney/,
  /\bmj[-_]|recraft|ideogram|hunyuan-?image|qwen-image|jimeng|nano-?banana|flash-image|image-preview|image-gen/,
)
const imageWord = /(^|[-_/.])image([-_/.]|$)/i
const readsPictures = /vision|\bvl\b|understand|embed|ocr/i

const videoNames = anyOf(
  /sora|\bveo|kling|hailuo|seedance|dreamina|runway|\bpika|luma|vidu|cogvideo|hunyuan-?video|video/,
  /[a-z]2v(?![a-z])|happyhorse|^sd[-_.]?2(\.\d)?[-_]|[-_](480|540|720|1080)p?$/,
)
const readsVideos = /understand|\bvl\b|vision/i
/** Settles it for names that speak of pictures too. */
const surelyVideo = /video|seedance|sora|\bveo|kling|hailuo|[a-z]2v(?![a-z])/i

const audioNames = /\btts\b|tts-|-tts|speech|suno|music|cosyvoice|audio-gen/i
