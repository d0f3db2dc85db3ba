import { useEffect, useState } from 'react'
import type { SttState } from '../../../shared/speech/offline-models'
import { ipcClient, showFailure } from '../../state'

/** The offline recogniser and its models. Null until the main process has answered. */
export function useSpeechState(): SttState | null {
  const [state, setState] = useState<SttState | null>(null)
  useEffect(() => {
    ipcClient.sttState().then(first => setState(newer => newer ?? first), showFailure)
    return ipcClient.onSttChanged(setState)
  }, [])
  return state
}
