/** About five round values that reach from below `least` to above `most`. Bars stand on zero; lines get some air. */
export function niceTicks(least: number, most: number, fromZero: boolean): number[] {
  let low = fromZero ? Math.min(0, least) : least
  let high = fromZero ? Math.max(0, most) : most
  if (!(high - low > Math.abs(low) * 1e-9)) high = low + (Math.abs(low) || 1)
  const air = fromZero ? 0 : (high - low) * 0.04
  low -= air
  high += air
  const rough = (high - low) / 5
  const power = 10 ** Math.floor(Math.log10(rough))
  const step = power * ([1, 2, 2.5, 5].find(factor => factor * power >= rough * 0.999) ?? 10)
  const first = Math.floor(low / step + 1e-9)
  const count = Math.ceil(high / step - 0.001) - first + 1
  return Array.from({ length: count || 0 }, (_, i) => tidy((first + i) * step))
}

/** Without the dust that multiplying fractions leaves. */
export function tidy(value: number): number {
  return Number(value.toPrecision(12))
}
