import { decodePercent } from '../../../shared/basics/values'

export function dataUrlOf(type: string, bytes: Uint8Array): string {
  return `data:${type};base64,${Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64')}`
}

/** The bytes of a data URL and their type, which may be empty. Null for any other text. */
export function decodeDataUrl(address: string): { type: string; bytes: Uint8Array } | null {
  const data = openDataUrl(address)
  return data && { type: data.type, bytes: Buffer.concat([...data.pieces]) }
}

/** Decodes a data URL piece by piece, as it is asked for: a whole video at once would hold up the program. */
export function openDataUrl(address: string): { type: string; pieces: Iterable<Uint8Array> } | null {
  const comma = address.indexOf(',')
  const [, type = '', parameters = ''] =
    /^\s*data:([\w.+-]+\/[\w.+-]+)?((?:;[^,]*)?)$/i.exec(address.slice(0, comma)) ?? []
  if (comma < 0 || !/^\s*data:/i.test(address)) return null
  const data = address.slice(comma + 1)
  const pieces = /;base64$/i.test(parameters.trim()) ? base64Pieces(data) : [Buffer.from(decodePercent(data))]
  return { type: type.toLowerCase(), pieces }
}

const pieceLength = 1024 * 1024

/** Four letters are three bytes, so what is left of a piece goes with the next. */
function* base64Pieces(data: string): Iterable<Uint8Array> {
  let left = ''
  for (let at = 0; at < data.length; at += pieceLength) {
    const letters = left + data.slice(at, at + pieceLength).replace(/\s+/g, '')
    const whole = letters.length - (letters.length % 4)
    left = letters.slice(whole)
    yield Buffer.from(letters.slice(0, whole), 'base64')
  }
  yield Buffer.from(left, 'base64')
}
