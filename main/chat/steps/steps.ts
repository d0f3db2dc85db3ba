import { setMaxListeners } from 'node:events'
import { awaitsServerCall, withOwnThoughts } from '../../models'
import { giveWay } from '../../shell'
import { keepCallsNotRun, runToolCalls } from '../calls/tool-calls'
import type { Engine } from '../engine'
import {
  checkAnswer,
  explainCutAnswer,
  explainEmptyAnswer,
  explainWrittenCall,
  silentEnd,
} from '../honesty/answer-checks'
import { leaveOutRefusedPictures } from '../media/earlier-pictures'
import { generateDirectly } from '../media/media-roads'
import { unlessEnding } from '../state/patience'
import { keepFailedTask, keepStoppedTask, resumeTask, saveBeginning, saveProgress } from '../state/resume'
import { perTurn, RunningTurn, thinkerOf } from '../state/running-turn'
import type { Move, TurnEnd, TurnStart } from '../state/turn-course'
import { callModel, openStep } from './model-step'
import { hearNews } from './news'
import { recover } from './recovery'
import { setUpTurn } from './set-up-turn'
import { makeRoom } from './step-room'
import { bookStep } from './step-usage'
import { checkBudget } from './token-budget'
import { bringBackSteps } from './unfinished-answers'

/**
 * Answers a request: a loop of model calls and the tool calls they ask for. Everything is told through `emit`, and the
 * last event says how the turn ended. It throws only for what nobody foresaw.
 */
export async function runTurn(engine: Engine, start: TurnStart): Promise<void> {
  setMaxListeners(1000, start.signal) // every family, call and agent that is waited for listens to it
  const turn = new RunningTurn(engine, start)
  engine.turns.began(turn)
  const working = engine.local.keepKilnorFor(turn.request, work(engine, turn))
  const end = await working.finally(() => {
    if (turn.signal.aborted && !turn.sub) engine.notes.stopped(turn)
    engine.turns.ended(turn)
  })
  turn.dialogue.replace([]) // what goes on in the background holds the turn, and would hold its pictures
  // A scheduled task may have left its long command to the background, and isn't done before that.
  const isTask = turn.request.taskId !== undefined
  const awaits = end.type === 'done' && !turn.sub && engine.notes.areExpected(turn.convId, isTask)
  turn.emit(awaits ? { ...end, awaits } : end)
}

async function work(engine: Engine, turn: RunningTurn): Promise<TurnEnd> {
  // With megabytes pasted, receiving the request, looking through it and each step's start take their time.
  await giveWay()
  saveBeginning(turn)
  await setUpTurn(turn)
  await giveWay()
  turn.dialogue.beginTask()
  bringBackSteps(turn)
  resumeTask(turn)
  turn.dialogue.rewrite(messages => withOwnThoughts(messages, thinkerOf(turn)))
  leaveOutRefusedPictures(turn)
  const made = turn.signal.aborted ? null : await generateDirectly(turn)
  const end = made ?? (await runSteps(turn))
  if (end.type === 'aborted') keepStoppedTask(turn)
  if (end.type === 'error' && end.kind === 'empty') keepFailedTask(turn, '') // at its last step it was still at work
  if (end.type === 'done') {
    turn.dialogue.keepAnswer()
    turn.sub?.keep(turn.dialogue.lasting)
    if (!turn.sub) engine.notes.used(turn.request)
  }
  return end
}

/** Answers that the service has paused. */
const pausesOf = perTurn(() => ({ count: 0 }))
const mostPauses = 8

/** The rounds of a turn, up to and including the one at the limit, in which the model has no tools and must answer. */
async function runSteps(turn: RunningTurn): Promise<TurnEnd> {
  while (turn.step <= turn.limits.steps) {
    const move = await runStep(turn)
    if (move === 'next') turn.step++
    else if (move !== 'again') return move
  }
  return silentEnd(turn) ?? { type: 'done' }
}

async function runStep(turn: RunningTurn): Promise<Move> {
  saveProgress(turn, turn.step)
  await giveWay()
  await unlessEnding(turn)
  if (turn.signal.aborted) return { type: 'aborted' } // what the user has just said is still theirs
  // An agent's answer that goes on is the one that it may still give.
  const spent = turn.sub && isPaused(turn) ? null : await checkBudget(turn)
  if (spent) return spent
  makeRoom(turn)
  if (!isPaused(turn) && !awaitsServerCall(turn.messages)) hearNews(turn)
  turn.sub?.keep(turn.dialogue.lasting)

  const step = openStep(turn)
  try {
    await callModel(turn, step)
  } catch (error) {
    if (turn.signal.aborted) keepCallsNotRun(turn, step)
    return recover(turn, step, error)
  }
  bookStep(turn, step)
  turn.retries = 0
  turn.forcedTool = undefined
  if (turn.signal.aborted) {
    keepCallsNotRun(turn, step) // the answer was whole already
    return { type: 'aborted' }
  }

  const { toolCalls, finish, content, blocks } = step.result
  if (toolCalls.length > 0) return (await runToolCalls(turn, step)) ?? 'next'
  if (finish === 'pause' && blocks?.length && pausesOf(turn).count++ < mostPauses) {
    turn.dialogue.add({ role: 'assistant', content: content || null, _blocks: blocks, _by: thinkerOf(turn) })
    return 'again'
  }
  explainCutAnswer(turn, step)
  explainWrittenCall(turn, step)
  return turn.step === 0 && !turn.hadOutput ? explainEmptyAnswer(turn, step) : checkAnswer(turn, step)
}

/** The service goes on with an answer that it has paused, unless something follows it. */
function isPaused({ messages }: RunningTurn): boolean {
  const last = messages.at(-1)
  return last?.role === 'assistant' && Boolean(last._blocks?.length)
}
