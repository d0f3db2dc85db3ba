import { lineRuns } from '../../../shared/edits/line-runs'
import { looksBinary } from '../../../shared/formats/older-encoding'

/**
 * A text file without one of its edits: `before` and `after` are what it held around that one, `now` is what became of it.
 * Null where what the edit wrote no longer stands as it left it. Bytes are compared, so that none but the edit's change.
 */
export function withoutEdit({ before, after, now }: Record<'before' | 'after' | 'now', Uint8Array>): Uint8Array | null {
  if ([before, after, now].some(looksBinary)) return null
  const [old, edited, pieces] = [piecesOf(before), piecesOf(after), piecesOf(now)]
  const places = placesIn(edited, pieces)
  const placeOf = (at: number) => places[at] ?? -1
  let [i, j] = [0, 0]
  for (const { t, count } of lineRuns(edited, old)) {
    if (t === '-') {
      const start = placeOf(i)
      for (let k = 0; k < count; k++) {
        if (start < 0 || placeOf(i + k) !== start + k) return null
        pieces[start + k] = ''
      }
    } else if (t === '+') {
      const [last, next] = [placeOf(i - 1), placeOf(i)]
      const text = old.slice(j, j + count).join('')
      // In place of what the edit wrote. Where it only took something out, others may have written there since.
      if (last >= 0 && (next < 0 || pieces[last] === '')) pieces[last] += text
      else if (next >= 0) pieces[next] = text + pieces[next]
      else return null
    }
    if (t !== '+') i += count
    if (t !== '-') j += count
  }
  return Buffer.from(pieces.join(''), 'latin1')
}

const wideEnds = ['。', '！', '？'].map(sign => Buffer.from(sign).toString('latin1')).join('|')
const between = new RegExp(`(\\r?\\n|(?<=[.!?])[ \\t]+|(?<=${wideEnds}))`)

/** Lines, and the sentences of a paragraph: it may be a single line. What stands between them is a piece of its own. */
const piecesOf = (bytes: Uint8Array) => Buffer.from(bytes).toString('latin1').split(between).filter(Boolean)

/** Where each piece of a text stands in a later one; -1 where it doesn't any more. */
function placesIn(text: string[], later: string[]): number[] {
  const places: number[] = []
  let j = 0
  for (const { t, count } of lineRuns(text, later)) {
    if (t !== '+') for (let k = 0; k < count; k++) places.push(t === ' ' ? j + k : -1)
    if (t !== '-') j += count
  }
  return places
}
