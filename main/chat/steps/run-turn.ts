import { setMaxListeners } from 'node:events'
import { giveWay } from '../../shell'
import type { Engine } from '../engine'
import { generateDirectly } from '../media/media-roads'
import { resumeTask } from '../state/resume'
import { RunningTurn } from '../state/running-turn'
import type { TurnEnd, TurnStart } from '../state/turn-course'
import { setUpTurn } from './set-up-turn'
import { runSteps } from './steps'

/**
 * Answers a request: a loop of model calls and the tool calls they ask for. Everything is told through `emit`, and the
 * last event says how the turn ended. It throws only for what nobody foresaw.
 */
export async function runTurn(engine: Engine, start: TurnStart): Promise<void> {
  setMaxListeners(1000, start.signal) // every family, call and agent that is waited for listens to it
  const turn = new RunningTurn(engine, start)
  engine.turns.began(turn)
  const end = await work(engine, turn).finally(() => engine.turns.ended(turn))
  turn.emit(end)
}

async function work(engine: Engine, turn: RunningTurn): Promise<TurnEnd> {
  // With megabytes pasted, receiving the request, looking through it and each step's start take their time.
  await giveWay()
  await setUpTurn(turn)
  await giveWay()
  if (turn.signal.aborted) return { type: 'aborted' }
  turn.taskStart = turn.messages.findLastIndex(message => message.role === 'user')
  resumeTask(turn)
  const end = (await generateDirectly(turn)) ?? (await runSteps(turn))
  if (end.type === 'done') {
    turn.keepAnswer()
    turn.sub?.keep(turn.messages)
    const { convId, requestId } = turn.request
    if (convId && !turn.sub) engine.notes.used(convId, requestId)
  }
  return end
}
