import type { Blocks, Fate, Kept, TableRow } from './line-fates'
import { isLike, kindOf, saysMuch, wordsLike } from './text-pieces'

/** What it costs that a line comes or goes. One that becomes quite another text costs 1. */
const gap = 1.2
/** What it costs more in a table where that is no whole row, and where a sentence comes into an address. */
const brokenRow = 0.9
/** What it costs less in a paragraph of several lines, such as an address. */
const brokenLine = 0.6
/** What it costs more that a few words become a sentence, or the other way round. In cells they often do. */
const otherKind = 0.8

/** Line pairs that are compared at most. More would take time that the user feels. */
const mostPairs = 250_000

/** How many old lines go or change, how many new ones stand there, and what that and all below it cost. */
type Step = [gone: number, come: number, cost: number]

/**
 * As few lines as possible come or go, and in tables as whole rows. All others are the same ones with other words: this
 * year's amounts may be those that stood one column further on. Null where that takes too long, and for a text in `blocks`
 * where it becomes quite another one, or a single paragraph of it becomes several.
 */
export function leastFates(
  texts: readonly string[],
  next: readonly string[],
  rows: readonly TableRow[],
  blocks?: Blocks,
  kept?: Kept,
): Fate[] | null {
  const isAboveBreak = (i: number) => blocks?.broken.has(i) ?? false
  const isInBroken = (i: number) => isAboveBreak(i) || isAboveBreak(i - 1)
  const rowOf = new Map(rows.flatMap(row => texts.slice(row.start, row.end).map((_, i) => [row.start + i, row])))
  let [start, end] = [0, texts.length]
  const more = next.length - end
  while (texts.length - end < (kept?.below ?? 0) && end + more > 0 && texts[end - 1] === next[end + more - 1]) end--
  while (start < Math.min(end, end + more) && texts[start] === next[start]) start++
  while (end > start && end + more > start && texts[end - 1] === next[end + more - 1]) end--
  if (blocks) {
    // Lines that only come may stand in a cell.
    const isTouched = (row: TableRow) =>
      row.start < end && row.end > start && (start < end || more % (row.end - row.start) === 0)
    const beside = texts.slice(start, end).filter((text, i) => text.trim() && !rowOf.has(start + i))
    const said = beside.filter(saysMuch).join('\n')
    const isOther = said && !isLike(said, next.slice(start, end + more).join('\n'))
    const hasBroken = texts.slice(start, end).some((_, i) => isInBroken(start + i))
    if (isOther || (!hasBroken && beside.length < 2 && !rows.some(isTouched))) return null
  }
  const [first, last] = [rowOf.get(start), rowOf.get(end - 1)]
  start = first?.start ?? start
  end = Math.max(end, last?.end ?? 0)
  const nextEnd = end + more
  const width = nextEnd - start + 1
  if ((end - start) * width > mostPairs) return null

  const [before, after] = [texts.slice(start, end).map(wordsLike), next.slice(start, nextEnd).map(wordsLike)]
  const difference = (i: number, j: number) => {
    if (texts[i] === next[j]) return 0
    const [one, other] = [before[i - start] ?? new Set(), after[j - start] ?? new Set()]
    const shared = [...one].filter(word => other.has(word)).length
    const isSameKind = kindOf(texts[i] ?? '') === kindOf(next[j] ?? '') || (rowOf.has(i) && !isInBroken(i))
    return 1 - (0.9 * shared) / Math.max(Math.min(one.size, other.size), 1) + (isSameKind ? 0 : otherKind)
  }
  const steps = new Map<number, Step>()
  const stepAt = (i: number, j: number) => steps.get((i - start) * width + j - start) ?? [0, 0, Infinity]
  for (let i = end; i >= start; i--) {
    const [row, above] = [rowOf.get(i), rowOf.get(i - 1)]
    const isInRow = row !== undefined && row === above
    const cells = isInRow ? 0 : above?.cells || row?.cells || 0
    const isInTable = above && (row || i === texts.length)
    for (let j = nextEnd; j >= start; j--) {
      let best: Step = [0, 0, i === end && j === nextEnd ? 0 : Infinity]
      const take = (gone: number, come: number, own: number) => {
        const cost = i + gone > end || j + come > nextEnd ? Infinity : own + stepAt(i + gone, j + come)[2]
        if (cost < best[2] - 1e-9) best = [gone, come, cost] // sums of the same costs may differ a little
      }
      if (i < end && j < nextEnd) take(1, 1, difference(i, j))
      if (row?.start === i) take(row.end - i, 0, gap * (row.end - i))
      if (cells > 0) take(0, cells, gap * cells)
      take(1, 0, gap + (isInBroken(i) ? -brokenLine : row ? brokenRow : 0))
      const isMoreOfBroken = isAboveBreak(i - 1) && kindOf(next[j] ?? '') === kindOf(texts[i - 1] ?? '')
      take(0, 1, gap + (isMoreOfBroken ? -brokenLine : isInTable || isAboveBreak(i - 1) ? brokenRow : 0))
      steps.set((i - start) * width + j - start, best)
    }
  }

  const fates: Fate[] = texts.map((text, i) => ({
    next: i < start || i >= end ? text : undefined,
    above: [],
    added: [],
  }))
  for (let [i, j] = [start, start]; i < end || j < nextEnd; ) {
    const [gone, come] = stepAt(i, j)
    const [fate, above] = [fates[i], fates[i - 1]]
    // A table takes whole rows. Other lines belong to the text beside it.
    const isOfAbove = come > 1 ? rowOf.get(i - 1)?.cells : !rowOf.has(i - 1) || rowOf.has(i)
    if (gone > 0 && come > 0 && fate) fate.next = next[j]
    else if (above && (isOfAbove || !fate)) above.added.push(...next.slice(j, j + come))
    else fate?.above.push(...next.slice(j, j + come))
    i += gone
    j += come
  }
  return fates
}
