import { useRef, useState } from 'react'
import { cleanIpcError, showToast } from '../../state'

/** What a button asks of the service: one request at a time, and why the last one failed. */
export interface Action {
  busy: boolean
  /** Empty when there is none. */
  error: string
  setError(error: string): void
  /** Does nothing while it is busy. Never rejects. */
  run(work: () => Promise<unknown>): Promise<void>
}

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

/** For actions that have no line for their failure. */
export function toastFailure(message: string): void {
  showToast(message, 'error')
}
