/** About five round values that reach from below `least` to above `most`. Bars stand on zero; lines get some air. */
export function niceTicks(least: number, most: number, fromZero: boolean, isWhole = false): number[] {
  let low = fromZero ? Math.min(0, least) : least
  let high = fromZero ? Math.max(0, most) : most
  if (!(high - low > Math.abs(low) * 1e-9)) high = low + (Math.abs(low) || 1)
  const air = fromZero ? 0 : (high - low) * 0.04
  // Values that stay on one side of zero need no axis on the other.
  low = low < 0 ? low - air : Math.max(0, low - air)
  high = high > 0 ? high + air : Math.min(0, high + air)
  const rough = (high - low) / 5
  const power = 10 ** Math.floor(Math.log10(rough))
  const isFine = (step: number) => step >= rough * 0.999 && (!isWhole || Number.isInteger(step))
  const step = [1, 2, 2.5, 5].map(factor => factor * power).find(isFine) ?? 10 * power
  const first = Math.floor(low / step + 1e-9)
  const count = Math.ceil(high / step - 0.001) - first + 1
  // Without the dust that multiplying fractions leaves.
  return Array.from({ length: count || 0 }, (_, i) => Number(((first + i) * step).toPrecision(12)))
}
