import type { ProviderMessage, UnfinishedAnswer } from '../../../shared/models/provider-messages'
import type { ToolName } from '../../../shared/tools/tool-facts'
import { roughContextTokens, withoutBoundThoughts, withPlainCallIds } from '../../models'
import { fillMissingToolResults } from '../../shell'
import { foldOldToolResults } from '../state/folding'
import { cutOffAgentText } from '../state/resume'
import type { RunningTurn } from '../state/running-turn'
import { tellUndone } from './news'
import { roomBesideTools } from './step-room'

/**
 * "Do it after all, only change this", the user may say of work that was stopped. So answers that broke off stand in the
 * conversation with their calls and results, where there is room for them. The newest comes first.
 */
export function bringBackSteps(turn: RunningTurn): void {
  if (turn.request.resume) return // the task has them in its own messages
  const room = roomBesideTools(turn, turn.limits.localWindow || turn.request.power?.window || Number.POSITIVE_INFINITY)
  for (const message of turn.messages.toReversed()) {
    const answer = message.role === 'assistant' && message._unfinished
    const steps = answer ? stepsOf(turn, answer) : []
    if (!answer || steps.length === 0) continue
    const { messages, dialogue } = turn
    const fitting = [steps, foldOldToolResults(steps, 0, 1)]
      .map(form => messages.flatMap(one => (one === message ? form : [one])))
      .find(all => roughContextTokens(all) <= room)
    if (!fitting) return
    dialogue.replace(fitting, dialogue.taskStart + fitting.length - messages.length)
    tellUndone(turn, answer.undone)
  }
}

/** None where nothing was called: then the answer's own text has it all. */
function stepsOf(turn: RunningTurn, { id, said, cutOff }: UnfinishedAnswer): ProviderMessage[] {
  const { request, convId, engine, style } = turn
  const left = engine.program.checkpoints.stepsOf({ convId, variantId: id })
  const [, ...steps] = left?.messages ?? []
  const whole = fillMissingToolResults(steps, (callId, tool) =>
    tool === ('agent' satisfies ToolName)
      ? cutOffAgentText(turn, callId, id)
      : (cutOff[callId] ?? 'This call was cut off.'),
  )
  const lastResult = whole.findLastIndex(({ role }) => role === 'tool')
  if (lastResult < 0) return []
  const upToCall = whole.filter(({ role }, i) => i <= lastResult || role !== 'assistant')
  const all: ProviderMessage[] = said ? [...upToCall, { role: 'assistant', content: said }] : upToCall
  // They stand under another system text now, and before a question: without thoughts they are taken all the same.
  const lasting = style === 'anthropic' ? withoutBoundThoughts(all) : all
  return left?.model === request.model ? lasting : withPlainCallIds(lasting)
}
