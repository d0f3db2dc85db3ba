import type { ChatRequest } from '../../../shared/chat/chat'
import { MediaList, Numbers } from './media-list'

/** A list, and the answers for which it was used. */
interface Line {
  answers: Set<string>
  list: MediaList
}

/**
 * The media and decks of each chat. Its turns and agents share one list, or two that make a picture at the same time would
 * give it the same number. Only other versions of a message, with all that followed there, have lists of their own.
 */
export class ChatLists {
  private readonly chats = new Map<string, { numbers: Numbers; lines: Line[] }>()

  /** For a turn that begins, renewed with what its request says. */
  open(request: ChatRequest): MediaList {
    const { requestId, convId = requestId, target, answersBefore = [], numbered = [] } = request
    const chat = this.chats.get(convId) ?? { numbers: new Numbers(), lines: [] }
    this.chats.set(convId, chat)
    chat.numbers.note(numbered)
    const answer = target?.variantId ?? requestId
    const shown = new Set([...answersBefore, answer])
    const line = chat.lines.findLast(({ answers }) => [...answers].every(id => shown.has(id)))
    const { answers, list } = line ?? { answers: new Set(), list: new MediaList([], chat.numbers) }
    if (!line) chat.lines.push({ answers, list })
    answers.add(answer)
    list.renew(request)
    return list
  }

  forget(convId: string): void {
    this.chats.delete(convId)
  }
}
