import { decodeTextBytes } from '../../shell/disk/text-encoding'

/** The text of a download; null when it is none. Old Chinese sites often don't say how they write theirs. */
export function decodeBody(bytes: Uint8Array, contentType: string): string | null {
  const start = Buffer.from(bytes.subarray(0, 2048)).toString('latin1')
  const [, named] = /charset=["']?([\w-]+)/i.exec(contentType) ?? /<meta[^>]+charset=["']?([\w-]+)/i.exec(start) ?? []
  const decoder = named && !/^utf-?8$/i.test(named) ? decoderFor(named) : null
  if (decoder) return decoder.decode(bytes, { stream: true }) // else Node.js loses the € of western pages
  return start.includes('\0') ? null : decodeTextBytes(bytes)
}

function decoderFor(name: string) {
  try {
    return new TextDecoder(name)
  } catch {
    return null // a name that nobody knows
  }
}

const longestTitle = 2000

export function titleOfHtml(html: string): string {
  const start = html.search(/<title\b/i)
  const [, title = ''] = /^<title[^>]*>([^<]*)<\/title>/i.exec(html.slice(start, start + longestTitle)) ?? []
  return textOfHtml(title)
}

const characters: Record<string, string> = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" }

/**
 * All words of a page, without looking at its structure. Pages may be long and broken on purpose: nothing here searches
 * the rest of the text for an end that may not come more than once.
 */
export function textOfHtml(html: string): string {
  const text = withoutScripts(html)
  const lastTagEnd = text.lastIndexOf('>') + 1
  return (text.slice(0, lastTagEnd).replace(/<[^>]*>/g, ' ') + text.slice(lastTagEnd))
    .replace(/&(nbsp|amp|lt|gt|quot|#39);/g, (_, name) => characters[name] ?? '')
    .replace(/\s{2,}/g, ' ')
    .trim()
}

/** Nor styles. One that is never closed takes the rest of the page, as in browsers. */
function withoutScripts(html: string): string {
  const start = /<(script|style|noscript)\b/gi
  let text = ''
  let at = 0
  for (let found = start.exec(html); found; found = start.exec(html)) {
    text += `${html.slice(at, found.index)} `
    const end = new RegExp(`</${found[1]}\\s*>`, 'gi')
    end.lastIndex = start.lastIndex
    if (!end.test(html)) return text
    at = end.lastIndex
    start.lastIndex = at
  }
  return text + html.slice(at)
}
