/*
 * Adds the picture of a file that was looked at, with a note, to the user message that names the
 * file, when the offer carries such a look.
 */
import { ownNote } from '../../../shared/model-texts/own-notes'
import { isPicturePart, type ProviderMessage, textPart } from '../../../shared/models/provider-messages'
import { textOf } from '../../models'
import type { RunningTurn } from '../state/running-turn'
import type { SentLook, ToolOffer } from '../tool-family'
import { picturePart } from './attachments'

/** The picture stands with the message that brought the file: there it stays, and services need not read it anew. */
export function showSentLook({ dialogue }: RunningTurn, { look }: ToolOffer): void {
  if (look) dialogue.rewrite(messages => withLook(messages, look))
}

function withLook(messages: ProviderMessage[], { file, text, jpeg }: SentLook): ProviderMessage[] {
  const isUsers = (message: ProviderMessage) => message.role === 'user' && !message._tavrin
  // The closing and opening quotes belong to the search: `a.png` is not found in `name="ba.png"`.
  const brought = messages.findIndex(message => isUsers(message) && textOf(message.content).includes(`name="${file}"`))
  // It may be summarised by now.
  const at = brought < 0 ? messages.findIndex(isUsers) : brought
  const message = messages[at]
  // Without any user message `at` is -1, the lookup gives undefined, and the list goes back as it
  // came.
  if (message?.role !== 'user') return messages
  const content = typeof message.content === 'string' ? [textPart(message.content)] : message.content
  // A marked picture shows that this message has had its look, so a repeated call adds no second
  // one.
  if (content.some(part => isPicturePart(part) && part._tavrin)) return messages
  const shown = [textPart(ownNote(text)), picturePart('image/jpeg', jpeg)].map(part => ({ ...part, _tavrin: true }))
  return messages.with(at, { ...message, content: [...content, ...shown] })
}
