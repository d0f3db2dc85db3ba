import { lookUp } from '../../../shared/basics/look-up'

/** Extensions by content type. Of each, the first one is the usual one. */
const types: Record<string, string> = {
  'text/html; charset=utf-8': 'html',
  'text/javascript; charset=utf-8': 'js mjs',
  'text/css; charset=utf-8': 'css',
  'application/json': 'json',
  'application/wasm': 'wasm',
  'application/pdf': 'pdf',
  'image/svg+xml': 'svg',
  'image/png': 'png',
  'image/jpeg': 'jpg jpeg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/avif': 'avif',
  'image/bmp': 'bmp',
  'font/woff': 'woff',
  'font/woff2': 'woff2',
  'font/ttf': 'ttf',
  'font/otf': 'otf',
  'video/mp4': 'mp4 m4v',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
  'video/x-matroska': 'mkv',
  'video/ogg': 'ogv',
  'audio/mpeg': 'mp3',
  'audio/mp4': 'm4a',
  'audio/aac': 'aac',
  'audio/wav': 'wav',
  'audio/ogg': 'ogg oga',
  'audio/opus': 'opus',
  'audio/flac': 'flac',
  'audio/webm': 'weba',
}

/** Other names that services use. */
const aliases: Record<string, string> = {
  'image/jpg': 'jpg',
  'audio/mp3': 'mp3',
  'audio/x-wav': 'wav',
  'audio/wave': 'wav',
}

const typeByExtension = new Map(
  Object.entries(types).flatMap(([type, extensions]) => extensions.split(' ').map(extension => [extension, type])),
)

export function contentTypeOf(extension: string): string {
  return typeByExtension.get(extension.toLowerCase()) ?? 'application/octet-stream'
}

/** Without a dot. Null for types that have none here. */
export function extensionOfType(type: string): string | null {
  const name = type.replace(/;.*/s, '').trim().toLowerCase()
  return lookUp(aliases, name) ?? lookUp(types, name)?.split(' ', 1)[0] ?? null
}
