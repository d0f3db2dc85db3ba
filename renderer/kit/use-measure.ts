import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** One of an element's sizes, followed as it changes; 0 until it has been measured. */
export function useMeasure(size: 'clientWidth' | 'offsetHeight'): [RefObject<HTMLDivElement | null>, number] {
  const element = useRef<HTMLDivElement>(null)
  const [measured, setMeasured] = useState(0)
  useLayoutEffect(() => {
    const { current } = element
    if (!current) return
    const measure = () => setMeasured(current[size])
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(current)
    return () => observer.disconnect()
  }, [size])
  return [element, measured]
}
