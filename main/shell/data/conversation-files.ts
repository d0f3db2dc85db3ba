/*
 * Finds the stored names a conversation refers to by walking its messages. A user message gives
 * its files and masks, and whatever addresses its serialized attachments contain; an answer gives
 * what the parts of all its variants show.
 */
import type { Conversation, Message, MessagePart, MessageVariant } from '../../../shared/conversation'
import { attachmentsIn, attachmentsOnCard } from './attachment-store'

/** The stored names of all attachments that a conversation shows. Some may be gone, some named twice. */
export function attachmentsOf(conversation: Conversation): string[] {
  return conversation.messages.flatMap(message =>
    message.role === 'user'
      ? [...filesSentWith(message), ...attachmentsIn(JSON.stringify(message.attachments ?? []))]
      : message.variants.flatMap(attachmentsOfAnswer),
  )
}

/** Files stored for a message's attachments. */
export function filesSentWith(message: Message): string[] {
  const attachments = message.role === 'user' ? message.attachments : undefined
  return (attachments ?? []).flatMap(({ file, mask }) => [file, mask].filter(name => name !== undefined))
}

function attachmentsOfAnswer({ parts }: MessageVariant): string[] {
  // A tool's plain output isn't searched, so a name that was merely printed there doesn't count.
  // Its card is, and so are the parts under `sub`, by recursion to whatever depth.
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
