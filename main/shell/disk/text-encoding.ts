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

const strict = { fatal: true, ignoreBOM: true }
const utf8 = new TextDecoder('utf-8', strict)
const gb18030 = new TextDecoder('gb18030', strict)

export function decodeWithEncoding(bytes: Uint8Array): DecodedText {
  const marked = byteOrderMark.equals(bytes.subarray(0, 3))
  const content = marked ? bytes.subarray(3) : bytes
  const text = decodeStrictly(utf8, content)
  if (text !== null) return { text, enc: marked ? 'utf8bom' : 'utf8', lossy: false }
  const gbk = marked ? null : decodeStrictly(gb18030, content)
  if (gbk !== null) return { text: gbk, enc: 'gbk', lossy: false }
  const [enc, label] = marked ? (['utf8bom', 'utf-8'] as const) : (['gbk', 'gb18030'] as const)
  return { text: new TextDecoder(label, { ignoreBOM: true }).decode(content), enc, lossy: true }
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

function decodeStrictly(decoder: typeof utf8, bytes: Uint8Array): string | null {
  try {
    return decoder.decode(bytes)
  } catch {
    return null
  }
}
