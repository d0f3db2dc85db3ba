import { isRecord, listOf } from '../../../shared/basics/values'

type Fields = Record<string, unknown>

/**
 * The pictures, videos and sounds in an answer's JSON, as web addresses and data URLs. Every service has its own place
 * for them.
 */
export function collectMediaFromAnswer(answer: unknown): string[] {
  if (!isRecord(answer)) return []
  const lists = ['images', 'videos', 'audios', 'media'].flatMap(name => listOf(answer[name]))
  const single = ['image', 'video', 'image_url', 'video_url'].map(name => answer[name])
  const parts = listOf(answer.content).filter(isMediaPart)
  return [...lists, ...single, ...parts].map(value => addressOf(value)).filter(address => address !== '')
}

/** Records that hold the medium one level deeper, before those that hold it themselves. */
const inner = ['image_url', 'video_url', 'audio_url', 'inlineData', 'inline_data', 'source', 'audio', 'input_audio']
const direct = ['b64_json', 'url', 'data', 'image', 'video', 'base64']

function isMediaPart(part: unknown): boolean {
  if (!isRecord(part)) return false
  const type = String(part.type ?? '')
  if (/image|video|audio|file|media/.test(type)) return true
  return !type.includes('text') && [...inner.slice(0, 5), 'b64_json'].some(name => part[name])
}

function addressOf(value: unknown, mime = ''): string {
  if (typeof value === 'string') return textAddress(value.trim(), mime)
  if (!isRecord(value)) return ''
  const holder = inner.find(name => value[name])
  if (holder) return addressOf(value[holder])
  const found = direct.map(name => value[name]).find(text => typeof text === 'string' && text)
  return addressOf(found, mimeOf(value))
}

function textAddress(text: string, mime: string): string {
  if (/^(data:(image|video|audio)\/|https?:\/\/)/i.test(text)) return text
  return looksLikeMedia(text) ? `data:${mime || 'application/octet-stream'};base64,${text.replace(/\s/g, '')}` : ''
}

function mimeOf({ mime_type, mimeType, media_type, format }: Fields): string {
  const type = mime_type ?? mimeType ?? media_type
  if (typeof type === 'string') return type
  return typeof format === 'string' ? `audio/${format === 'mp3' ? 'mpeg' : format.toLowerCase()}` : ''
}

/** How the usual picture, video and sound files begin in base64. */
const mediaStarts = /^(iVBORw0KGg|\/9j\/|R0lGOD|Qk[0-3]|UklGR|AAAA.GZ0eXB|GkXfo|SUQz|\/\/|T2dnUw|ZkxhQw)/

function looksLikeMedia(text: string): boolean {
  return text.length >= 200 && mediaStarts.test(text) && /^[\w+/=\s-]*$/.test(text.slice(0, 400))
}
