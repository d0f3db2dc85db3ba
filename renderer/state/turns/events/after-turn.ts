import { resolveModelChoice } from '../../../../shared/models/model-choice'
import { isChatModel } from '../../../../shared/models/model-kinds'
import { generateTitle } from '../../conversations/generate-title'
import { learnAfterTurn } from '../../memory/when-to-learn'
import { fillComposer } from '../../panels'
import { getStoreState } from '../../renderer-store'
import { compactConversation } from '../../summaries/compact-conversation'
import { reportScheduledRun } from '../schedules/scheduled-runs'
import { dropReplacedCrons } from '../schedules/schedules'
import { sendMessage } from '../start/send-message'
import { runDueCron } from '../start/unasked-turns'
import type { EndedTurn } from './end-turn'
import { outcomeOf } from './outcome'

/** Does what has waited for the end of a turn. */
export function afterTurn({ event, target, unread }: EndedTurn): void {
  const { convId } = target
  const { settings, cache } = getStoreState()
  const choice = settings && cache[convId] && resolveModelChoice(settings, cache[convId].modelRef)
  // Who makes pictures or videos would take what was to change one for another order, and charge for it.
  const sends = unread !== '' && event.type === 'done' && choice && isChatModel(choice.model)
  const giveBack = () => fillComposer({ convId, text: unread, atts: [], replace: false })
  learnAfterTurn(convId, event.type === 'done')
  if (event.type === 'done') void generateTitle(convId).then(() => compactConversation(convId))
  if (sends) void sendMessage(unread, [], convId, { saidInto: target }).then(sent => sent || giveBack())
  else if (unread) giveBack()
  dropReplacedCrons(target)
  void reportScheduledRun(convId, outcomeOf(event, target))
  // A breath in between, for the user who wants to say something first.
  if (!sends) setTimeout(() => void runDueCron(convId), 400)
}
