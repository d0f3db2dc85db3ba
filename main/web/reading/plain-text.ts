import { decodeTextBytes } from '../../tools'

/** The text of a download; null when it is none. Old Chinese sites often don't say how they write theirs. */
export function decodeBody(bytes: Uint8Array, contentType: string): string | null {
  const start = Buffer.from(bytes.subarray(0, 2048)).toString('latin1')
  const [, named] = /charset=["']?([\w-]+)/i.exec(contentType) ?? /<meta[^>]+charset=["']?([\w-]+)/i.exec(start) ?? []
  const decoder = named && !/^utf-?8$/i.test(named) ? decoderFor(named) : null
  if (decoder) return decoder.decode(bytes)
  return start.includes('\0') ? null : decodeTextBytes(bytes)
}

function decoderFor(name: string) {
  try {
    return new TextDecoder(name)
  } catch {
    return null // a name that nobody knows
  }
}

export function titleOfHtml(html: string): string {
  return textOfHtml(/<title[^>]*>([^<]*)<\/title>/i.exec(html)?.[1] ?? '')
}

const characters: Record<string, string> = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" }

/** All words of a page, without looking at its structure. */
export function textOfHtml(html: string): string {
  return html
    .replace(/<(script|style|noscript)\b[\s\S]*?<\/\1\s*>/gi, ' ')
    .replace(/<[^>]*>/g, ' ')
    .replace(/&(nbsp|amp|lt|gt|quot|#39);/g, (_, name) => characters[name] ?? '')
    .replace(/\s{2,}/g, ' ')
    .trim()
}
