let codes: Uint16Array | null = null

/** The text in GB18030, or null when it holds a character without a code of two bytes. */
export function encodeGb18030(text: string): Uint8Array | null {
  codes ??= readCodes()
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
    bytes[length++] = code >> 8
    bytes[length++] = code & 0xff
  }
  return bytes.subarray(0, length)
}

/** By UTF-16 unit; 0 where there is none. The decoder knows all codes, so they need not be shipped. */
function readCodes(): Uint16Array {
  const found = new Uint16Array(0x10000)
  const decoder = new TextDecoder('gb18030')
  const trails = Array.from({ length: 0xff - 0x40 }, (_, i) => 0x40 + i).filter(trail => trail !== 0x7f)
  for (let lead = 0x81; lead <= 0xfe; lead++) {
    const characters = decoder.decode(Uint8Array.from(trails.flatMap(trail => [lead, trail, 0x0a]))).split('\n')
    for (const [i, trail] of trails.entries()) {
      const character = characters[i] ?? ''
      const unit = character.charCodeAt(0)
      if (character.length === 1 && character !== '\ufffd' && !found[unit]) found[unit] = (lead << 8) | trail
    }
  }
  return found
}
