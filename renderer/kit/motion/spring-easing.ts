/** A damped spring as a CSS easing, until it has all but come to rest. A smaller damping ratio swings further. */
export function makeSpringEasing(dampingRatio: number, samples = 60): string {
  const swing = Math.sqrt(1 - dampingRatio ** 2) / dampingRatio
  const stops = Array.from({ length: samples + 1 }, (_, i) => {
    if (i === samples) return '1'
    const decay = (i / samples) * 7
    const value = 1 - Math.exp(-decay) * (Math.cos(swing * decay) + Math.sin(swing * decay) / swing)
    return value.toFixed(4)
  })
  return `linear(${stops.join(', ')})`
}
