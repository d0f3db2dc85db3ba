import { sum } from '../layouts/pieces/geometry'

interface Costs {
  /** Of a line with the pieces from one to before another; Infinity when it is too long. */
  line(from: number, to: number): number
  /** Of beginning one of the further lines with a piece. */
  start(piece: number): number
  /** By how much a way may be worse, if the line above is then the longer one. */
  slack?: number
}

interface Way {
  cost: number
  starts: number[]
}

/** Which of so many pieces begin the further lines, where that costs least. The cost is Infinity when they don't fit. */
export function bestLines(pieces: number, lines: number, { line, start, slack = 0 }: Costs): Way {
  // For each piece the best way to set all from there on, in one line, in two …
  let ways = Array.from({ length: pieces }, (_, i): Way => ({ cost: line(i, pieces), starts: [] }))
  for (let count = 2; count <= lines; count++) {
    const shorter = ways
    ways = shorter.map((_, i) => {
      let best: Way = { cost: Infinity, starts: [] }
      for (const [next, rest] of shorter.entries()) {
        if (next <= i) continue
        const first = line(i, next)
        if (first === Infinity) break
        const cost = first + start(next) + rest.cost
        if (cost < best.cost + slack) best = { cost, starts: [next, ...rest.starts] }
      }
      return best
    })
  }
  return ways[0] ?? { cost: Infinity, starts: [] }
}

/**
 * Which phrases begin the further lines, so that these differ least in length. Nothing where one is too long. `against`
 * says how bad it is to begin a line with a phrase: 0.1 is as bad as lines a quarter longer and shorter than others.
 */
export function evenest(
  widths: number[],
  lines: number,
  most: number,
  against: (phrase: number) => number = () => 0,
): number[] | undefined {
  const usual = (sum(widths) / lines) ** 2
  const { cost, starts } = bestLines(widths.length, lines, {
    line(from, to) {
      const width = sum(widths.slice(from, to))
      return width > most ? Infinity : width ** 2
    },
    start: phrase => usual * against(phrase),
    slack: usual / 1000,
  })
  return cost < Infinity ? starts : undefined
}
