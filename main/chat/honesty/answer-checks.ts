import type { ChatErrorInfo } from '../../../shared/chat/turn-events'
import { translate } from '../../../shared/texts/translate'
import { toolName } from '../../../shared/tools/tool-declaration'
import { onlyLooks } from '../../../shared/tools/tool-facts'
import { type AnswerEnd, clipForLog, damagedText, endOf } from '../../models'
import { log } from '../../shell'
import { unfinishedPlanReminder, unfinishedSteps } from '../calls/plan-tool'
import { generateInsteadOfChat } from '../media/media-roads'
import { unlessEnding, untilStopped } from '../state/patience'
import { perTurn, type RunningTurn } from '../state/running-turn'
import type { ModelStep, Move, TurnEnd } from '../state/turn-course'
import { howToLeavePlanMode } from '../state/turn-texts'
import { checkClaim } from './claim-check'

/** Looks whether a plain answer is the end of the turn. The first check that has something to say sends it back. */
export async function checkAnswer(turn: RunningTurn, step: ModelStep): Promise<Move> {
  turn.dialogue.answer = step.result.content
  turn.sub?.answered()
  if (saysNothingNew(turn, step.result.content)) {
    turn.emit({ type: 'retract', text: step.shown })
    turn.dialogue.answer = ''
  }
  for (const check of [checkClaim, checkWorkflowResult, checkMail, checkPlan, checkWork, checkSilence]) {
    const move = await check(turn, step)
    if (move) return move
  }
  return { type: 'done' }
}

/** An answer that was sent back is with the user already. Then "OK" speaks to us, and the same words come twice. */
const saysNothingNew = ({ sentBack }: RunningTurn, answer: string) =>
  sentBack !== '' && (/^\W*ok\W*$/i.test(answer) || answer.trim() === sentBack)

type Check = (turn: RunningTurn, step: ModelStep) => Move | null | Promise<Move | null>

/** What answers were sent back for already. */
const sentBackIn = perTurn(() => ({ forPlan: false, forSilence: false, reviews: 0 }))

const mostNudges = 2

/** An agent of a workflow hands its result back by a call: nobody reads its text. */
const checkWorkflowResult: Check = turn => {
  const workflow = turn.sub?.workflow
  if (!workflow?.schema || workflow.value !== undefined || workflow.error) return null
  if (workflow.nudges >= mostNudges || !turn.toolsOn || turn.step >= turn.limits.steps) {
    workflow.error = 'it ended without calling structured_output'
    return null
  }
  workflow.nudges++
  turn.forcedTool = 'structured_output'
  turn.sendBack(
    '[Tavrin: hand back your result by calling structured_output — its parameters are the schema. Your text alone is not read.]',
    false,
  )
  return 'next'
}

/** What reached an agent while it wrote its answer is read in one more round. */
const checkMail: Check = turn => {
  if (!turn.sub?.agent.inbox.length || !turn.mayGoOn) return null
  turn.separateNext = turn.dialogue.answer.trim() !== ''
  turn.dialogue.keepAnswer()
  return 'next'
}

const checkPlan: Check = turn => {
  const sent = sentBackIn(turn)
  const isPlanning = turn.sub?.planning === true
  if (sent.forPlan || !(isPlanning || unfinishedSteps(turn.plan).length) || !turn.mayGoOn) return null
  if (!turn.sub && turn.engine.notes.areExpected(turn.convId)) return null // it goes on with the plan when they are there
  sent.forPlan = true
  turn.sendBack(isPlanning ? `[Tavrin: ${howToLeavePlanMode}]` : unfinishedPlanReminder(turn.plan))
  return 'next'
}

const mostReviews = 2

/** The tools look at what was done with them: changed files are tested, for example. */
const checkWork: Check = async (turn, step) => {
  const sent = sentBackIn(turn)
  for (const offer of turn.offers.values()) {
    if (!offer.review || sent.reviews >= mostReviews || !turn.mayGoOn) continue
    await unlessEnding(turn)
    const { steering } = turn.engine
    const { requestId } = turn.request
    const feedback = await untilStopped(turn.signal, offer.review(steering.nextMessage(requestId)), null)
    if (turn.signal.aborted) return { type: 'aborted' }
    if (feedback === null) continue
    if (feedback === false) {
      if (steering.waiting(requestId).length === 0) return checkWork(turn, step) // the user has taken it back
      turn.dialogue.keepAnswer()
      return 'next'
    }
    sent.reviews++
    turn.sendBack(feedback)
    return 'next'
  }
  return null
}

