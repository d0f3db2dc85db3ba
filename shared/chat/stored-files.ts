/** The stored files that a chat refers to by their addresses, and which of them go with its messages. */
import {
  allMessages,
  attachmentUrl,
  type Message,
  type MessagePart,
  type MessageVariant,
  type SentMessage,
} from './conversation'

const references = new RegExp(`${attachmentUrl('')}([\\w-]{4,64}\\.[a-z0-9]{1,8})`, 'g')
const wholeReferences = new RegExp(`(?<!\\\\)"${references.source}["?#]`, 'g')

/** The stored names of all attachments that a text refers to. */
export function attachmentsIn(text: string): string[] {
  return [...text.matchAll(references)].map(([, name = '']) => name)
}

/**
 * Those that a tool's card has as values of its own. What a command has printed, or a file holds, may name the
 * attachments of other conversations.
 */
export function attachmentsOnCard(card: object): string[] {
  return [...JSON.stringify(card).matchAll(wholeReferences)].map(([, name = '']) => name)
}

export function renameAttachments(text: string, newNameOf: (storedName: string) => string): string {
  return text.replace(references, (_, name: string) => attachmentUrl(newNameOf(name)))
}

/** The stored names of all attachments that messages show, in any version. Some may be gone, some named twice. */
export function attachmentsOf(messages: Message[]): string[] {
  return allMessages(messages).flatMap(message =>
    message.role === 'user'
      ? [...filesSentWith(message), ...attachmentsIn(JSON.stringify(message.attachments ?? []))]
      : message.variants.flatMap(attachmentsOfAnswer),
  )
}

/** Those that the user's own words name. A copied answer brought their addresses along: they are another chat's. */
export function attachmentsNamedByUser(messages: Message[]): Set<string> {
  const words = allMessages(messages).flatMap(message =>
    message.role === 'user'
      ? message.text
      : message.variants.flatMap(({ parts }) =>
          parts.flatMap(part => (part.type === 'steer' && !part.from ? part.text : [])),
        ),
  )
  return new Set(words.flatMap(attachmentsIn))
}

/** Files stored for a message's attachments. */
export function filesSentWith({ attachments = [] }: Pick<SentMessage, 'attachments'>): string[] {
  return attachments.flatMap(({ file, mask }) => [file, mask].filter(name => name !== undefined))
}

function attachmentsOfAnswer({ parts }: MessageVariant): string[] {
  return parts.flatMap(part => [
    ...attachmentsIn(shownText(part)),
    ...(part.type === 'tool' && part.meta ? attachmentsOnCard(part.meta) : []),
    ...(part.type === 'tool' && part.sub ? attachmentsOfAnswer(part.sub) : []),
  ])
}

function shownText(part: MessagePart): string {
  if (part.type === 'text') return part.text
  if (part.type === 'gen') return part.jobs.flatMap(job => [job.src, ...(job.facts?.frames ?? [])]).join(' ')
  return ''
}
