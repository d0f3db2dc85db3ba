import { clamp } from '../basics/values'
import type { ToolDeclaration } from '../tools/tool'
import { claudeVersionOf } from './claude-version'
import type { ContentPart, ProviderMessage } from './provider-messages'
import { textPart } from './provider-messages'

/**
 * What a text or a whole request costs in tokens, before the service has counted. Text is estimated alike for all
 * models; pictures and sound by the rules that families of models publish.
 */

/** Chinese, Japanese and Korean take about one token a character, everything else one for nearly four. */
export function estimateTokens(text: string): number {
  let wide = 0
  let other = 0
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    if (code < 0x2e80) other++
    else if (isWide(code)) wide++
    else if (code >= 0xd800 && code <= 0xdbff && i + 1 < text.length) {
      const point = text.codePointAt(i) ?? code
      if (point > 0xffff) i++
      if (point >= 0x20000) wide++
      else other++
    } else other++
  }
  return Math.ceil(wide * 1.05 + other / 3.6)
}

function isWide(code: number): boolean {
  return (
    code <= 0x9fff ||
    (code >= 0xac00 && code <= 0xd7af) ||
    (code >= 0xf900 && code <= 0xfaff) ||
    (code >= 0xff00 && code <= 0xffef)
  )
}

type Family = 'gemini' | 'claude' | 'patch28' | 'openai'

const familyNames: [Family, RegExp][] = [
  ['gemini', /gemini|gemma|nano-?banana|imagen|veo|learnlm/i],
  ['claude', /claude/i],
  [
    'patch28',
    /qwen|qvq|wanx|wan2|glm|cogview|cogvideo|doubao|seed|kimi|moonshot|hunyuan|minimax|abab|step-|internvl|deepseek|yi-|baichuan|ernie|spark|kolors|jimeng/i,
  ],
]

function familyOf(model: string): Family {
  return familyNames.find(([, names]) => names.test(model))?.[0] ?? 'openai'
}

/** One picture that the model is shown. */
export function estimatePictureTokens(model: string, width?: number, height?: number): number {
  if (!width || !height) return 765
  const patches = (size: number, scale = 1) => Math.ceil((width * scale) / size) * Math.ceil((height * scale) / size)
  switch (familyOf(model)) {
    case 'gemini':
      return width <= 384 && height <= 384 ? 258 : patches(768) * 258
    case 'claude': {
      if ((claudeVersionOf(model) ?? 99) >= 4.7) {
        return Math.min(4784, patches(28, Math.min(1, 2576 / Math.max(width, height))))
      }
      const scale = Math.min(1, 1568 / Math.max(width, height), Math.sqrt(1_150_000 / (width * height)))
      return Math.max(1, Math.ceil((width * scale * height * scale) / 750))
    }
    case 'patch28':
      return clamp(patches(28), 4, 1280) + 2
    case 'openai':
      return Math.min(1536, patches(32))
  }
}

/** Clips of unknown length count as ten seconds. */
function estimateVideoTokens(seconds = 10): number {
  return Math.round(seconds * 263)
}

const audioTokensPerSecond: Record<Family, number> = { gemini: 32, openai: 10, claude: 25, patch28: 25 }

export function estimateAudioTokens(model: string, seconds = 10): number {
  return Math.round(seconds * audioTokensPerSecond[familyOf(model)])
}

/** Output tokens of a picture that the model makes. */
export function estimateGeneratedPictureTokens(model: string, width?: number, height?: number): number {
  if (familyOf(model) === 'gemini') return 1290
  return width && height ? Math.round((1056 * width * height) / 1024 ** 2) : 1056
}

/** Size in pixels, or length in seconds, of a medium given as a data URL or in base64. */
export type MediaMeasure = (data: string) => { w?: number; h?: number; seconds?: number } | null

export interface TokenParts {
  system: number
  tools: number
  messages: number
  /** Pictures, videos, sounds and files, whoever sent them. */
  media: number
}

/** What a request costs, by where it comes from. Without a way to measure media they count as of unknown size. */
export function estimateTokenParts(
  messages: readonly ProviderMessage[],
  tools: readonly ToolDeclaration[],
  model = '',
  measure: MediaMeasure = () => null,
): TokenParts {
  const parts: TokenParts = { system: 0, tools: 0, messages: 3, media: 0 }
  if (tools.length > 0) parts.tools = estimateTokens(JSON.stringify(tools))
  for (const message of messages) {
    const place = message.role === 'system' ? 'system' : 'messages'
    parts[place] += 4
    const content = typeof message.content === 'string' ? [textPart(message.content)] : (message.content ?? [])
    for (const part of content) {
      if (part.type === 'text') parts[place] += estimateTokens(part.text)
      else parts.media += estimateMediaPart(part, model, measure)
    }
    if (message.role !== 'assistant') continue
    for (const { function: called } of message.tool_calls ?? []) {
      parts[place] += estimateTokens(`${called.name} ${called.arguments}`) + 3
    }
  }
  return parts
}

/** Input tokens of a whole request. */
export function estimateMessageTokens(...request: Parameters<typeof estimateTokenParts>): number {
  const { system, tools, messages, media } = estimateTokenParts(...request)
  return system + tools + messages + media
}

function estimateMediaPart(part: ContentPart, model: string, measure: MediaMeasure): number {
  if (part.type === 'image_url') {
    const size = measure(part.image_url.url)
    return estimatePictureTokens(model, size?.w, size?.h)
  }
  if (part.type === 'video_url') return estimateVideoTokens(measure(part.video_url.url)?.seconds)
  if (part.type === 'input_audio') return estimateAudioTokens(model, measure(part.input_audio.data)?.seconds)
  return 1000
}
