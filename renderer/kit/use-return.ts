import { useEffect, useEffectEvent } from 'react'

/** Hears when the user comes back to the window, maybe from editing the files that it shows. */
export function useReturn(onReturn: () => void): void {
  const hear = useEffectEvent(onReturn)
  useEffect(() => {
    const listener = () => hear()
    window.addEventListener('focus', listener)
    return () => window.removeEventListener('focus', listener)
  }, [])
}
