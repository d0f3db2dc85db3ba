/** A share in few characters, which never says "nothing" or "all" when a little is used or left. */
export function formatPercent(share: number): string {
  if (share === 0 || share >= 1) return `${Math.round(share * 100)}%`
  if (share >= 0.995) return '>99%'
  if (share < 0.001) return '<0.1%'
  const whole = share >= 0.1 && share < 0.99
  return `${(share * 100).toFixed(whole ? 0 : 1)}%`
}

/** When the user should know that a window is filling up. */
export function fullness(share: number): 'full' | 'high' | false {
  return share >= 0.9 ? 'full' : share >= 0.7 && 'high'
}
