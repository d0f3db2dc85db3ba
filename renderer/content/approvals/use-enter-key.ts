import { useEffect, useEffectEvent } from 'react'

/**
 * Enter allows what stands lowest in the window, and never while the user writes or has something else open. A key that
 * is held down allows one thing only.
 */
export function useEnterKey(card: { current: HTMLElement | null }, allow: () => void): void {
  const onEnter = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.repeat || event.defaultPrevented || event.isComposing) return
    const focused = document.activeElement
    if (focused && focused !== document.body && (focused.matches('button') || !focused.closest('.approve'))) return
    if (document.querySelector('.modal-root, .popover')) return
    if ([...document.querySelectorAll('.approve')].at(-1) !== card.current) return
    event.preventDefault()
    allow()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onEnter(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])
}
