import { useEffect, useRef, useState } from 'react'

/** True as soon as the flag is, and for a while after it turned false: a view stays drawn while it plays its exit. */
export function useLinger(flag: boolean, milliseconds = 200): boolean {
  const [late, setLate] = useState(flag)
  useEffect(() => {
    if (flag) {
      setLate(true)
      return
    }
    if (!late) return // never set a timer for nothing: long lists have many of these
    const timer = setTimeout(() => setLate(false), milliseconds)
    return () => clearTimeout(timer)
  }, [flag, late, milliseconds])
  return flag || late
}

/** Keeps giving the last value for a while after it is gone: what folds away keeps its content. */
export function useLingerValue<Value>(value: Value | null | undefined, milliseconds = 480): Value | null {
  const last = useRef<Value>(null)
  const lingers = useLinger(value != null, milliseconds)
  useEffect(() => {
    if (value != null) last.current = value
  }, [value])
  return value ?? (lingers ? last.current : null)
}
