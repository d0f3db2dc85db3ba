import { encodeGb18030 } from './gb18030'

/** How a text file is stored. "gbk" is what Chinese editors and older Windows programs write: GB18030 and its parts. */
export type TextEncoding = 'utf8' | 'utf8bom' | 'gbk'

export interface DecodedText {
  text: string
  enc: TextEncoding
  /** Some bytes fit neither encoding: the text can be read, but writing it back would lose them. */
  lossy: boolean
}

const byteOrderMark = Buffer.from([0xef, 0xbb, 0xbf])

export function decodeWithEncoding(bytes: Uint8Array): DecodedText {
  const marked = byteOrderMark.equals(bytes.subarray(0, 3))
  const content = marked ? bytes.subarray(3) : bytes
  const utf8 = decodeStrictly('utf-8', content)
  if (utf8 !== null) return { text: utf8, enc: marked ? 'utf8bom' : 'utf8', lossy: false }
  if (marked)
    return { text: new TextDecoder('utf-8', { ignoreBOM: true }).decode(content), enc: 'utf8bom', lossy: true }
  const gbk = decodeStrictly('gb18030', content)
  return { text: gbk ?? new TextDecoder('gb18030').decode(content), enc: 'gbk', lossy: gbk === null }
}

/** For reading only. What is neither UTF-8 nor GB18030 still gives some text. */
export function decodeTextBytes(bytes: Uint8Array): string {
  return decodeWithEncoding(bytes).text
}

/** The bytes of a text in the encoding its file had. A text that GB18030's common part can't hold becomes UTF-8. */
export function encodeLikeFile(text: string, enc: TextEncoding): Uint8Array {
  if (enc === 'utf8bom') return Buffer.concat([byteOrderMark, Buffer.from(text)])
  return (enc === 'gbk' ? encodeGb18030(text) : null) ?? Buffer.from(text)
}

/** Text files hold no zero bytes. */
export function looksBinary(bytes: Uint8Array): boolean {
  return bytes.subarray(0, 8000).includes(0)
}

function decodeStrictly(encoding: string, bytes: Uint8Array): string | null {
  try {
    return new TextDecoder(encoding, { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    return null
  }
}
