import { messageOf } from '../../../shared/basics/values'
import type { DeckRecord } from '../../../shared/chat/chat'
import { textBlock } from '../../../shared/model-texts/text-block'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { isChanged, statsOf } from '../../shell'
import type { SlidesContext } from '../tool-context'

/** Characters. */
const longest = 40_000

type Sources = Pick<SlidesContext, 'attachments' | 'readDocument' | 'readDecks'>

/**
 * A new version of a deck is made of what the model has written. It is told what the user did to the last one in PowerPoint,
 * or else that would be gone. Empty where it has been told of the file as it is now. `step`: of the call that it is told in.
 */
export async function changedDeck(
  deck: DeckRecord | undefined,
  { attachments, readDocument, readDecks }: Sources,
  step?: number,
): Promise<string> {
  const path = deck?.src && isChanged(deck, attachments) && attachments.attachmentPathOfRef(deck.src)
  if (!path) return ''
  const words = (await readDocument(path).catch(messageOf)).slice(0, longest)
  if (readDecks.get(deck.id)?.words === words) return ''
  readDecks.set(deck.id, { words, step })
  return `The user has changed the file of ${deck.id} since, in PowerPoint or the like. A new version is made of what you wrote: put what they changed into your edits, too, or it is lost. Its words now:\n${textBlock('deck', words)}`
}

/** Before a new version is made: the deck may be an older one, or the user may have changed it just now. */
export async function assertKnown(
  id: string,
  step: number,
  context: Sources & Pick<SlidesContext, 'decks'>,
): Promise<void> {
  const news: string[] = []
  for (const deck of versionsInUse(id, context)) {
    const changes = await changedDeck(deck, context, step)
    // Calls of one round were all written before the model could read the answer to the first.
    const isToldNow = !changes && context.readDecks.get(deck.id)?.step === step
    if (isToldNow) news.push(`What the user has changed in ${deck.id} stands in the answer to the call before.`)
    else if (changes) news.push(changes)
  }
  if (news.length === 0) return
  throw new Refusal(
    translate('你在别的程序里改过这份文件：先把改动看一遍，再做新的一版'),
    `nothing was made yet. ${news.join('\n')}\nCall make_slides again, with what is to stay of it.`,
  )
}

/** The deck, and those it was made from where the user went on in their files: PowerPoint may still have one open. */
function versionsInUse(id: string, { decks, attachments }: Pick<SlidesContext, 'decks' | 'attachments'>): DeckRecord[] {
  const timeOf = (ref = '') => statsOf(attachments.attachmentPathOfRef(ref) ?? '')?.mtimeMs ?? 0
  const madeAt = timeOf(decks.find(deck => deck.id === id)?.spec)
  let next: string | undefined = id
  return decks.toReversed().filter(deck => {
    if (deck.id !== next) return false
    next = deck.from
    return deck.id === id || timeOf(deck.src) > madeAt
  })
}
