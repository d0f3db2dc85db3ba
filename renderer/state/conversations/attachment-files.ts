import type { Message } from '../../../shared/conversation'

/** Stored names of every file that messages refer to, wherever in them. */
export function attachmentFilesOf(messages: Message[]): Set<string> {
  const named = messages.flatMap(message => (message.role === 'user' ? (message.attachments ?? []) : []))
  const linked = JSON.stringify(messages).matchAll(/zivel-file:\/\/att\/([\w.-]+)/g)
  return new Set([
    ...named.flatMap(({ file, mask }) => [file, mask]).filter(name => name !== undefined),
    ...[...linked].map(([, name = '']) => name),
  ])
}
