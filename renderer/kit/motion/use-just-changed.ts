import { useEffect, useState } from 'react'

/** True for a while after a value has changed, from the same drawing on; never for the value it begins with. */
export function useJustChanged(value: unknown, milliseconds: number): boolean {
  const [seen, setSeen] = useState({ value, changes: 0 })
  const [settled, setSettled] = useState(0)
  if (value !== seen.value) setSeen({ value, changes: seen.changes + 1 })
  const { changes } = seen
  useEffect(() => {
    if (changes === 0) return
    const timer = setTimeout(() => setSettled(changes), milliseconds)
    return () => clearTimeout(timer)
  }, [changes, milliseconds])
  return settled !== changes
}
