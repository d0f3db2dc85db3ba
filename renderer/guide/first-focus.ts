import { useEffect, useRef } from 'react'

/** Gives a field the focus once the window has come to rest, without moving anything. */
export function useFirstFocus() {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    const timer = setTimeout(() => field.current?.focus({ preventScroll: true }), 420)
    return () => clearTimeout(timer)
  }, [])
  return field
}
