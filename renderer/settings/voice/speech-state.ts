import { useEffect, useState } from 'react'
import type { SttState } from '../../../shared/speech/offline-models'
import { cleanIpcError, ipcClient, showToast } from '../../state'

/** The offline recogniser and its models. Null until the main process has answered. */
export function useSpeechState(): SttState | null {
  const [state, setState] = useState<SttState | null>(null)
  useEffect(() => {
    ipcClient.sttState().then(first => setState(newer => newer ?? first), tellOfFailure)
    return ipcClient.onSttChanged(setState)
  }, [])
  return state
}

/** Something that takes a while, and whether it runs. Its failure is shown as a toast. */
export function useAction(action: () => Promise<unknown>): [run: () => void, running: boolean] {
  const [running, setRunning] = useState(false)
  const run = () => {
    setRunning(true)
    void action()
      .catch(tellOfFailure)
      .finally(() => setRunning(false))
  }
  return [run, running]
}

function tellOfFailure(error: unknown): void {
  showToast(cleanIpcError(error), 'error')
}
