import { useLayoutEffect, useRef, useState } from 'react'

/** An element's inner width, followed as it changes; 0 until it has been measured. */
export function useElementWidth<Kind extends HTMLElement>() {
  const element = useRef<Kind>(null)
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const { current } = element
    if (!current) return
    const measure = () => setWidth(current.clientWidth)
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(current)
    return () => sizes.disconnect()
  }, [])
  return [element, width] as const
}
