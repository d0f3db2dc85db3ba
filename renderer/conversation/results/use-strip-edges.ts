import { useEffect, useRef, useState } from 'react'

/**
 * For a strip that scrolls sideways: "l" and "r" name the ends where more lies. A wheel moves the strip as far as it goes,
 * then the page.
 */
export function useStripEdges(items: number) {
  const strip = useRef<HTMLDivElement>(null)
  const [edges, setEdges] = useState('')
  // biome-ignore lint/correctness/useExhaustiveDependencies: other items need another room
  useEffect(() => {
    const { current } = strip
    if (!current) return
    const controller = new AbortController()
    const { signal } = controller
    const rest = () => current.scrollWidth - current.clientWidth - current.scrollLeft
    const measure = () => setEdges((current.scrollLeft > 2 ? 'l' : '') + (rest() > 2 ? 'r' : ''))
    const turn = (event: WheelEvent) => {
      const { deltaX, deltaY } = event
      const room = deltaY > 0 ? rest() : current.scrollLeft
      if (Math.abs(deltaY) <= Math.abs(deltaX) || room <= 1) return
      event.preventDefault()
      current.scrollLeft += deltaY
    }
    measure()
    current.addEventListener('scroll', measure, { passive: true, signal })
    current.addEventListener('wheel', turn, { passive: false, signal })
    const sizes = new ResizeObserver(measure)
    sizes.observe(current)
    signal.addEventListener('abort', () => sizes.disconnect())
    return () => controller.abort()
  }, [items])
  return [strip, edges] as const
}
