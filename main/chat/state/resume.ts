import { isAtWork } from '../../../shared/agents'
import { lookUp } from '../../../shared/basics/look-up'
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import type { ToolName } from '../../../shared/tools/tool-facts'
import { textOf, withPlainCallIds } from '../../models'
import { fillMissingToolResults, log, type TurnCheckpoint } from '../../shell'
import type { RunningTurn } from './running-turn'

/** In characters. Shorter ones are soon written again. */
const longStart = 800

/**
 * The request fails for good. What was done before is kept, and the start of a long answer, too: going on repeats none of
 * it and pays only for the rest.
 */
export function keepFailedTask(turn: RunningTurn, said: string): void {
  const isLong = said.length >= longStart
  if (turn.sub || (turn.step === 0 && !isLong)) return
  if (isLong) turn.dialogue.add({ role: 'assistant', content: said })
  saveProgress(turn, turn.step, true, 'failure')
}

/**
 * Before the first step, for which tool servers may have to start. After a restart the task begins anew, with all that
 * the user has said.
 */
export function saveBeginning(turn: RunningTurn): void {
  if (turn.sub || turn.request.resume) return
  save(turn, { step: 0, messages: [], taskStart: 0 })
  turn.engine.steering.onChange(turn.request.requestId, () => saveBeginning(turn))
}

/** Keeps what the turn would need to go on after a restart. `step` is the one to run next. */
export function saveProgress(turn: RunningTurn, step: number, now = false, left?: 'failure'): void {
  const { lasting: messages, taskStart } = turn.dialogue
  if (turn.sub) {
    turn.sub.save?.(messages, now)
    return
  }
  save(turn, { step, messages, taskStart, ...(left && { left }) }, now)
  turn.engine.steering.onChange(turn.request.requestId, () => saveProgress(turn, step))
}

type Progress = Pick<TurnCheckpoint, 'step' | 'messages' | 'taskStart' | 'left'>

function save(turn: RunningTurn, progress: Progress, now = false): void {
  const checkpoint = checkpointOf(turn, progress)
  if (checkpoint) turn.engine.program.checkpoints.save(checkpoint, now)
}

/** The user, or a limit, has stopped it, but they may say next: "Do it after all, only change this". */
export function keepStoppedTask(turn: RunningTurn): void {
  const { lasting: messages, taskStart } = turn.dialogue
  const checkpoint = turn.sub ? null : checkpointOf(turn, { step: turn.step, messages, taskStart })
  if (checkpoint) turn.engine.program.checkpoints.setAside(checkpoint)
}

function checkpointOf(turn: RunningTurn, progress: Progress): TurnCheckpoint | null {
  const { request, engine } = turn
  const { requestId, convId, target, model, ask = '' } = request
  const { spent, limit } = turn.ledger
  if (!convId || !target || turn.isMedia) return null
  const unread = progress.left ? [] : [...engine.steering.waiting(requestId)] // the page gives it back to the user
  return {
    v: 1,
    requestId,
    convId,
    target,
    model,
    ask,
    updatedAt: Date.now(),
    ledger: { spent, limit },
    ...progress,
    ...(turn.resumed && { resumed: turn.resumed }),
    ...(unread.length && { unread }),
  }
}

/** Takes up the task that an earlier request left behind. */
export function resumeTask(turn: RunningTurn): void {
  const { request, sub, engine } = turn
  if (!request.resume || sub || turn.isMedia || !request.convId || !request.target) return
  const { checkpoints } = engine.program
  const left = checkpoints.load(request.resume)
  if (left?.target.variantId !== request.target.variantId) {
    log('resume: no checkpoint for', request.resume)
    turn.notice(translate('没找到上次的进度，从头开始做'))
    return
  }
  checkpoints.drop(request.resume)
  turn.resumed = left.resumed ?? 1
  Object.assign(turn.ledger, left.ledger)
  if (left.messages.length > 0) goOnFrom(turn, left)
  turn.hearUser(left.unread ?? [])
  log('resume:', request.resume, '→', request.requestId, `from step ${turn.step} (${left.messages.length} messages)`)
}

