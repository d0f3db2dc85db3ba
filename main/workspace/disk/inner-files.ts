/** Files in archives and mails. What these unpack to only their makers know: it is done in a thread. */
import { extname } from 'node:path'
import { endingsOf, fileKind } from '../../../shared/formats/file-kinds'
import { type MailFile, readMail } from '../../../shared/mail/mail'
import { holdsKeys } from '../../safety'
import { fileInZip, filesInZip } from './zip-files'

export interface Found {
  bytes: Uint8Array
  /** In small letters, without the dot. */
  ext: string
}

export const found = (name: string, bytes: Uint8Array): Found => ({ bytes, ext: extname(name).slice(1).toLowerCase() })

/** An archive or a mail. */
interface Holder {
  moved: Uint8Array
  ext: string
}

interface InnerFile extends Found {
  /** It, or an archive on the way to it. */
  hasKeys: boolean
}

/** Where the names of archives and mails end in a path that goes on: "photos.zip/beach.jpg", "letter.eml/bill.pdf". */
export function endsOfHolders(path: string): number[] {
  return Array.from(path.matchAll(holder), ({ index, 0: ending }) => index + ending.length)
}

const holder = new RegExp(`\\.(?:${endingsOf('zip', 'mail').join('|')})(?=[#/\\\\])`, 'gi')

/** By its very name there, which never becomes a path. Null when there is none. */
export function innerFile({ moved, ext, path }: Holder & { path: string }): InnerFile | null {
  const outer = { bytes: moved, ext }
  const whole = fileIn(outer, path)
  if (whole) {
    const isAttached = isMail(path) && keysInside({ moved: whole.bytes, ext: whole.ext }) !== null
    return { ...whole, hasKeys: whole.hasKeys || isAttached }
  }
  for (const end of endsOfHolders(path)) {
    const next = fileIn(outer, path.slice(0, end))
    const inner = next && innerFile({ moved: next.bytes, ext: next.ext, path: path.slice(end + 1) })
    if (next) return inner && { ...inner, hasKeys: inner.hasKeys || next.hasKeys }
  }
  return null
}

const isMail = (name: string) => fileKind(name) === 'mail'

function fileIn({ bytes, ext }: Found, name: string): InnerFile | null {
  const attached = ext === 'zip' ? null : readMail(bytes).files.find(file => file.name === name)
  const inner = ext === 'zip' ? fileInZip(bytes, name) : attached?.bytes()
  return inner ? { ...found(name, inner), hasKeys: holdsKeys(attached?.sentAs ?? name, inner) } : null
}

/** As deep as a mail is read with all that is attached to it. */
const deepest = 5

/** The first file in a mail that holds keys or passwords, also in an archive or a mail that is attached to it. */
export function keysInside({ moved, ext, depth = 1 }: Holder & { depth?: number }): string | null {
  for (const file of filesIn(moved, ext)) {
    const inner = found(file.name, file.bytes())
    if (holdsKeys(file.sentAs ?? file.name, inner.bytes)) return file.name
    const isHolder = (isMail(file.name) || inner.ext === 'zip') && depth < deepest
    const key = isHolder && keysInside({ moved: inner.bytes, ext: inner.ext, depth: depth + 1 })
    if (key) return `${file.name}/${key}`
  }
  return null
}

/** What is damaged or has a password, the model can't read either. */
function filesIn(bytes: Uint8Array, ext: string): MailFile[] {
  try {
    return ext === 'zip' ? filesInZip(bytes) : readMail(bytes).files
  } catch {
    return []
  }
}
