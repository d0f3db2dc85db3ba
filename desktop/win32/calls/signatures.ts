import koffi from 'koffi'
import { guid } from './com'
import { type Handle, library, sure, written } from './library'

koffi.struct('WINTRUST_FILE_INFO', { size: 'uint32', path: 'str16', file: 'intptr', subject: 'void *' })
koffi.struct('WINTRUST_DATA', {
  size: 'uint32',
  policy: 'void *',
  client: 'void *',
  ask: 'uint32',
  revoked: 'uint32',
  kind: 'uint32',
  file: 'WINTRUST_FILE_INFO *',
  step: 'uint32',
  state: 'intptr',
  address: 'void *',
  flags: 'uint32',
  use: 'uint32',
})
koffi.struct('CRYPT_PROVIDER_CERT', { size: 'uint32', certificate: 'intptr' })

const trust = library('wintrust.dll')
const WinVerifyTrust = trust<(window: Handle, policy: Buffer, data: object) => number>(
  'int32 WinVerifyTrust(intptr window, uint8 *policy, _Inout_ WINTRUST_DATA *data)',
)
const WTHelperProvDataFromStateData = trust<(state: Handle) => Handle>(
  'intptr WTHelperProvDataFromStateData(intptr state)',
)
const WTHelperGetProvSignerFromChain = trust<(data: Handle, index: number, counter: boolean, other: number) => Handle>(
  'intptr WTHelperGetProvSignerFromChain(intptr data, uint32 index, bool counter, uint32 other)',
)
const WTHelperGetProvCertFromChain = trust<(signer: Handle, index: number) => Handle>(
  'intptr WTHelperGetProvCertFromChain(intptr signer, uint32 index)',
)
const CertGetNameStringW = library('crypt32.dll')<
  (certificate: Handle, kind: number, flags: number, detail: null, name: Buffer, size: number) => number
>(
  'uint32 CertGetNameStringW(intptr certificate, uint32 kind, uint32 flags, void *detail, _Out_ uint8 *name, uint32 size)',
)

const signedPrograms = guid('00aac56b-cd44-11d0-8cc2-00c04fc295ee')
const [neverAsk, aFile, look, letGo] = [2, 1, 1, 2]
const shortName = 4

/** Whose signature a program bears, as their certificate names them. Empty unless Windows finds it valid. */
export function signerOf(path: string): string {
  const file = { size: koffi.sizeof('WINTRUST_FILE_INFO'), path, file: 0, subject: null }
  const none = { policy: null, client: null, revoked: 0, state: 0, address: null, flags: 0, use: 0 }
  const data = { ...none, size: koffi.sizeof('WINTRUST_DATA'), ask: neverAsk, kind: aFile, file, step: look }
  try {
    if (WinVerifyTrust(0, signedPrograms, data) !== 0) return ''
    const signer = sure(WTHelperGetProvSignerFromChain(WTHelperProvDataFromStateData(data.state), 0, false, 0))
    const { certificate } = koffi.decode(BigInt(sure(WTHelperGetProvCertFromChain(signer, 0))), 'CRYPT_PROVIDER_CERT')
    return written((name, size) => CertGetNameStringW(certificate, shortName, 0, null, name, size) - 1)
  } finally {
    WinVerifyTrust(0, signedPrograms, { ...data, step: letGo })
  }
}
