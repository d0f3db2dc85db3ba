import { olderEncodingOf, wideEncodingOf } from '../../../shared/formats/older-encoding'
import { encodeGb18030 } from './gb18030'

/**
 * How a text file is stored. "gbk" is what Chinese editors and older Windows programs write: GB18030 and its parts;
 * "western" what those of western Europe write. The wide ones begin with their mark.
 */
export type TextEncoding = 'utf8' | 'utf8bom' | 'gbk' | 'western' | 'utf-16le' | 'utf-16be'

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
const western = new TextDecoder('windows-1252')
/** Read at one go, Node.js takes it for Latin-1, which has neither € nor dashes. */
const inPieces = { stream: true }

export function decodeWithEncoding(bytes: Uint8Array): DecodedText {
  const wide = wideEncodingOf(bytes)
  if (wide) {
    const text = new TextDecoder(wide).decode(bytes)
    return { text, enc: wide, lossy: !encodeWide(text, wide).equals(bytes) }
  }
  const marked = byteOrderMark.equals(bytes.subarray(0, 3))
  const content = marked ? bytes.subarray(3) : bytes
  const text = decodeStrictly(utf8, content)
  if (text !== null) return { text, enc: marked ? 'utf8bom' : 'utf8', lossy: false }
  if (!marked && olderEncodingOf(content) === 'windows-1252')
    return { text: western.decode(content, inPieces), enc: 'western', lossy: false }
  const gbk = marked ? null : decodeStrictly(gb18030, content)
  if (gbk !== null) return { text: gbk, enc: 'gbk', lossy: false }
  const [enc, label] = marked ? (['utf8bom', 'utf-8'] as const) : (['gbk', 'gb18030'] as const)
  return { text: new TextDecoder(label, { ignoreBOM: true }).decode(content), enc, lossy: true }
}

/** For reading only. What fits no encoding still gives some text. */
export function decodeTextBytes(bytes: Uint8Array): string {
  return decodeWithEncoding(bytes).text
}

/** The bytes of a text in the encoding its file had. A text that this can't hold becomes UTF-8. */
export function encodeLikeFile(text: string, enc: TextEncoding): Uint8Array {
  if (enc === 'utf8bom') return Buffer.concat([byteOrderMark, Buffer.from(text)])
  if (enc === 'utf-16le' || enc === 'utf-16be') return encodeWide(text, enc)
  const older = { gbk: encodeGb18030, western: encodeWestern, utf8: () => null }[enc](text)
  return older ?? Buffer.from(text)
}

function encodeWide(text: string, enc: 'utf-16le' | 'utf-16be'): Buffer {
  const bytes = Buffer.from(`\ufeff${text}`, 'utf16le')
  return enc === 'utf-16be' ? bytes.swap16() : bytes
}

function encodeWestern(text: string): Uint8Array | null {
  const letters = western.decode(
    Uint8Array.from({ length: 256 }, (_, code) => code),
    inPieces,
  )
  const codes = Array.from(text, letter => letters.indexOf(letter))
  return codes.includes(-1) ? null : Uint8Array.from(codes)
}

/** Text files hold no zero bytes, but for wide letters. */
export function looksBinary(bytes: Uint8Array): boolean {
  return !wideEncodingOf(bytes) && bytes.subarray(0, 8000).includes(0)
}

function decodeStrictly(decoder: typeof utf8, bytes: Uint8Array): string | null {
  try {
    return decoder.decode(bytes)
  } catch {
    return null
  }
}
