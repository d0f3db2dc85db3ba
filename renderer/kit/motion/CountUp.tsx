/*
 * Each new value or duration starts a run of animation frames from the place kept in `reached`;
 * the state only mirrors that place for drawing.
 */
import { useEffect, useRef, useState } from 'react'
import { formatInteger } from '../../../shared/basics/format'
import { isReducedMotion } from './motion'

interface CountUpProps {
  value: number
  format?(value: number): string
  /** In ms. */
  duration?: number
}

/** A number that runs to its value, from 0 at first and later from where it stands. */
export function CountUp({ value, format = formatInteger, duration = 1100 }: CountUpProps) {
  const [shown, setShown] = useState(0)
  const reached = useRef(0)

  useEffect(() => {
    const from = reached.current
    const start = performance.now()
    const step = (now: number) => {
      const share = isReducedMotion() ? 1 : Math.min(1, Math.max(0, now - start) / duration)
      // Fast at first, slow at the end: from 0 to 100, half the duration already gives 93.75.
      // Stored each frame, so an interrupted run hands its place to the next.
      reached.current = from + (value - from) * (1 - (1 - share) ** 4)
      setShown(reached.current)
      if (share < 1) frame = requestAnimationFrame(step)
    }
    let frame = requestAnimationFrame(step)
    return () => cancelAnimationFrame(frame)
  }, [value, duration])

  return format(shown)
}