function goOnFrom(turn: RunningTurn, left: TurnCheckpoint): void {
  const whole = fillMissingToolResults(left.messages, (callId, tool) => cutOffText(turn, callId, tool))
  const messages = left.model === turn.request.model ? whole : withPlainCallIds(whole)
  const note = left.left !== 'failure' ? resumed : whole.at(-1)?.role === 'assistant' ? writesOn : goesOn
  turn.dialogue.replace(withNote(withSystemOf(turn.messages, messages), note), left.taskStart)
  const calls = messages.slice(turn.dialogue.taskStart).flatMap(callsIn)
  for (const { function: call } of calls) turn.calledTools.add(call.name)
  turn.measureLimits()
  turn.step = Math.min(left.step, 1) // the count begins anew: at its limit, a task could never go on
}

/** Folders, approvals and other settings may have changed since: what the model is told of them has to be as it is now. */
function withSystemOf([now]: ProviderMessage[], messages: ProviderMessage[]): ProviderMessage[] {
  return now?.role === 'system' && messages[0]?.role === 'system' ? [now, ...messages.slice(1)] : messages
}

function callsIn(message: ProviderMessage) {
  return (message.role === 'assistant' && message.tool_calls) || []
}

function cutOffText(turn: RunningTurn, callId: string, tool: string): string {
  const tell = lookUp(cutOffTexts, tool)
  return tell
    ? tell(turn, callId)
    : 'This call was cut off when Tavrin closed: it may or may not have taken effect. Check before you repeat it.'
}

/** For tools whose work outlives the program, or is paid for though it was lost. */
const cutOffTexts: Partial<Record<ToolName, (turn: RunningTurn, callId: string) => string>> = {
  generate_video: () =>
    "This call was cut off when Tavrin closed. What the video service had taken by then goes on in its card, where the user can also make again what was lost. Don't call generate_video again for it.",
  generate_image: () =>
    "This call was cut off when Tavrin closed. What had not come by then is lost, but the picture service may charge for it. Don't call generate_image again for it before the user wants that: tell them, they can also make it again on its card.",
  agent: (turn, callId) => cutOffAgentText(turn, callId, turn.request.target?.variantId),
}

/** `answer`: the variant whose call it was. An agent's own agents work for the same one, and their calls may have the same id. */
export function cutOffAgentText({ engine, convId }: RunningTurn, callId: string, answer: string | undefined): string {
  const runs = engine.program.agentRuns.list(convId)
  const run = runs.find(({ path, at }) => path.length === 1 && path[0] === callId && at?.variantId === answer)
  if (!run) {
    return 'The sub-agent this call started was cut off, and nothing of its work was kept. Start it again if it is still needed.'
  }
  const { id, label, status, report, caveats, oneShot, stoppedByUser } = run
  const name = `The sub-agent "${label}" (${id})`
  // The call waited for others of its step. What it had brought is paid for, and some agents answer only once.
  const isWhole = report && !isAtWork(run) && status !== 'stopped'
  const goOn = stoppedByUser
    ? "The user had stopped it, so it doesn't go on."
    : oneShot && report
      ? 'Start another for the rest.'
      : `Its work so far is kept: send_message to ${id} to have it go on from where it stopped (or start a new one).`
  const head = isWhole ? `${name} had ended before that.` : `${name} was cut off with this call. ${goOn}`
  return [head + (report && (isWhole ? ' Its report:' : ' What it had:')), report, caveats].filter(Boolean).join('\n\n')
}

const resumed =
  "[Tavrin: Tavrin closed (or stopped working) in the middle of this task and has just started again. Carry on from where you were — what you did so far is above, calls that were cut off say so. Don't repeat work that is done, and check before redoing a call that changed something.]"

const goesOn =
  "[Tavrin: the request to the model failed in the middle of this task. Carry on from where you were — what you did so far is above. Don't repeat work that is done.]"

const writesOn =
  '[Tavrin: the request to the model failed in the middle of your answer, which the user sees as far as it stands above. Go on with it: first the whole paragraph, list, table or code block that broke off, then the rest. Repeat nothing that stands before it.]'

function withNote(messages: ProviderMessage[], text: string): ProviderMessage[] {
  const note = ownNote(text)
  const last = messages.at(-1)
  if (last && textOf(last.content).includes(text.slice('[Tavrin: '.length))) return messages // failed again at once
  if (last?.role !== 'user') return [...messages, { role: 'user', content: note, _tavrin: true }]
  const content =
    typeof last.content === 'string'
      ? `${last.content}\n\n${note}`
      : [...last.content, { type: 'text' as const, text: note }]
  return [...messages.slice(0, -1), { ...last, content }]
}
