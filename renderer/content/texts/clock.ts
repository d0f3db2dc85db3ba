import { useEffect, useState } from 'react'

/** The time, for a view that counts seconds while it is enabled. */
export function useClock(enabled: boolean, interval = 1000): number {
  const [, tick] = useState(0)
  useEffect(() => {
    if (!enabled) return
    const timer = setInterval(() => tick(count => count + 1), interval)
    return () => clearInterval(timer)
  }, [enabled, interval])
  return Date.now()
}

/** Made just now, so that it may come in with an animation. */
export function isFresh(time: number): boolean {
  return Date.now() - time < 1500
}
