import { giveWay } from '../../shell'
import { runToolCalls } from '../calls/tool-calls'
import { checkAnswer, explainCutAnswer, explainEmptyAnswer } from '../honesty/answer-checks'
import { saveProgress } from '../state/resume'
import type { RunningTurn } from '../state/running-turn'
import type { Move, TurnEnd } from '../state/turn-course'
import { callModel, openStep } from './model-step'
import { hearNews } from './news'
import { recover } from './recovery'
import { makeRoom } from './step-room'
import { bookStep } from './step-usage'
import { checkBudget } from './token-budget'

const mostPauses = 8

/** The rounds of a turn, up to and including the one at the limit, in which the model has no tools and must answer. */
export async function runSteps(turn: RunningTurn): Promise<TurnEnd> {
  while (turn.step <= turn.limits.steps) {
    const move = await runStep(turn)
    if (move === 'next') turn.step++
    else if (move !== 'again') return move
  }
  return { type: 'done' }
}

async function runStep(turn: RunningTurn): Promise<Move> {
  saveProgress(turn, turn.step)
  await giveWay()
  if (turn.signal.aborted) return { type: 'aborted' } // what the user has just said is still theirs
  makeRoom(turn)
  if (!isPaused(turn)) hearNews(turn)
  turn.sub?.keep(turn.messages)

  const step = openStep(turn)
  try {
    await callModel(turn, step)
  } catch (error) {
    return recover(turn, step, error)
  }
  bookStep(turn, step)
  turn.retries = 0
  turn.forcedTool = undefined
  if (turn.signal.aborted) return { type: 'aborted' } // the answer was whole already, but its calls must not run

  const { toolCalls, finish, content, blocks } = step.result
  if (toolCalls.length > 0) return (await runToolCalls(turn, step)) ?? checkBudget(turn)
  if (finish === 'pause' && blocks?.length && turn.pauses++ < mostPauses) {
    turn.messages = [...turn.messages, { role: 'assistant', content: content || null, _blocks: blocks }]
    return 'again'
  }
  explainCutAnswer(turn, step)
  return turn.step === 0 && !turn.hadOutput ? explainEmptyAnswer(turn, step) : checkAnswer(turn, step)
}

/** The service goes on with an answer that it has paused, unless something follows it. */
function isPaused({ messages }: RunningTurn): boolean {
  const last = messages.at(-1)
  return last?.role === 'assistant' && Boolean(last._blocks?.length)
}
