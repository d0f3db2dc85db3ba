import { extname } from 'node:path'
import { plainName } from '../../../../shared/basics/file-types'
import { fieldsOf, oneLine, valueText } from '../../../../shared/basics/values'
import { activeVariant, attachmentUrl, type Message, type MessagePart } from '../../../../shared/chat/conversation'
import { promptStart } from '../../../../shared/chat/generation'

/** A file as the user knows it, with its address. */
export interface NamedFile {
  name: string
  src: string
}

/** What the user sent in a message, also with what followed its other versions, or what was made in an answer. */
export function namedFilesOf(message: Message): NamedFile[] {
  if (message.role === 'user') {
    const sent = (message.attachments ?? []).flatMap(({ name, file }) =>
      file ? { name: oneLine(name), src: attachmentUrl(file) } : [],
    )
    return [...(message.versions ?? []).flat().flatMap(namedFilesOf), ...sent]
  }
  return madeIn(activeVariant(message)?.parts ?? [])
}

function madeIn(parts: MessagePart[]): NamedFile[] {
  return parts.flatMap(part => {
    if (part.type === 'gen') return part.jobs.flatMap(({ src }) => (src ? named(promptStart(part.prompt), src) : []))
    if (part.type !== 'tool') return []
    const { src, name, title, undone } = fieldsOf(part.meta)
    const [address, called] = [valueText(src), valueText(name ?? title)]
    const isMade = address.startsWith(attachmentUrl('')) && called && !undone
    return [...(isMade ? [named(called, address)] : []), ...madeIn(part.sub?.parts ?? [])]
  })
}

function named(called: string, src: string): NamedFile {
  return { name: fileNameOf(called, src), src }
}

/** What it is called, with the ending that it has. */
export function fileNameOf(called: string, src: string): string {
  const ending = extname(src)
  const name = oneLine(plainName(called))
  return name.toLowerCase().endsWith(ending) ? name : name + ending
}
