/** Neighbouring lines with the same fate. */
export interface LineRun {
  t: ' ' | '-' | '+'
  count: number
}

/** Line pairs that are compared with each other at most. More would take time that the user feels. */
const mostPairs = 2_500_000

/** How one list of lines becomes another, from the first to the last line. What is removed comes before what is added. */
export function lineRuns(before: readonly string[], after: readonly string[]): LineRun[] {
  const comparison = new Comparison()
  comparison.compare(before, after)
  return comparison.runs
}

/** An amount or a date is one word. Chinese is written without spaces: each of its letters counts as a word, also behind a number. */
export const wordsOf = (text: string) =>
  text.match(/\d+(?:[-.,:/年月]\d+)+日?|\p{Script=Han}|(?:(?!\p{Script=Han})[\p{L}\p{M}\p{N}])+|./gsu) ?? []

class Comparison {
  readonly runs: LineRun[] = []
  /** Equal lines have the same number. */
  private readonly numbers = new Map<string, number>()

  /** Most of a long text lies before or after all changes, and needs no more than a look. */
  compare<Lines extends readonly string[] | Int32Array>(before: Lines, after: Lines): void {
    const shorter = Math.min(before.length, after.length)
    let start = 0
    while (start < shorter && before[start] === after[start]) start++
    let end = 0
    while (end < shorter - start && before[before.length - 1 - end] === after[after.length - 1 - end]) end++
    this.add(' ', start)
    this.compareMiddle(
      this.numbersOf(before.slice(start, before.length - end)),
      this.numbersOf(after.slice(start, after.length - end)),
    )
    this.add(' ', end)
  }

  private numbersOf(lines: readonly string[] | Int32Array): Int32Array {
    if (lines instanceof Int32Array) return lines
    const numbered = new Int32Array(lines.length)
    for (const [i, line] of lines.entries()) {
      const known = this.numbers.get(line)
      numbered[i] = known ?? this.numbers.size
      if (known === undefined) this.numbers.set(line, this.numbers.size)
    }
    return numbered
  }

  private add(t: LineRun['t'], count: number): void {
    const last = this.runs.at(-1)
    if (last?.t === t) last.count += count
    else if (count > 0) this.runs.push({ t, count })
  }

  /** Where there are too many pairs, the lines that stand once in both lists cut them into parts. */
  private compareMiddle(before: Int32Array, after: Int32Array): void {
    if (before.length * after.length <= mostPairs) {
      this.compareAllPairs(before, after)
      return
    }
    const common = this.commonLines(before, after)
    if (common.length === 0) {
      this.add('-', before.length)
      this.add('+', after.length)
      return
    }
    let [i, j] = [0, 0]
    for (const [nextI, nextJ] of common) {
      for (; i < nextI && j < nextJ && before[i] === after[j]; i++, j++) this.add(' ', 1)
      if (nextI > i || nextJ > j) this.compare(before.subarray(i, nextI), after.subarray(j, nextJ))
      this.add(' ', 1)
      i = nextI + 1
      j = nextJ + 1
    }
    this.compare(before.subarray(i), after.subarray(j))
  }

  /** Keeps as many lines as possible: their number is worked out for every pair of rests. */
  private compareAllPairs(before: Int32Array, after: Int32Array): void {
    const width = after.length + 1
    const kept = new Uint16Array((before.length + 1) * width) // never above the root of `mostPairs`
    const keptFrom = (i: number, j: number) => kept[i * width + j] as number
    for (let i = before.length - 1; i >= 0; i--) {
      let [right, diagonal] = [0, 0]
      for (let j = after.length - 1; j >= 0; j--) {
        const below = keptFrom(i + 1, j)
        right = before[i] === after[j] ? diagonal + 1 : Math.max(below, right)
        kept[i * width + j] = right
        diagonal = below
      }
    }
    for (let i = 0, j = 0; i < before.length || j < after.length; ) {
      if (i < before.length && before[i] === after[j]) {
        this.add(' ', 1)
        i++
        j++
      } else if (j === after.length || (i < before.length && keptFrom(i + 1, j) >= keptFrom(i, j + 1))) {
        this.add('-', 1)
        i++
      } else {
        this.add('+', 1)
        j++
      }
    }
  }

  /** Places of lines that stand once in each list, as many as follow each other in the same order in both. */
  private commonLines(before: Int32Array, after: Int32Array): [number, number][] {
    const [places, placesAfter] = [this.singlePlaces(before), this.singlePlaces(after)]
    const pairs: [number, number][] = []
    for (const [j, line] of after.entries()) {
      const i = places[line] as number
      if (i >= 0 && placesAfter[line] === j) pairs.push([i, j])
    }
    return longestRise(pairs)
  }

  /** By line number; negative where a line is missing or repeated. */
  private singlePlaces(lines: Int32Array): Int32Array {
    const places = new Int32Array(this.numbers.size).fill(-1)
    for (const [i, line] of lines.entries()) places[line] = places[line] === -1 ? i : -2
    return places
  }
}

/** The most pairs whose first numbers rise. */
function longestRise(pairs: [number, number][]): [number, number][] {
  /** Of all rows of one length the last pair of the one that ends lowest. */
  const ends: number[] = []
  const previous = new Int32Array(pairs.length)
  const firstOf = (index: number | undefined) => pairs[index as number]?.[0] as number
  for (const [index, [first]] of pairs.entries()) {
    const isHighest = ends.length === 0 || firstOf(ends.at(-1)) < first // nearly always
    let [low, high] = [isHighest ? ends.length : 0, ends.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (firstOf(ends[middle]) < first) low = middle + 1
      else high = middle
    }
    previous[index] = ends[low - 1] ?? -1
    ends[low] = index
  }
  const row: [number, number][] = []
  for (let index = ends.at(-1) ?? -1; index >= 0; index = previous[index] as number) {
    row.push(pairs[index] as [number, number])
  }
  return row.reverse()
}
