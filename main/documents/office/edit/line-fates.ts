/** Which lines of a text stay, change, go and come. */

import { lineRuns } from '../../../../shared/edits/line-runs'
import { leastFates } from './least-fates'
import { kindOf, likestIn, saysMuch } from './text-pieces'
import { isTable } from './word-tables'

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

/** The lines with which paragraphs and whole tables begin, and those above a line break. */
export interface Blocks {
  starts: ReadonlySet<number>
  broken: ReadonlySet<number>
}

/** Without `blocks`, as many lines as before are the same ones with other words. */
export function fatesOf(
  texts: readonly string[],
  next: readonly string[],
  rows?: readonly TableRow[],
  kept?: Kept,
  blocks?: Blocks,
) {
  const hasTables = next.some(isTable)
  if (texts.length === next.length && !hasTables && !blocks)
    return next.map((text): Fate => ({ next: text, above: [], added: [] }))
  const least = hasTables ? null : leastFates(texts, next, rows ?? [], blocks, kept)
  return least ?? otherLetter(texts, next, rows, kept, blocks) ?? comparedFates(texts, next, rows, kept, blocks?.starts)
}

/** Whatever another letter says, above that it has its date, address and subject where the old one had them. */
function otherLetter(
  texts: readonly string[],
  next: readonly string[],
  rows: readonly TableRow[] = [],
  kept: Kept = { above: 0, below: 0 },
  blocks?: Blocks,
): Fate[] | null {
  const [end, nextEnd] = [texts.findIndex(saysMuch), next.findIndex(line => isTable(line) || saysMuch(line))]
  const hasAddress = texts.slice(0, Math.max(0, end)).some((text, i) => blocks?.broken.has(i) && text !== next[i])
  if (!blocks || !hasAddress || nextEnd < 0 || rows.some(row => row.start < end && row.end > end)) return null
  const above = leastFates(
    texts.slice(0, end),
    next.slice(0, nextEnd),
    rows.filter(row => row.end <= end),
    blocks,
  )
  const below = rows.flatMap(row => (row.start < end ? [] : { ...row, start: row.start - end, end: row.end - end }))
  const starts = new Set([...blocks.starts].map(start => start - end))
  const left = { above: Math.max(0, kept.above - end), below: kept.below }
  return above && [...above, ...comparedFates(texts.slice(end), next.slice(nextEnd), below, left, starts)]
}

/** What comes in the place of lines is a change of them, unless it is quite another text. */
export function comparedFates(
  texts: readonly string[],
  next: readonly string[],
  rows: readonly TableRow[] = [],
  kept: Kept = { above: 0, below: 0 },
  blocks: ReadonlySet<number> = new Set(),
): Fate[] {
  const fates: Fate[] = texts.map(text => ({ next: text, above: [], added: [] }))
  const shorter = Math.min(texts.length, next.length)
  let [start, end] = [0, 0]
  while (start < Math.min(kept.above, shorter) && texts[start] === next[start]) start++
  while (end < Math.min(kept.below, shorter - start) && texts.at(-1 - end) === next.at(-1 - end)) end++
  const isReplaced = start + end < texts.length
  const inTables = new Set(rows.flatMap(row => texts.slice(row.start, row.end).map((_, i) => row.start + i)))

  const isInOne = (from: number, to: number) => !texts.slice(from + 1, to).some((_, i) => blocks.has(from + 1 + i))
  /** In the place of paragraphs: a table, or a text with its sentences elsewhere. */
  const isOtherText = (from: number, to: number, lines: readonly string[]) => {
    if (from === to || !blocks.has(from) || !blocks.has(to)) return false
    const old = isInOne(from, to) ? [] : texts.slice(from, to).map(kindOf)
    return lines.some((line, i) => isTable(line) || (old[i] && old[i] !== kindOf(line)))
  }
  const replace: Replace = (from, to, lines) => {
    const isOther = isOtherText(from, to, lines)
    // A letter has its date and its subject where the old one had them.
    const isText = (line: string) => isTable(line) || kindOf(line) === 'sentence'
    const size = lines.findIndex(isText)
    const isLikeOld = size === texts.slice(from, to).findIndex((line, i) => inTables.has(from + i) || isText(line))
    if (isOther && size > 0 && isLikeOld) {
      replace(from, from + size, lines.slice(0, size))
      return replace(from + size, to, lines.slice(size))
    }
    const added = [...lines]
    if (!isOther) for (const fate of fates.slice(from, to)) fate.next = isTable(added[0]) ? undefined : added.shift()
    if (isOther || to === 0 || (to === start && isReplaced)) fates[isOther ? from : to]?.above.push(...added)
    else fates[to - 1]?.added.push(...added)
  }
  /** Among several paragraphs, one that has most of its words from an old one takes its place. */
  const replaceAlike: Replace = (from, to, lines) => {
    if (isInOne(from, to)) return replace(from, to, lines)
    const old = texts.slice(from, to)
    const likest = likestIn(old.map((line, i) => (inTables.has(from + i) ? '' : line)))
    const like = lines.map(line => (isTable(line) ? line : (old[likest(line) ?? -1] ?? line)))
    follow(fates, from, old, like, lines, replace)
  }
  const now = next.slice(start, next.length - end)
  follow(fates, start, texts.slice(start, texts.length - end), now, now, replaceAlike)
  return fates
}

/** Puts new lines in the place of those from one to another. */
type Replace = (from: number, to: number, lines: readonly string[]) => void

/** Finds out where the `old` lines from this place on stand now, as what they are `like`. */
function follow(
  fates: readonly Fate[],
  from: number,
  old: readonly string[],
  like: readonly string[],
  next: readonly string[],
  replace: Replace,
): void {
  let [i, j, gone] = [from, 0, 0]
  for (const { t, count } of lineRuns(withGaps(old), withGaps(like))) {
    const lines = next.slice(j, j + count)
    if (t === '+') replace(i - gone, i, lines)
    else for (const [at, fate] of fates.slice(i, i + count).entries()) fate.next = t === ' ' ? lines[at] : undefined
    gone = t === '-' ? count : 0
    if (t !== '+') i += count
    if (t !== '-') j += count
  }
}

/** A blank line belongs to the one above it. */
function withGaps(lines: readonly string[]): string[] {
  let gap = '\n'
  return lines.map(line => {
    if (!line.trim()) return gap
    gap = `${line}\n`
    return line
  })
}
