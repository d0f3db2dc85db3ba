import { useEffect, useEffectEvent } from 'react'

interface WindowKeysOptions {
  enabled?: boolean
  /** Before whatever has the focus gets the key. */
  capture?: boolean
}

/** Hears the keys that are pressed anywhere in the window, for as long as the component is drawn. */
export function useWindowKeys(
  onKeyDown: (event: KeyboardEvent) => void,
  { enabled = true, capture = false }: WindowKeysOptions = {},
): void {
  const hear = useEffectEvent(onKeyDown)
  useEffect(() => {
    if (!enabled) return
    const listener = (event: KeyboardEvent) => hear(event)
    window.addEventListener('keydown', listener, { capture })
    return () => window.removeEventListener('keydown', listener, { capture })
  }, [enabled, capture])
}
