import { type RefObject, useEffect, useState } from 'react'
import { everyWhileSeen } from '../../kit/every-while-seen'

/** Where to look, as parts of the width and the height. */
const points = [
  [0.5, 0.5],
  [0.08, 0.06],
  [0.92, 0.06],
  [0.08, 0.94],
  [0.92, 0.94],
  [0.5, 0.12],
  [0.5, 0.9],
] as const

/** Whether a menu, a dialog or anything else lies over the element, or its window is hidden. */
export function useCovered(element: RefObject<HTMLElement | null>): boolean {
  const [covered, setCovered] = useState(false)
  useEffect(() => {
    let frame = 0
    const look = () => {
      frame = 0
      const answer = document.hidden || (element.current && isCovered(element.current))
      if (answer !== null) setCovered(answer)
    }
    const lookSoon = () => {
      frame ||= requestAnimationFrame(look)
    }
    const observer = new MutationObserver(lookSoon)
    observer.observe(document.body, { subtree: true, childList: true, attributeFilter: ['class', 'open'] })
    window.addEventListener('resize', lookSoon)
    const stopLooking = everyWhileSeen(400, look) // what slides in changes nothing in the tree
    look()
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', lookSoon)
      stopLooking()
      cancelAnimationFrame(frame)
    }
  }, [element])
  return covered
}

/** Null while the element is too small to tell. */
function isCovered(element: HTMLElement): boolean | null {
  const { x, y, width, height } = element.getBoundingClientRect()
  if (width < 8 || height < 8) return null
  return points.some(([across, down]) => {
    const top = document.elementFromPoint(x + width * across, y + height * down)
    return top !== null && !element.contains(top)
  })
}
