import { type LineRun, lineRuns } from '../../../../shared/edits/line-runs'
import { translate } from '../../../../shared/texts/translate'
import type { DiffRow } from '../../../../shared/workspace'

export interface LineDiff {
  diff: DiffRow[]
  /** Lines. */
  added: number
  removed: number
}

/** Unchanged lines shown around each change. */
const context = 3
/** Cards and stored conversations stay small. */
const mostRows = 400
const longestRow = 2000

/** The change from one text to another as cards show it: the changed lines with some around them, and notes for the rest. */
export function lineDiff(before: string, after: string): LineDiff {
  const [old, next] = [linesOf(before), linesOf(after)]
  const runs = lineRuns(old, next)
  const shown: Shown[] = []
  let [i, j] = [0, 0]
  for (const [index, { t, count }] of runs.entries()) {
    const lines = t === '+' ? next.slice(j, j + count) : old.slice(i, i + count)
    if (t !== ' ') shown.push({ t, lines })
    else shown.push(...fold(lines, index === 0, index === runs.length - 1))
    if (t !== '+') i += count
    if (t !== '-') j += count
  }
  return { diff: rowsOf(shown), added: countOf(runs, '+'), removed: countOf(runs, '-') }
}

interface Shown {
  t: DiffRow['t']
  lines: string[]
}

/** Of an unchanged run only what lies beside a change. */
function fold(lines: string[], isFirst: boolean, isLast: boolean): Shown[] {
  const note = (text: string): Shown => ({ t: '@', lines: [text] })
  const rows = (from: number, to?: number): Shown => ({ t: ' ', lines: lines.slice(from, to) })
  if (isFirst) {
    const from = lines.length - context
    return from > 0 ? [note(translate('…第 {0} 行起', from + 1)), rows(from)] : [rows(0)]
  }
  if (isLast) return [rows(0, context)]
  if (lines.length <= 2 * context + 1) return [rows(0)]
  return [rows(0, context), note(translate('…{0} 行未改动', lines.length - 2 * context)), rows(-context)]
}

function rowsOf(shown: Shown[]): DiffRow[] {
  const rows: DiffRow[] = []
  let left = 0
  for (const { t, lines } of shown) {
    const room = mostRows - rows.length
    for (const line of lines.slice(0, room)) rows.push({ t, s: shorten(line) })
    left += Math.max(0, lines.length - room)
  }
  if (left > 0) rows.push({ t: '@', s: translate('…还有 {0} 行', left) })
  return rows
}

/** A file may be a single line of megabytes. */
function shorten(line: string): string {
  const rest = line.length - longestRow
  return rest > 0 ? line.slice(0, longestRow) + translate('…（还有 {0} 字）', rest) : line
}

function countOf(runs: LineRun[], t: LineRun['t']): number {
  return runs.reduce((sum, run) => (run.t === t ? sum + run.count : sum), 0)
}

function linesOf(text: string): string[] {
  return text === '' ? [] : text.replace(/\r?\n$/, '').split('\n')
}
