/** Which lines of a text stay, change, go and come. */

import { lineRuns } from '../../../../shared/edits/line-runs'

/** What becomes of a line. Without `next` it goes. */
export interface Fate {
  next: string | undefined
  /** New ones above it, where an edit begins with them. */
  above: string[]
  /** New ones below it. */
  added: string[]
}

/** So many whole lines stand above and below all that an edit replaces. They stay. */
export interface Kept {
  above: number
  below: number
}

/** Its cells hold the lines from `start` to `end`, mostly one each. */
export interface TableRow {
  start: number
  end: number
  cells: number
}

/** As many lines as before are the same ones with other words. */
export function fatesOf(texts: readonly string[], next: readonly string[], rows?: readonly TableRow[], kept?: Kept) {
  if (texts.length !== next.length) return comparedFates(texts, next, rows, kept)
  return next.map((text): Fate => ({ next: text, above: [], added: [] }))
}

/** What comes in the place of lines is a change of them. */
export function comparedFates(
  texts: readonly string[],
  next: readonly string[],
  rows: readonly TableRow[] = [],
  kept: Kept = { above: 0, below: 0 },
): Fate[] {
  const fates: Fate[] = texts.map(text => ({ next: text, above: [], added: [] }))
  const shorter = Math.min(texts.length, next.length)
  let [start, end] = [0, 0]
  while (start < Math.min(kept.above, shorter) && texts[start] === next[start]) start++
  while (end < Math.min(kept.below, shorter - start) && texts.at(-1 - end) === next.at(-1 - end)) end++
  const isReplaced = start + end < texts.length
  let [i, j, gone] = [start, start, 0]
  for (const { t, count } of lineRuns(texts.slice(start, texts.length - end), next.slice(start, next.length - end))) {
    if (t === '+') {
      const added = next.slice(j, j + count)
      for (const fate of fates.slice(i - gone, i)) fate.next = added.shift()
      if (i === 0 || (i === start && isReplaced)) fates[i]?.above.push(...added)
      else fates[i - 1]?.added.push(...added)
    }
    if (t === '-') for (const fate of fates.slice(i, i + count)) fate.next = undefined
    gone = t === '-' ? count : 0
    if (t !== '+') i += count
    if (t !== '-') j += count
  }
  fillRows(fates, texts, rows)
  return fates
}

/** In a table, as many lines as fill whole rows are rows that come or go. The other lines keep their order in its cells. */
function fillRows(fates: readonly Fate[], texts: readonly string[], rows: readonly TableRow[]): void {
  /** Rows that hold more or fewer lines than they did. */
  let open: (TableRow & { now: string[]; isPlain: boolean }) | undefined
  for (const { start, end, cells } of rows) {
    const lines = fates.slice(start, end).map(({ next, above, added }, at) => {
      const isRow = at === 0 && above.length % cells === 0
      return [...(isRow ? [] : above), ...(next === undefined ? [] : [next]), ...added]
    })
    if (lines.every((line, at) => line.length === 1 && line[0] === texts[start + at])) {
      open = undefined
      continue
    }
    if (open?.end !== start || open.cells !== cells) open = { start, end, cells, now: [], isPlain: true }
    open.end = end
    open.now.push(...lines.flat())
    open.isPlain &&= end - start === cells
    const { now, isPlain } = open
    const own = fates.slice(open.start, end)
    const more = now.length - own.length
    if (more % cells !== 0 && more % (end - start) !== 0) continue
    const from = open.start
    open = undefined
    // A cell of several lines may have got others.
    if (!isPlain && own.some(({ next }, at) => next === texts[from + at] && now[at] !== next)) continue
    for (const [at, fate] of own.entries()) {
      fate.next = now[at]
      fate.added = at === own.length - 1 ? now.slice(own.length) : []
      if (at > 0 || fate.above.length % cells !== 0) fate.above = []
    }
  }
}
