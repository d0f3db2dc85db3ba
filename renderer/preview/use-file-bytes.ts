import { translate } from '../../shared/texts/translate'
import { useLoaded } from '../content/use-loaded'
import { cleanIpcError, ipcClient } from '../state'

/** Null while the file is read. */
type ReadResult = { bytes: Uint8Array } | { error: string } | null

/** Reads a file, and again whenever it is another one. Without an address nothing is read. */
export function useFileBytes(address: string): ReadResult {
  const load = async () => ({ address, result: address ? await readBytes(address) : null })
  const read = useLoaded(load, address).value
  return read?.address === address ? read.result : null
}

function readBytes(address: string): Promise<ReadResult> {
  return ipcClient.readFile(address).then(
    bytes => (bytes ? { bytes } : { error: translate('文件不存在或已被移动') }),
    error => ({ error: cleanIpcError(error) }),
  )
}
