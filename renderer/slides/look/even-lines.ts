import { sum } from '../layouts/pieces/geometry'

interface Way {
  cost: number
  starts: number[]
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
  const wayOf = (width: number): Way => ({ cost: width > most ? Infinity : width ** 2, starts: [] })
  // For each phrase the best way to set all from there on, in one line, in two …
  let ways = widths.map((_, i) => wayOf(sum(widths.slice(i))))
  for (let count = 2; count <= lines; count++) {
    const shorter = ways
    ways = widths.map((_, i) => {
      const tried = shorter.slice(i + 1).map((rest, j): Way => {
        const next = i + 1 + j
        const first = wayOf(sum(widths.slice(i, next)))
        return { cost: first.cost + rest.cost + usual * against(next), starts: [next, ...rest.starts] }
      })
      // Of two that are as good, the line above is the longer one.
      const isBetter = (one: Way, best: Way) => one.cost < Infinity && one.cost <= best.cost + usual / 1000
      return tried.reduce((best, one) => (isBetter(one, best) ? one : best), { cost: Infinity, starts: [] })
    })
  }
  const [best] = ways
  return best && best.cost < Infinity ? best.starts : undefined
}
