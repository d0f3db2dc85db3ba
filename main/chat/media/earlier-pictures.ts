import { isPicturePart, type ProviderMessage, textPart } from '../../../shared/chat'
import { translate } from '../../../shared/texts/translate'
import { hostModelKey } from '../../models'
import type { RunningTurn } from '../state/running-turn'

/** Models that have refused pictures. Keys by `hostModelKey`. */
const blindModels = new Set<string>()

const keyOf = ({ request }: RunningTurn) => hostModelKey(request.baseURL, request.model)

/**
 * Pictures of earlier questions are sent again with each new one, also to a model that the user has changed to since and
 * that can't see. It only learns that there were some. False when there are none, or the question itself has pictures:
 * without those it would make no sense.
 */
export function leaveOutEarlierPictures(turn: RunningTurn): boolean {
  const { messages, taskStart } = turn.dialogue
  const earlier = new Set(messages.slice(0, taskStart).filter(hasPictures))
  if (earlier.size === 0 || messages.slice(taskStart).some(hasPictures)) return false
  turn.dialogue.rewrite(list => list.map(message => (earlier.has(message) ? withoutPictures(message) : message)))
  blindModels.add(keyOf(turn))
  return true
}

/** What the model is known to refuse isn't sent to it again. */
export function leaveOutRefusedPictures(turn: RunningTurn): void {
  if (blindModels.has(keyOf(turn))) leaveOutEarlierPictures(turn)
}

function hasPictures({ content }: ProviderMessage): boolean {
  return Array.isArray(content) && content.some(isPicturePart)
}

function withoutPictures(message: ProviderMessage): ProviderMessage {
  if (message.role !== 'user' || typeof message.content === 'string') return message
  const others = message.content.filter(part => !isPicturePart(part))
  const count = message.content.length - others.length
  return {
    ...message,
    content: [...others, textPart(translate('[用户附了 {0} 张图片，但当前模型无法查看图片]', count))],
  }
}
