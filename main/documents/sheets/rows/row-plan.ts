/*
 * Traces every row of an edited table back to its old index. A line diff settles the unchanged
 * rows and splits the rest into gaps between them. Three passes, from surest to loosest, then use
 * up what is left: equal text in whichever gap, likeness inside one gap, and an equal first filled
 * cell in whichever gap. An old row that a pass has used leaves the gaps before the next pass, so
 * it is not given away twice.
 */
import { lineRuns } from '../../../../shared/edits/line-runs'

/** For each row, which of the old ones it was; -1 for a new one. */
export function originsOf(old: readonly string[], next: readonly string[]): number[] {
  const origins = next.map(() => -1)
  const gaps: { old: number[]; next: number[] }[] = [{ old: [], next: [] }]
  let [i, j] = [0, 0]
  for (const { t, count } of lineRuns(old, next)) {
    for (let step = 0; step < count; step++) {
      if (t === '-') gaps.at(-1)?.old.push(i++)
      else if (t === '+') gaps.at(-1)?.next.push(j++)
      else origins[j++] = i++
    }
    if (t === ' ') gaps.push({ old: [], next: [] })
  }
  // Gives each open row the first unused old row that `isSame` accepts, even from another gap.
  // Blank rows are passed over, or one blank would be matched with some unrelated other.
  const take = (isSame: (old: string, next: string) => boolean) => {
    const left = gaps.flatMap(gap => gap.old)
    for (const gap of gaps) {
      gap.next = gap.next.filter(place => {
        const text = next[place] ?? ''
        const found = text.trim() ? left.findIndex(from => isSame(old[from] ?? '', text)) : -1
        if (found < 0) return true
        const [from = -1] = left.splice(found, 1)
        origins[place] = from
        for (const other of gaps) other.old = other.old.filter(one => one !== from)
        return false
      })
    }
  }
  take((one, other) => one === other) // they were put in another order
  for (const gap of gaps) {
    for (const [from, place] of pairsIn(gap.old, gap.next, (a, b) => likeness(old[a] ?? '', next[b] ?? '')))
      origins[place] = from
    gap.next = gap.next.filter(place => origins[place] === -1)
    gap.old = gap.old.filter(from => !origins.includes(from))
  }
  take((one, other) => firstOf(one) !== '' && firstOf(one) === firstOf(other))
  return origins
}

const firstOf = (row: string) => row.split('\t').find(cell => cell.trim()) ?? ''

function likeness(one: string, other: string): number {
  // The first cell weighs 3, each other one 1, empty ones nothing: "Gas, 5, 10" against "Gas, 6,
  // 10" gives 3 + 0 + 1 = 4.
  const cells = other.split('\t')
  return one.split('\t').reduce((sum, cell, i) => sum + (cell && cell === cells[i] ? (i === 0 ? 3 : 1) : 0), 0)
}

/** More pairs take too long to compare: then rows of such a change are new. */
const mostPairs = 250_000

/** In their order, those that are most alike. Of equally many, each is what the one in its place was. */
function pairsIn(
  old: readonly number[],
  next: readonly number[],
  alike: (old: number, next: number) => number,
): [number, number][] {
  if (old.length === next.length) return old.map((from, i) => [from, next[i] ?? -1])
  if (old.length * next.length > mostPairs) return []
  const best = Array.from({ length: old.length + 1 }, () => new Int32Array(next.length + 1))
  const at = (i: number, j: number) => best[i]?.[j] ?? 0
  const score = (i: number, j: number) => alike(old[i] ?? -1, next[j] ?? -1)
  // Filled from the end, so that best[i][j] is the highest sum from i and j onward and the walk
  // below can go forward.
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = next.length - 1; j >= 0; j--) {
      const row = best[i]
      if (row) row[j] = Math.max(at(i + 1, j), at(i, j + 1), score(i, j) + at(i + 1, j + 1))
    }
  }
  const pairs: [number, number][] = []
  for (let [i, j] = [0, 0]; i < old.length && j < next.length; ) {
    const own = score(i, j)
    if (own > 0 && at(i, j) === own + at(i + 1, j + 1)) pairs.push([old[i++] ?? -1, next[j++] ?? -1])
    else if (at(i, j) === at(i + 1, j)) i++
    else j++
  }
  return pairs
}
