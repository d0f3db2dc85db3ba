import { fileFacts } from '../../shared/formats/file-kinds'
import { looksBinary } from '../../shared/formats/older-encoding'
import { realPathOf } from '../shell/disk/folders'
import { isFile, startOfFile } from '../shell/disk/look'
import { isGitsOwn, mayHoldSecrets } from './paths'

/** The first line of a private key, as ssh, PuTTY and Google's services write it. */
const firstLine = /^\W*(?:BEGIN [\w ]*PRIVATE KEY|PuTTY-User-Key-File|type\W+service_account)/

/** How much of a file tells whether it is a private key. */
export const keyStart = 200

/** Whether a file holds keys or passwords, by where it really lies and how it begins. */
export function holdsKeys(place: string, bytes: Uint8Array): boolean {
  const start = Buffer.from(bytes.subarray(0, keyStart)).toString('latin1').replaceAll('\0', '') // of UTF-16
  const isMedium = looksBinary(bytes) && /image|photo|video|audio/.test(fileFacts(place)?.holds ?? '') // "secret.jpg"
  return firstLine.test(start) || isGitsOwn(place) || (mayHoldSecrets(place) && !isMedium)
}

/** Whether a command that is given this path would read such a file, or one with such a name. */
export function leadsToKeys(path: string): boolean {
  return mayHoldSecrets(path) || (isFile(path) && holdsKeys(realPathOf(path), startOfFile(path, keyStart)))
}
