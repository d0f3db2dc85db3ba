import { useRef, useState } from 'react'
import { cleanIpcError } from '../state'

/** Work that the user starts and waits for: one piece at a time, and why the last one failed. */
export interface Action {
  busy: boolean
  /** Empty when there is none. */
  error: string
  setError(error: string): void
  /** Does nothing while it is busy. Never rejects. */
  run(work: () => Promise<unknown>): Promise<void>
}

/** Without a line for the error on the screen, pass `showFailure`. */
export function useAction(onFailure?: (message: string) => void): Action {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const running = useRef(false) // a second press can come before the page is drawn again

  async function run(work: () => Promise<unknown>): Promise<void> {
    if (running.current) return
    running.current = true
    setBusy(true)
    setError('')
    try {
      await work()
    } catch (failure) {
      setError(cleanIpcError(failure))
      onFailure?.(cleanIpcError(failure))
    } finally {
      running.current = false
      setBusy(false)
    }
  }
  return { busy, error, setError, run }
}

/** A test that a button starts. Each start takes the last result away. */
export function useTrial<Result>(test: () => Promise<Result>) {
  const [result, setResult] = useState<Result>()
  const { busy, error, run } = useAction()
  const start = () =>
    run(async () => {
      setResult(undefined)
      setResult(await test())
    })
  return { result, busy, error, start }
}
