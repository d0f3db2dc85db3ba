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
