import { useEffect, useReducer, useRef, useState } from 'react'

/** Only a model that is stuck writes more, and nobody reads along. Every look at such a text takes milliseconds. */
const floodLength = 300_000
const floodStepMs = 400

/** A flood as it was a moment ago; any other text as it is. */
export function useSlowedFlood(text: string, streaming: boolean): string {
  const floods = streaming && text.length > floodLength
  const [latest] = useState({ text, taken: text })
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  latest.text = text
  if (!floods) latest.taken = text
  useEffect(() => {
    if (!floods) return
    const timer = setInterval(() => {
      latest.taken = latest.text
      redraw()
    }, floodStepMs)
    return () => clearInterval(timer)
  }, [floods, latest])
  return latest.taken
}

/**
 * The text to show now. Answers arrive in bursts; what is shown runs after them at an even pace and never far behind.
 */
export function useSmoothReveal(text: string, streaming: boolean): string {
  const [shown, setShown] = useState(text)
  const latest = useRef({ text, streaming, shown, frame: 0 })

  useEffect(() => {
    const run = latest.current
    run.text = text
    run.streaming = streaming
    if (text.length > floodLength || !text.startsWith(run.shown)) {
      cancelAnimationFrame(run.frame)
      run.frame = 0
      show(text) // a flood, replaced or taken back: nothing to run after
    }
    if (run.frame !== 0 || run.shown.length === text.length) return
    let before = performance.now()
    run.frame = requestAnimationFrame(step)

    function step(now: number) {
      show(run.text.slice(0, revealStep(run.text, run.shown.length, now - before, run.streaming)))
      before = now
      run.frame = run.shown.length < run.text.length ? requestAnimationFrame(step) : 0
    }
    function show(next: string) {
      run.shown = next
      setShown(next)
    }
  }, [text, streaming])

  useEffect(() => {
    const run = latest.current
    return () => cancelAnimationFrame(run.frame)
  }, [])

  return text.length <= floodLength && text.startsWith(shown) ? shown : text
}

/** How much of the text is shown after some more milliseconds. */
export function revealStep(text: string, shown: number, elapsed: number, streaming: boolean): number {
  const ms = Math.min(Math.max(elapsed, 1), 64)
  const share = 1 - Math.exp(-ms / (streaming ? 120 : 40))
  const least = (ms / 16.7) * (streaming ? 1.5 : 8)
  const next = Math.min(shown + Math.ceil(Math.max((text.length - shown) * share, least)), text.length)
  return next < text.length && isFirstHalf(text.charCodeAt(next - 1)) ? next + 1 : next
}

/** Characters outside the basic plane take two units, of which one alone shows as a box. */
function isFirstHalf(unit: number): boolean {
  return unit >= 0xd800 && unit < 0xdc00
}
