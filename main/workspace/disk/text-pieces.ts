import { readSync } from 'node:fs'
import { looksBinary } from '../../../shared/formats/older-encoding'
import { decoderOf, decodeTextBytes } from '../../shell/disk/text-encoding'

export interface TextPiece {
  text: string
  /** How many lines have ended before it. */
  before: number
  /** There are no others. */
  isWhole: boolean
}

/** Takes as much as is read as a whole, and one byte more, which tells that there is more. */
export const largestRoom = () => Buffer.allocUnsafe(20 * 1024 ** 2 + 1)

/** As much as shows whether a file is text. */
const beginning = 8000

/**
 * The text of an open file, so much at once as there is room. Where a piece has whole lines, it ends with one. A file that
 * is no text has none.
 */
export function* textPieces(file: number, room: Buffer): Generator<TextPiece> {
  let length = readSync(file, room, 0, beginning, null)
  if (looksBinary(room.subarray(0, length))) return
  if (length === beginning) length += readSync(file, room, length, room.length - length, null)
  if (length < room.length) {
    yield { text: decodeTextBytes(room.subarray(0, length)), before: 0, isWhole: true }
    return
  }
  const decoder = decoderOf(room.subarray(0, room.lastIndexOf(10) + 1 || length)) // not cut inside a letter
  let [rest, before] = ['', 0]
  for (; length > 0; length = readSync(file, room, 0, room.length, null)) {
    const text = rest + decoder.decode(room.subarray(0, length), { stream: true })
    const end = text.lastIndexOf('\n') + 1 || text.length
    yield { text: text.slice(0, end), before, isWhole: false }
    before += lineEndsIn(text)
    rest = text.slice(end)
  }
  if (rest) yield { text: rest, before, isWhole: false }
}

function lineEndsIn(text: string): number {
  let count = 0
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) count++
  return count
}
