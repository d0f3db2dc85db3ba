import type { OlderEncoding } from '../../../shared/formats/older-encoding'

const known = new Map<OlderEncoding, Uint16Array>()

/** The text in an encoding of one or two bytes a letter, or null when it holds one without a code there. */
export function encodeOlder(text: string, encoding: OlderEncoding): Uint8Array | null {
  const codes = known.get(encoding) ?? readCodes(encoding)
  known.set(encoding, codes)
  const bytes = Buffer.allocUnsafe(text.length * 2)
  let length = 0
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i)
    if (unit < 0x80) {
      bytes[length++] = unit
      continue
    }
    const code = codes[unit]
    if (!code) return null
    if (code > 0xff) bytes[length++] = code >> 8
    bytes[length++] = code & 0xff
  }
  return bytes.subarray(0, length)
}

/** Some letters have two codes, of which Windows writes the other one. Those of Hong Kong it doesn't know. */
const isUnused: Partial<Record<OlderEncoding, (code: number) => boolean>> = {
  big5: code => code < 0xa100 || code === 0xa2cc || code === 0xa2ce,
  shift_jis: code => code >= 0xed00 && code < 0xef00,
}

/** By UTF-16 unit; 0 where there is none. The decoder knows all codes, so they need not be shipped. */
function readCodes(encoding: OlderEncoding): Uint16Array {
  const found = new Uint16Array(0x10000)
  const decoder = new TextDecoder(encoding)
  const add = (codes: number[], bytesOf: (code: number) => number[]) => {
    const bytes = Uint8Array.from(codes.flatMap(code => [...bytesOf(code), 0x0a]))
    const characters = decoder.decode(bytes, { stream: true }).split('\n') // else Node.js takes western letters for Latin-1
    for (const [i, code] of codes.entries()) {
      const character = characters[i] ?? ''
      const unit = character.charCodeAt(0)
      if (character.length === 1 && character !== '\ufffd' && !found[unit]) found[unit] = code
    }
  }
  const trails = Array.from({ length: 0xff - 0x40 }, (_, i) => 0x40 + i).filter(trail => trail !== 0x7f)
  for (let lead = 0x81; lead <= 0xfe; lead++) {
    add(
      trails.map(trail => (lead << 8) | trail).filter(code => !isUnused[encoding]?.(code)),
      code => [code >> 8, code & 0xff],
    )
  }
  add(
    Array.from({ length: 0x80 }, (_, i) => 0x80 + i),
    code => [code],
  )
  return found
}
