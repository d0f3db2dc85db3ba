import { type OlderEncoding, olderEncodingOf, wideEncodingOf } from '../../../shared/formats/older-encoding'
import { encodeOlder } from './encode-older'

/** How a text file is stored. The wide encodings begin with their mark. */
export type TextEncoding = 'utf8' | 'utf8bom' | 'utf-16le' | 'utf-16be' | OlderEncoding

export interface DecodedText {
  text: string
  enc: TextEncoding
  /** Some bytes fit neither encoding: the text can be read, but writing it back would lose them. */
  lossy: boolean
}

const byteOrderMark = Buffer.from([0xef, 0xbb, 0xbf])

const utf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
/** Read at one go, Node.js takes western letters for Latin-1, which has neither € nor dashes. */
const inPieces = { stream: true }

export function decodeWithEncoding(bytes: Uint8Array): DecodedText {
  const wide = wideEncodingOf(bytes)
  if (wide) {
    const text = new TextDecoder(wide).decode(bytes)
    return { text, enc: wide, lossy: !encodeWide(text, wide).equals(bytes) }
  }
  const marked = byteOrderMark.equals(bytes.subarray(0, 3))
  const content = marked ? bytes.subarray(3) : bytes
  const text = decodeUtf8(content)
  if (text !== null) return { text, enc: marked ? 'utf8bom' : 'utf8', lossy: false }
  if (marked) return { text: new TextDecoder().decode(content), enc: 'utf8bom', lossy: true }
  const enc = olderEncodingOf(content)
  const decoder = new TextDecoder(enc)
  const older = decoder.decode(content, inPieces) + decoder.decode()
  return { text: older, enc, lossy: older.includes('\ufffd') }
}

/** For reading only. What fits no encoding still gives some text. */
export function decodeTextBytes(bytes: Uint8Array): string {
  return decodeWithEncoding(bytes).text
}

/** For a text that comes in pieces: the first tells how it is stored. */
export function decoderOf(start: Uint8Array) {
  const { enc } = decodeWithEncoding(start)
  return new TextDecoder(enc === 'utf8bom' ? 'utf8' : enc)
}

/** The letters of a text that a file in this encoding has no room for. */
export function lettersMissingIn(enc: TextEncoding, text: string): string[] {
  if (enc.startsWith('utf')) return []
  return [...new Set(text)].filter(letter => !encodeOlder(letter, enc as OlderEncoding))
}

/** The bytes of a text in the encoding its file had. A text that this can't hold becomes UTF-8, `marked` as such or not. */
export function encodeLikeFile(text: string, enc: TextEncoding, marked = false): Uint8Array {
  if (enc === 'utf8bom') return Buffer.concat([byteOrderMark, Buffer.from(text)])
  if (enc === 'utf-16le' || enc === 'utf-16be') return encodeWide(text, enc)
  if (enc === 'utf8') return Buffer.from(text)
  return encodeOlder(text, enc) || encodeLikeFile(text, marked ? 'utf8bom' : 'utf8')
}

function encodeWide(text: string, enc: 'utf-16le' | 'utf-16be'): Buffer {
  const bytes = Buffer.from(`\ufeff${text}`, 'utf16le')
  return enc === 'utf-16be' ? bytes.swap16() : bytes
}

function decodeUtf8(bytes: Uint8Array): string | null {
  try {
    return utf8.decode(bytes)
  } catch {
    return null
  }
}
