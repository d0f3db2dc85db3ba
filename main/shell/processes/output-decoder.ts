import { stripVTControlCharacters } from 'node:util'
import { decodeTextBytes } from '../disk/text-encoding'

/** Longer lines are not waited for. */
const longestWait = 64 * 1024

/**
 * Turns what a program writes into text without terminal escapes, piece by piece. Programs of one command may write
 * different encodings, so every line is read as UTF-8 or else as GB18030. What a piece leaves unfinished waits for the
 * next one. Each stream of a program needs a decoder of its own, as their pieces come mixed.
 */
export class OutputDecoder {
  private bytes: Buffer = Buffer.alloc(0)
  private escape = ''

  write(piece: Buffer): string {
    const bytes = Buffer.concat([this.bytes, piece])
    const text = utf8Start(bytes)
    if (text !== null) {
      this.bytes = bytes.subarray(Buffer.byteLength(text))
      return this.withoutEscapes(text)
    }
    const end = bytes.length > longestWait ? bytes.length : bytes.lastIndexOf('\n') + 1
    const rest = utf8Start(bytes.subarray(end)) ?? ''
    this.bytes = bytes.subarray(end + Buffer.byteLength(rest))
    return this.withoutEscapes(decodeLines(bytes.subarray(0, end)) + rest)
  }

  /** The rest, finished or not. */
  end(): string {
    const rest = this.escape + decodeLines(this.bytes)
    this.bytes = Buffer.alloc(0)
    this.escape = ''
    return stripVTControlCharacters(rest)
  }

  private withoutEscapes(piece: string): string {
    const text = this.escape + piece
    if (!text.includes('\u001b')) return text
    this.escape = /\u001b(?:\[[\d;?]{0,40})?$/.exec(text)?.[0] ?? ''
    return stripVTControlCharacters(text.slice(0, text.length - this.escape.length))
  }
}

/** All but an unfinished last character. Null when it is no UTF-8. */
function utf8Start(bytes: Buffer): string | null {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes, { stream: true })
  } catch {
    return null
  }
}

function decodeLines(bytes: Buffer): string {
  let text = ''
  for (let start = 0; start < bytes.length; ) {
    const feed = bytes.indexOf('\n', start)
    const end = feed < 0 ? bytes.length : feed + 1
    text += decodeTextBytes(bytes.subarray(start, end))
    start = end
  }
  return text
}
