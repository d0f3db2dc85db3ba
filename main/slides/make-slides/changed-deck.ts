import { messageOf } from '../../../shared/basics/values'
import { textBlock } from '../../../shared/model-texts/text-block'
import { isChanged } from '../../shell'
import type { SlidesContext } from '../tool-context'

/** Characters. */
const longest = 40_000

/**
 * A new version of a deck is made of what the model has written. It is told what the user did to the last one in PowerPoint,
 * or else that would be gone. `read` answers the words of a document.
 */
export async function changedDeck(
  { decks, attachments }: Pick<SlidesContext, 'decks' | 'attachments'>,
  read: (path: string) => Promise<string>,
): Promise<string> {
  const deck = decks.at(-1)
  const path = deck?.src && isChanged(deck, attachments) && attachments.attachmentPathOfRef(deck.src)
  if (!path) return ''
  const words = await read(path).catch(messageOf)
  return `The user has changed the file of ${deck.id} since, in PowerPoint or the like. A new version is made of what you wrote: put what they changed into your edits, too, or it is lost. Its words now:\n${textBlock('deck', words.slice(0, longest))}`
}
