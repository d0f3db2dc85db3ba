import { type RefObject, useEffect, useRef } from 'react'
import { scrollBehavior } from './motion/motion'

/** By then a block that unfolds has nearly its full height. */
const delay = 360

/** Brings an element into view when it is new, or when it opens, moving no more than it must. */
export function useScrollIntoView<Box extends HTMLElement = HTMLDivElement>(open = true): RefObject<Box | null> {
  const box = useRef<Box>(null)
  useEffect(() => {
    if (!open) return
    const timer = setTimeout(() => box.current?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() }), delay)
    return () => clearTimeout(timer)
  }, [open])
  return box
}
