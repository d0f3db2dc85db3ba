import { type RefObject, useEffect, useEffectEvent } from 'react'

/**
 * Who opens the panel by key goes on inside it. When it closes, the focus goes back to where it was. A panel that opens
 * by itself takes nothing.
 */
export function useFocusTravel(panel: RefObject<HTMLElement | null>, open: boolean, byUser: boolean): void {
  const takes = useEffectEvent((opener: Element | null) => byUser && opener?.matches('button:focus-visible') === true)
  useEffect(() => {
    const box = panel.current
    const opener = document.activeElement
    if (!open || !box) return
    if (takes(opener)) box.focus({ preventScroll: true })
    return () => {
      if (box.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    }
  }, [open, panel])
}
