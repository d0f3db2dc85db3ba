import { isRecord } from '../../../shared/basics/values'

const [quote, backslash] = [0x22, 0x5c]
const [openBrace, closeBrace, openBracket, closeBracket] = [0x7b, 0x7d, 0x5b, 0x5d]

/** Short enough that the window goes on answering. */
const longestStretchMs = 40

/**
 * Parses a record that holds long lists, such as a conversation with its messages, from JSON that would hold up the
 * window: the records in its lists come one by one. Rejects what is no JSON.
 */
export async function readLongJson(bytes: Uint8Array): Promise<unknown> {
  const decoder = new TextDecoder()
  const textOf = (from: number, to?: number) => decoder.decode(bytes.subarray(from, to))
  const records: unknown[] = []
  /** All that stands around those records, with their numbers in their places. */
  let frame = ''
  let start = 0
  let depth = 0
  let isList = false
  let began = performance.now()
  for (let at = 0; at < bytes.length; at++) {
    const byte = bytes[at]
    if (byte === quote) at = endOfText(bytes, at)
    else if (byte === openBrace || byte === openBracket) {
      depth++
      if (depth === 2) isList = byte === openBracket
      if (depth !== 3 || !isList || byte !== openBrace) continue
      frame += textOf(start, at)
      start = at
    } else if (byte === closeBrace || byte === closeBracket) {
      depth--
      if (depth !== 2 || !isList || byte !== closeBrace) continue
      frame += `{"at":${records.length}}`
      records.push(JSON.parse(textOf(start, at + 1)))
      start = at + 1
      if (performance.now() - began < longestStretchMs) continue
      await nextTask()
      began = performance.now()
    }
  }
  const whole: unknown = JSON.parse(frame + textOf(start))
  if (!isRecord(whole)) return whole
  const complete = (value: unknown) =>
    Array.isArray(value) ? value.map(item => (isRecord(item) ? records[item.at as number] : item)) : value
  return Object.fromEntries(Object.entries(whole).map(([name, value]) => [name, complete(value)]))
}

/** Lets the window answer in between. */
export function nextTask(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve))
}

/** The place of the closing quote. */
function endOfText(bytes: Uint8Array, start: number): number {
  for (let end = start; ; ) {
    end = bytes.indexOf(quote, end + 1)
    if (end < 0) return bytes.length
    let before = end
    while (bytes[before - 1] === backslash) before--
    if ((end - before) % 2 === 0) return end
  }
}
