import { ownNote } from '../../../shared/model-texts/own-notes'
import { formatCount, translate } from '../../../shared/texts/translate'
import { termsOf } from '../../../shared/tools/leave'
import type { RunningTurn } from '../state/running-turn'
import type { Move } from '../state/turn-course'
import { lastRoundNote } from './model-step'

/** Asks the user before a task costs more than they have set. */
export async function checkBudget(turn: RunningTurn): Promise<Move> {
  const { ledger, limits, sub, answerNow, step } = turn
  const isSpent = ledger.limit > 0 && ledger.spent >= ledger.limit
  if (!isSpent || answerNow || step >= limits.steps) return 'next'
  if (sub) {
    turn.answerNow = true
    sub.agent.round.end('tokens') // whoever waits for it must not take its report for the whole
    turn.dialogue.addNote(ownNote(lastRoundNote))
    turn.notice(translate('任务用到了单次任务上限，先按已有的结果交回报告'))
    return 'next'
  }
  if (turn.engine.approvals.allows(turn.convId, 'budget', termsOf(turn).taskId)) {
    ledger.limit += limits.budget
    return 'next'
  }
  const allowed = await askForMore(turn)
  if (turn.signal.aborted) return { type: 'aborted' }
  if (allowed) {
    ledger.limit = ledger.spent + limits.budget
    return 'next'
  }
  turn.notice(
    translate(
      '已按你的选择停下（这个任务共用了约 {0} tokens）。可以在「设置 → 对话」里调整单次任务上限。',
      formatCount(ledger.spent),
    ),
  )
  return { type: 'done' }
}

async function askForMore(turn: RunningTurn): Promise<boolean> {
  const { ledger, limits } = turn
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
  if (!turn.signal.aborted) {
    card.end(allowed, { kind: 'other', ...(!allowed && { error: translate('已停止') }) }, !allowed)
  }
  return allowed
}
