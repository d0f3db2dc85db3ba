import koffi from 'koffi'
import { bytesAt, type Handle, kernel, library, sure } from './library'

koffi.struct('DATA_BLOB', { count: 'uint32', bytes: 'uint8 *' })
koffi.struct('DATA_BLOB_OUT', { count: 'uint32', bytes: 'intptr' })
interface Blob {
  count: number
  bytes: Handle
}
type Change = (
  from: object,
  name: null,
  salt: null,
  unused: null,
  ask: null,
  flags: number,
  to: Partial<Blob>,
) => boolean
const crypt = library('crypt32.dll')
const [protect, unprotect] = ['CryptProtectData', 'CryptUnprotectData'].map(name =>
  crypt<Change>(
    `bool ${name}(DATA_BLOB *from, void *name, void *salt, void *unused, void *ask, uint32 flags, _Out_ DATA_BLOB_OUT *to)`,
  ),
)
const LocalFree = kernel<(memory: Handle) => Handle>('intptr LocalFree(intptr memory)')

const neverAsk = 1
function changed(change: Change | undefined, bytes: Uint8Array): Buffer {
  const to: Partial<Blob> = {}
  sure(change?.({ count: bytes.length, bytes }, null, null, null, null, neverAsk, to))
  const { bytes: memory = 0, count = 0 } = to
  const copy = bytesAt(memory, count)
  LocalFree(memory)
  return copy
}

/** Bytes that only this user of Windows can read again. */
export const seal = (bytes: Uint8Array): Buffer => changed(protect, bytes)
export const unseal = (bytes: Uint8Array): Buffer => changed(unprotect, bytes)