const checkSilence: Check = (turn, { result }) => {
  const sent = sentBackIn(turn)
  const { saidWithPlan } = turn
  const end = silentEnd(turn)
  if (!end) return null
  if (sent.forSilence || endOf(result) === 'length' || !turn.mayGoOn) return saidWithPlan ? null : end
  sent.forSilence = true
  turn.sentBack = saidWithPlan || turn.sentBack
  const unless = saidWithPlan && ' If your last words were your whole answer, the user has it: reply only "OK".'
  turn.sendBack(`[Tavrin: you have ended without a word. Answer now, from what you have found.${unless}]`)
  return 'next'
}

/** Null when there is something to read, or the work of a tool to see. Where the last of it has failed, there is none. */
export function silentEnd({ sub, hasSpoken, calledTools, workFailed }: RunningTurn): TurnEnd | null {
  const hasWorked = ![...calledTools].every(onlyLooks) && !workFailed
  if (hasSpoken || hasWorked || sub?.agent.teammate) return null
  const message = translate('模型没有给出回答。可以重试一次，或者换一个模型。')
  return { type: 'error', kind: 'empty', message, detail: '' }
}

/** An answer that was cut off looks finished, and one that was all thinking looks like none. */
export function explainCutAnswer(turn: RunningTurn, { result }: ModelStep): void {
  const end = endOf(result)
  if (!turn.hadOutput) return // `explainEmptyAnswer` tells why
  if (end === 'damaged') turn.notice(damagedText(), { unmet: true })
  if (end === 'window') turn.notice(translate('对话太长，超出了模型能处理的长度。'), { cut: true })
  if (end !== 'length') return
  const message = result.content.trim()
    ? translate('回答写到长度上限，被截断了。可以在「设置 → 对话」里调高「最大输出长度」。')
    : translate('模型还在思考就写到了长度上限，没来得及回答。可以在「设置 → 对话」里调高「最大输出长度」。')
  turn.notice(message, { cut: true })
}

/** Each family of models has its own, such as "<tool_call>", "<｜tool▁calls▁begin｜>" and "<｜DSML｜function_calls>". */
const callMarks = /\[TOOL_CALLS\]|<[^\s<>]{0,12}(tool[_▁]call|function_call|function=|invoke name=)/

/**
 * Servers that don't know a model's way of calling pass its calls on as text. They are never run from there, where the
 * words of a web page may stand as well: the user is told that nothing was done.
 */
export function explainWrittenCall(turn: RunningTurn, { tools, result }: ModelStep): void {
  const mark = callMarks.exec(result.content)
  const after = mark && result.content.slice(mark.index, mark.index + 200)
  if (!after || !tools.some(tool => after.includes(toolName(tool)))) return
  turn.notice(
    translate(
      '模型想用工具，但调用是作为文字发来的，所以什么也没有执行。看看模型服务有没有打开工具调用，或者换一个模型。',
    ),
    { unmet: true },
  )
}

/** The very first answer was empty: the user gets to know why, as far as the service tells. */
export async function explainEmptyAnswer(turn: RunningTurn, { result }: ModelStep): Promise<Move> {
  log('empty answer from', turn.request.model, endOf(result), `(${result.raw.length} characters came)`)
  const generated = await generateInsteadOfChat(turn)
  if (generated) return generated
  if (endOf(result) === 'damaged') return emptyEnd('network', damagedText(), '')
  const detail = clipForLog(result.raw).slice(0, 600) || translate('（返回为空）')
  return emptyEnd('empty', emptyText(turn, endOf(result)), detail)
}

function emptyText({ sub, toolsOn }: RunningTurn, end: AnswerEnd): string {
  if (end === 'length')
    return toolsOn
      ? translate(
          '模型一直在生成，写到长度上限也没有给出回答，多半是陷入了循环。本地模型带着工具时容易这样：关掉联网（或文件夹）后再试，或者换一个模型。',
        )
      : translate('模型一直在生成，写到长度上限也没有给出回答，多半是陷入了循环。可以重试，或者换一个模型。')
  return sub // its card has no details
    ? translate('模型没有给出回答。可以重试一次，或者换一个模型。')
    : translate('模型这次什么也没返回。可以重试一次；如果一直这样，把「详情」里的内容发给开发者看看。')
}

function emptyEnd(kind: ChatErrorInfo['kind'], message: string, detail: string): Move {
  return { type: 'error', kind, message, detail }
}
