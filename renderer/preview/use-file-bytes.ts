import { useEffect, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { cleanIpcError, ipcClient } from '../state'

/** Null while the file is read. */
export type ReadResult = { bytes: Uint8Array } | { error: string } | null

/** Reads a file, and again whenever it is another one. Without an address nothing is read. */
export function useFileBytes(address: string): ReadResult {
  const [read, setRead] = useState<{ address: string; result: ReadResult }>({ address, result: null })
  useEffect(() => {
    if (!address) return
    let wanted = true
    const take = (result: ReadResult) => wanted && setRead({ address, result })
    ipcClient.readFile(address).then(
      bytes => take(bytes ? { bytes } : { error: translate('文件不存在或已被移动') }),
      error => take({ error: cleanIpcError(error) }),
    )
    return () => {
      wanted = false
    }
  }, [address])
  return read.address === address ? read.result : null
}
