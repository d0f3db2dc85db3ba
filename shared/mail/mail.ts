import { plainName } from '../basics/file-types'
import { firstFree } from '../basics/first-free'
import { isCompoundFile } from '../office/compound-file'
import { internetMail } from './internet-mail'
import { outlookMail } from './outlook-mail'

/** A saved mail. */
export interface Mail {
  /** From whom, when and about what. What the mail doesn't say is empty. */
  heads: Record<'From' | 'To' | 'Cc' | 'Date' | 'Subject', string>
  text: string
  /** Only where there is no plain text. */
  html: string
  /** Each name is there once, and leads to no other place. */
  files: MailFile[]
}

export interface MailFile {
  name: string
  /** What the sender called it, where that may be another name. */
  sentAs?: string
  bytes(): Uint8Array
}

/** Reads what mail programs save, and Outlook (.msg). Fails for a damaged file. */
export function readMail(bytes: Uint8Array): Mail {
  const mail = isCompoundFile(bytes) ? outlookMail(bytes) : internetMail(bytes)
  const taken = new Set<string>()
  return {
    ...mail,
    files: mail.files
      .slice(0, mostFiles)
      .map(file => ({ ...file, name: ownName(file.name, taken), sentAs: file.name })),
  }
}

const mostFiles = 500

/** What a mail calls its files, a stranger has chosen. */
function ownName(given: string, taken: Set<string>): string {
  const name =
    plainName(given)
      .replace(/^[\s.]+/, '')
      .slice(-100) || 'file'
  const dot = name.lastIndexOf('.')
  const [stem, ending] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
  const own = firstFree(
    count => stem + count + ending,
    one => taken.has(one),
  )
  taken.add(own)
  return own
}
