import { useEffect, useEffectEvent, useState } from 'react'
import { cleanIpcError } from '../../state'

/** What a screen shows of the service. A load that fails leaves what was there. */
export interface Loaded<Value> {
  /** Null until the first answer. */
  value: Value | null
  /** Why the last load failed. */
  error: string
  reload(): void
  /** For what the screen learns in other ways. */
  change(changed: (value: Value) => Value): void
}

/** Loads at once, and again whenever `key` changes. Only the newest request counts. */
export function useLoaded<Value>(load: () => Promise<Value>, key?: unknown): Loaded<Value> {
  const [value, setValue] = useState<Value | null>(null)
  const [error, setError] = useState('')
  const [round, setRound] = useState(0)
  const start = useEffectEvent(load)

  // biome-ignore lint/correctness/useExhaustiveDependencies: both only say when to load
  useEffect(() => {
    let newest = true
    setError('')
    start().then(
      answer => newest && setValue(answer),
      failure => newest && setError(cleanIpcError(failure)),
    )
    return () => {
      newest = false
    }
  }, [key, round])

  return {
    value,
    error,
    reload: () => setRound(count => count + 1),
    change: changed => setValue(old => old && changed(old)),
  }
}

/** The value, once it has stayed the same for a while. */
export function useSettled<Value>(value: Value, milliseconds: number): Value {
  const [settled, setSettled] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), milliseconds)
    return () => clearTimeout(timer)
  }, [value, milliseconds])
  return settled
}
