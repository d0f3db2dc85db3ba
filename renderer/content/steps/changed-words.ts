import { type LineRun, lineRuns, wordsOf } from '../../../shared/edits/line-runs'
import type { DiffRow } from '../../../shared/workspace'

/** A piece of a line, and whether it is what came or went. */
export interface LinePiece {
  text: string
  changed: boolean
}

/** So many letters are compared at most: the user waits for the card. */
const mostLetters = 30_000

/**
 * What came and went in lines that stay otherwise, by the place of the row. Each new line stands for the old one. Where that
 * is a long paragraph, what stays is shortened.
 */
export function changedWords(rows: readonly DiffRow[]): Map<number, LinePiece[]> {
  const found = new Map<number, LinePiece[]>()
  let letters = 0
  for (let i = 0; i < rows.length; ) {
    const gone = rowsFrom(rows, i, '-')
    const added = rowsFrom(rows, i + gone, '+')
    for (let old = i; gone === added && old < i + gone; old++) {
      const [before = '', after = ''] = [rows[old]?.s, rows[old + gone]?.s]
      letters += before.length + after.length
      if (letters > mostLetters) return found
      const pieces = piecesOf(before, after)
      if (pieces) found.set(old, pieces.before).set(old + gone, pieces.after)
    }
    i += gone + added || 1
  }
  return found
}

function rowsFrom(rows: readonly DiffRow[], start: number, t: DiffRow['t']): number {
  let end = start
  while (rows[end]?.t === t) end++
  return end - start
}

/** So many words, blanks and signs of what stays are told on either side of a change. */
const around = 24

/** Null where most is new. */
function piecesOf(before: string, after: string): { before: LinePiece[]; after: LinePiece[] } | null {
  const [old, now] = [wordsOf(before), wordsOf(after)]
  const pieces = { before: [] as LinePiece[], after: [] as LinePiece[] }
  let [i, j, kept] = [0, 0, 0]
  const runs = lineRuns(old, now)
  runs.forEach(({ t, count }: LineRun, at) => {
    const words = t === '+' ? now.slice(j, j + count) : old.slice(i, i + count)
    const whole = words.join('')
    // A blank between two changes belongs to them.
    const changed = t !== ' ' || (at > 0 && at < runs.length - 1 && !whole.trim())
    if (!changed) kept += whole.trim().length
    const isLong = !changed && count > 2 * around
    const text = isLong ? [...words.slice(0, around), ' … ', ...words.slice(-around)].join('') : whole
    if (t !== '+') add(pieces.before, { text, changed })
    if (t !== '-') add(pieces.after, { text, changed })
    if (t !== '+') i += count
    if (t !== '-') j += count
  })
  return 3 * kept >= Math.min(before.trim().length, after.trim().length) && kept > 0 ? pieces : null
}

function add(pieces: LinePiece[], piece: LinePiece): void {
  const last = pieces.at(-1)
  if (last?.changed === piece.changed) last.text += piece.text
  else pieces.push(piece)
}
