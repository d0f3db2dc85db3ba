import {
  type ContentPart,
  isPicturePart,
  type ProviderMessage,
  textPart,
} from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import { refused } from '../../models'
import type { RunningTurn } from '../state/running-turn'

/**
 * Pictures of earlier questions are sent again with each new one, also to a model that the user has changed to since and
 * that can't see. It only learns that there were some. Those that the program has added go without a word. Answers how many
 * of the user's are left out. Null when there are none at all, or the question itself has pictures: without those it would
 * make no sense.
 */
export function leaveOutEarlierPictures(turn: RunningTurn): number | null {
  const { messages, taskStart } = turn.dialogue
  const shown = messages.filter(message => picturesIn(message).length > 0)
  if (shown.length === 0 || messages.slice(taskStart).some(message => usersIn(message).length > 0)) return null
  const noteOf = (count: number) => translate('[用户附了 {0} 张图片，但当前模型无法查看图片]', count)
  turn.dialogue.rewrite(list =>
    list.map(message => (shown.includes(message) ? withoutPictures(message, noteOf) : message)),
  )
  return shown.flatMap(usersIn).length
}

/**
 * For a service that takes requests only up to a size. The question keeps its own pictures, or else the last ones before it
 * if they are not too much alone. False when there is nothing to leave out.
 */
export function leaveOutOldestPictures({ dialogue }: RunningTurn): boolean {
  const { messages, taskStart } = dialogue
  const hasPictures = (message: ProviderMessage) => picturesIn(message).length > 0
  const earlier = messages.slice(0, taskStart).filter(hasPictures)
  const keepsLast = earlier.length > 1 && !messages.slice(taskStart).some(hasPictures)
  const old = keepsLast ? earlier.slice(0, -1) : earlier
  const noteOf = (count: number) => translate('[用户附了 {0} 张图片，这次没有再发]', count)
  dialogue.rewrite(list => list.map(message => (old.includes(message) ? withoutPictures(message, noteOf) : message)))
  return old.length > 0
}

/** Pictures aren't sent again to a model that is known to refuse them. */
export function leaveOutRefusedPictures(turn: RunningTurn): void {
  if (refused.pictures.at(turn.request)) leaveOutEarlierPictures(turn)
}

function picturesIn({ content }: ProviderMessage): ContentPart[] {
  return Array.isArray(content) ? content.filter(isPicturePart) : []
}

const usersIn = (message: ProviderMessage) => picturesIn(message).filter(part => !part._tavrin)

function withoutPictures(message: ProviderMessage, noteOf: (count: number) => string): ProviderMessage {
  if (message.role !== 'user' || typeof message.content === 'string') return message
  const { content } = message
  const isOurs = (part: ContentPart | undefined) => !!part?._tavrin && isPicturePart(part)
  // The words that we put to a picture of our own stand before it.
  const others = content.filter((part, i) => !isPicturePart(part) && !(part._tavrin && isOurs(content[i + 1])))
  const count = usersIn(message).length
  const note = count > 0 ? [textPart(noteOf(count))] : []
  return { ...message, content: [...others, ...note] }
}
