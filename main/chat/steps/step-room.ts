import { ownNote } from '../../../shared/model-texts/own-notes'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { estimateTokens } from '../../../shared/models/token-estimate'
import { formatCount, translate } from '../../../shared/texts/translate'
import { roughContextTokens, textOf } from '../../models'
import { log } from '../../shell'
import { offeredTools } from '../calls/tool-offers'
import { perTurn, type RunningTurn } from '../state/running-turn'

/** Shortens what the model has read already, before it is sent once more. */
export function makeRoom(turn: RunningTurn): void {
  turn.dialogue.thinScreenshots()
  fitLocalWindow(turn)
  if (turn.step > 0) turn.dialogue.foldResults(turn.limits.foldAt)
}

/** Tokens that all messages may take. */
export function roomBesideTools(turn: RunningTurn, window: number): number {
  return Math.round(window * 0.85) - 1024 - estimateTokens(JSON.stringify(offeredTools(turn)))
}

const windowOf = perTurn(() => ({ wasCut: false }))

/**
 * A local server cuts off what doesn't fit, silently and at the wrong end: the question goes first. So the list is kept
 * below 85 % of the window: older results and exchanges go before texts of the task are shortened. A window that stays
 * too narrow beside the tools, or is full for the second time, is left to the answer.
 */
function fitLocalWindow(turn: RunningTurn): void {
  const { localWindow: window } = turn.limits
  if (!window) return
  const room = () => roomBesideTools(turn, window)
  const isFull = () => roughContextTokens(turn.messages) > room()

  if (!isFull()) return
  if (turn.step === 0) {
    // Mostly it is the tools that fill a small window. They and a short question do fit, if barely.
    const isLong = ({ role, content }: ProviderMessage) =>
      role !== 'system' && estimateTokens(textOf(content)) > window / 4
    if (!turn.messages.some(isLong)) return
  } else {
    turn.dialogue.foldResults(0, 1)
    if (isFull()) turn.dialogue.dropEarliest(Math.max(1, room() - Math.round(window * 0.05)))
    if (!isFull()) return
  }
  const state = windowOf(turn)
  const texts = room() - roughContextTokens(turn.messages.filter(({ role }) => role === 'system'))
  if (turn.toolsOn && !turn.answerNow && (state.wasCut || texts < window / 4)) answerFromWhatIsThere(turn, window)
  if (!isFull() || !turn.dialogue.shortenTexts(room()) || state.wasCut) return
  state.wasCut = true
  turn.notice(translate('这个本地模型一次只能读约 {0} tokens：文字太长，放不下的部分没有给它看', formatCount(window)))
}

function answerFromWhatIsThere(turn: RunningTurn, window: number): void {
  const full = roughContextTokens(turn.messages)
  turn.answerNow = true
  log('local: window nearly full', full, 'of', window)
  if (turn.step === 0) {
    turn.notice(
      translate('这个本地模型一次只能读约 {0} tokens：文字太长，放不下工具，这次只根据文字回答', formatCount(window)),
    )
    return
  }
  turn.dialogue.addPassingNote(
    ownNote(
      '[Tavrin: your context window is nearly full. No more tool calls: answer now from what you have found so far, and say what is still open.]',
    ),
  )
  turn.notice(
    translate(
      '上下文窗口快满了（约 {0} / {1} tokens），已让模型根据已经读到的内容直接作答，不再继续查找',
      formatCount(full),
      formatCount(window),
    ),
  )
}
