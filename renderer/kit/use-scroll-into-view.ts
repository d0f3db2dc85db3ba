import { type RefObject, useEffect, useRef } from 'react'
import { scrollBehavior } from './motion'

/** By then a block that unfolds has nearly its full height. */
const delay = 360

/** Brings a new element into view, moving no more than it must. */
export function useScrollIntoView<Box extends HTMLElement = HTMLDivElement>(): RefObject<Box | null> {
  const box = useRef<Box>(null)
  useEffect(() => {
    const timer = setTimeout(() => box.current?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() }), delay)
    return () => clearTimeout(timer)
  }, [])
  return box
}
