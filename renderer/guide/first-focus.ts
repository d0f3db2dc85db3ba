import { useEffect, useRef } from 'react'
import { introDoneEvent } from '../state'

/** Gives a field the focus once the window has come to rest, without moving anything. */
export function useFirstFocus() {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    const focus = () => field.current?.focus({ preventScroll: true })
    if (document.querySelector('.app-intro')) {
      window.addEventListener(introDoneEvent, focus, { once: true })
      return () => window.removeEventListener(introDoneEvent, focus)
    }
    const timer = setTimeout(focus, 420)
    return () => clearTimeout(timer)
  }, [])
  return field
}
