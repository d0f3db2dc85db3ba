import { fileFacts } from '../../shared/formats/file-kinds'
import { isGitsOwn, mayHoldSecrets } from './paths'

/** The first line of a private key, as ssh, PuTTY and Google's services write it. */
const firstLine = /^\W*(?:BEGIN [\w ]*PRIVATE KEY|PuTTY-User-Key-File|type\W+service_account)/

/** How much of a file tells whether it is a private key. */
export const keyStart = 200

/** Whether a file holds keys or passwords, by where it really lies and how it begins. */
export function holdsKeys(place: string, bytes: Uint8Array): boolean {
  const start = Buffer.from(bytes.subarray(0, keyStart)).toString('latin1').replaceAll('\0', '') // of UTF-16
  const isMedium = /image|photo|video|audio/.test(fileFacts(place)?.holds ?? '') // "secret.jpg"
  return firstLine.test(start) || isGitsOwn(place) || (mayHoldSecrets(place) && !isMedium)
}
