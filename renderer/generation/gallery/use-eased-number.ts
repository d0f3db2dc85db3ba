/*
 * Moves a displayed number to its latest value over animation frames, fast at first and slower
 * towards the end. `shown` is the rounded number for rendering, `reached` the exact one from which
 * the next glide sets out.
 */
import { useEffect, useRef, useState } from 'react'
import { isReducedMotion } from '../../kit/motion/motion'

const glideMs = 900

/** A whole number that glides to each new value. Its first value it takes at once. */
export function useEasedNumber(value: number | undefined): number | undefined {
  const [shown, setShown] = useState(value && Math.round(value))
  const reached = useRef(value)
  useEffect(() => {
    const from = reached.current
    const show = (number: number | undefined) => {
      reached.current = number
      setShown(number && Math.round(number))
    }
    if (value === undefined || from === undefined || from === value || isReducedMotion()) return show(value)
    const start = performance.now()
    let frame = requestAnimationFrame(function step() {
      const share = Math.min(1, (performance.now() - start) / glideMs)
      // Halfway from 20 to 60 the factor is 1 - 0.5³ = 0.875, which gives 55.
      show(from + (value - from) * (1 - (1 - share) ** 3))
      if (share < 1) frame = requestAnimationFrame(step)
    })
    // A new value in mid-glide cancels the pending frame, so two glides never write at once.
    return () => cancelAnimationFrame(frame)
  }, [value])
  return shown
}
