import { useEffect, useEffectEvent, useState } from 'react'
import { cleanIpcError } from '../state'

/** What a screen has asked the main process for. A load that fails leaves what was there. */
export interface Loaded<Value> {
  /** Undefined until the first answer. */
  value: Value | undefined
  /** Why the last load failed. */
  error: string
  reload(): void
  /** Takes in what the screen learns in other ways. */
  change(changed: (value: Value) => Value): void
}

/** Loads at once, and again whenever one of the `keys` changes. Only the newest request counts. */
export function useLoaded<Value>(load: () => Promise<Value>, ...keys: unknown[]): Loaded<Value> {
  const [value, setValue] = useState<Value>()
  const [error, setError] = useState('')
  const [round, setRound] = useState(0)
  const start = useEffectEvent(load)

  // biome-ignore lint/correctness/useExhaustiveDependencies: they only say when to load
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
  }, [round, ...keys])

  return {
    value,
    error,
    reload: () => setRound(count => count + 1),
    change: changed => setValue(old => old && changed(old)),
  }
}
