import { ownNote } from '../../../shared/model-texts/own-notes'
import { formatCount, translate } from '../../../shared/texts/translate'
import { termsOf } from '../../../shared/tools/leave'
import { untilStopped } from '../state/patience'
import type { RunningTurn } from '../state/running-turn'
import type { TurnEnd } from '../state/turn-course'

/** Before each request to the model: the user is asked before a task costs more than they have set. Null: go on. */
export async function checkBudget(turn: RunningTurn): Promise<TurnEnd | null> {
  const { ledger, limits, sub, signal, engine, convId } = turn
  if (limits.budget === 0 || (sub && turn.answerNow)) return null
  ledger.limit ||= limits.budget
  while (ledger.spent >= ledger.limit) {
    if (engine.approvals.allows(convId, 'budget', termsOf(turn).taskId)) {
      ledger.limit = ledger.spent + limits.budget
      return null
    }
    // Its end wakes the assistant, which asks and can have it go on.
    if (sub?.agent.background) return endWithout(turn)
    ledger.more ??= askForMore(turn) // once, though many agents may work at the same time
    const allowed = await untilStopped(signal, ledger.more, undefined)
    if (signal.aborted) return { type: 'aborted' }
    if (allowed === false) return endWithout(turn)
  }
  return null
}

const lastAnswerNote =
  '[Tavrin: the task has used up its tokens, so this is your last answer. Hand in your result now from what you have found so far, and say what is still open.]'

/**
 * The main turn ends as if the user had stopped it, so that their next message finds what was done. An agent that has worked
 * in this round still gives its answer: whoever asked for its work would have paid for nothing.
 */
function endWithout(turn: RunningTurn): TurnEnd | null {
  const { sub } = turn
  sub?.agent.round.end('tokens')
  if (sub && turn.step > 0) {
    turn.answerNow = true
    turn.dialogue.addPassingNote(ownNote(lastAnswerNote))
    turn.notice(translate('任务用到了单次任务上限，先按已有的结果交回报告'))
    return null
  }
  if (!sub) return { type: 'aborted' } // the card tells why
  turn.notice(translate('任务用到了单次任务上限，它先停在这里'))
  return { type: 'done' }
}

async function askForMore(turn: RunningTurn): Promise<boolean | undefined> {
  const { ledger, limits, signal, engine } = turn
  const budget = formatCount(limits.budget)
  const card = turn.openCard('budget_check', { spent: ledger.spent, limit: ledger.limit })
  const allowed = await card.approve({
    risk: 'budget',
    title: translate('这个任务已经用了约 {0} tokens', formatCount(ledger.spent)),
    detail: translate(
      '超过了你设置的单次任务上限（{0}）。继续的话，上限再加 {1}；停下来会保留目前的结果。',
      budget,
      budget,
    ),
  })
  if (allowed || signal.aborted) ledger.more = undefined
  if (signal.aborted) return undefined
  card.end(allowed, { kind: 'other', ...(!allowed && { error: translate('已停止') }) }, !allowed)
  if (allowed) ledger.limit = ledger.spent + limits.budget
  else engine.notes.stopped(turn)
  return allowed
}
