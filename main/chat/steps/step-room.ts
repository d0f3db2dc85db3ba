import { estimateTokens } from '../../../shared/models/token-estimate'
import { ownNote } from '../../../shared/own-notes'
import { formatCount, translate } from '../../../shared/texts/translate'
import { roughContextTokens } from '../../models'
import { log } from '../../shell'
import type { RunningTurn } from '../state/running-turn'

/** Shortens what the model has read already, before it is sent once more. */
export function makeRoom(turn: RunningTurn): void {
  turn.dialogue.thinScreenshots()
  if (turn.step === 0) return
  guardLocalWindow(turn)
  turn.dialogue.foldResults(turn.limits.foldAt)
}

/**
 * A local server cuts off what doesn't fit, silently and at the wrong end. So the list is kept below 85 % of the window,
 * and when nothing can be left out any more the model has to answer.
 */
function guardLocalWindow(turn: RunningTurn): void {
  const window = turn.limits.localWindow
  if (!window || !turn.toolsOn || turn.answerNow) return
  const tools = estimateTokens(JSON.stringify(turn.tools))
  const size = () => roughContextTokens(turn.messages) + tools + 1024
  const isFull = () => size() > window * 0.85

  if (isFull()) turn.dialogue.foldResults(0, 1)
  if (isFull()) turn.dialogue.dropEarliest(Math.max(1, Math.floor(window * 0.7) - tools))
  if (!isFull()) return
  const full = size()
  turn.answerNow = true
  log('local: window nearly full', full, 'of', window)
  turn.dialogue.addNote(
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
